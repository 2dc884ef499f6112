#include "base/archive.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/links.h"
#include "base/names.h"
#include "base/text.h"

#include <fstream>
#include <vector>

#include <archive.h>
#include <archive_entry.h>
#include <locale.h>
#include <unicode/unistr.h>
#include <unistd.h>

namespace base {
namespace {

// libarchive gives names in the encoding of the thread's locale, and fails for those that do not fit.
class Utf8 {
public:
    Utf8() : before_(::uselocale(locale())) {}
    ~Utf8() { ::uselocale(before_); }
    Utf8(const Utf8&) = delete;

private:
    static locale_t locale() {
        static const locale_t utf8 = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
        return utf8;
    }
    const locale_t before_;
};

std::string text(const char* from) { return from ? from : ""; }

// Older programs write names into a zip as their system had them, and do not say how: Chinese ones in GB 2312, where a
// character is two bytes from 0xA1 on, others in code page 437, where letters lie below.
std::string in_utf8(std::string name) {
    if (is_utf8(name)) return name;
    bool chinese = true;
    for (std::size_t i = 0; i < name.size(); ++i) {
        if (static_cast<unsigned char>(name[i]) < 0x80) continue;
        const auto is_half = [&](std::size_t at) {
            return at < name.size() && static_cast<unsigned char>(name[at]) > 0xA0;
        };
        chinese &= is_half(i) && is_half(i + 1);
        ++i;
    }
    std::string out;
    icu::UnicodeString(name.data(), static_cast<std::int32_t>(name.size()), chinese ? "gb18030" : "ibm-437")
        .toUTF8String(out);
    return out;
}

ArchiveEntry::Kind kind_of(archive_entry* entry) {
    if (archive_entry_hardlink(entry)) return ArchiveEntry::Kind::hard_link;
    switch (archive_entry_filetype(entry)) {
        case AE_IFREG: return ArchiveEntry::Kind::file;
        case AE_IFDIR: return ArchiveEntry::Kind::folder;
        case AE_IFLNK: return ArchiveEntry::Kind::link;
        default: return ArchiveEntry::Kind::other;
    }
}

// libarchive does not recognise one: it consists of the record that ends every zip.
bool is_zip_without_entries(const fs::path& path) {
    char begin[4] = {};
    std::ifstream(path, std::ios::binary).read(begin, sizeof begin);
    return std::string_view(begin, sizeof begin) == "PK\5\6";
}

}  // namespace

struct Archive::Handle {
    ~Handle() { archive_read_free(archive); }

    // False at the end.
    bool check(int result) const {
        // A warning means that something of minor weight, such as an unknown attribute, was left out.
        if (result == ARCHIVE_OK || result == ARCHIVE_WARN) return true;
        if (result == ARCHIVE_EOF) return false;
        throw ArchiveError(text(archive_error_string(archive)));
    }

    void count(std::uint64_t size) {
        if (size > left) throw ArchiveError("it holds far more than its size allows");
        left -= size;
    }

    struct archive* const archive = archive_read_new();
    bool empty = false;
    std::uint64_t left = 0;  // bytes of names and contents that may still come
};

Archive::Archive(const fs::path& path, Format format) : handle_(std::make_unique<Handle>()) {
    struct archive* const archive = handle_->archive;
    archive_read_support_format_zip_seekable(archive);
    if (format == Format::any) {
        archive_read_support_format_tar(archive);
        archive_read_support_filter_gzip(archive);
        archive_read_support_filter_xz(archive);
        archive_read_support_filter_zstd(archive);
        archive_read_support_filter_bzip2(archive);
    }
    std::error_code error;
    const std::uint64_t size = fs::file_size(path, error);
    handle_->left = most_content(error ? 0 : size);
    const Utf8 utf8;
    handle_->empty = is_zip_without_entries(path);
    if (!handle_->empty) handle_->check(archive_read_open_filename(archive, path.c_str(), 64 << 10));
}

Archive::~Archive() = default;

const ArchiveEntry* Archive::next() {
    if (handle_->empty) return nullptr;
    const Utf8 utf8;
    archive_entry* entry = nullptr;
    if (!handle_->check(archive_read_next_header(handle_->archive, &entry))) return nullptr;
    entry_ = {in_utf8(text(archive_entry_pathname(entry))),
              kind_of(entry),
              archive_entry_perm(entry),
              static_cast<std::uint64_t>(archive_entry_size(entry)),
              {}};
    if (entry_.kind == ArchiveEntry::Kind::hard_link) entry_.target = text(archive_entry_hardlink(entry));
    if (entry_.kind == ArchiveEntry::Kind::link) entry_.target = text(archive_entry_symlink(entry));
    handle_->count(entry_.name.size() + entry_.target.size());
    return &entry_;
}

void Archive::read(const std::function<void(std::string_view)>& take) {
    std::vector<char> bytes(64 << 10);
    for (;;) {
        const la_ssize_t count = archive_read_data(handle_->archive, bytes.data(), bytes.size());
        if (count == 0) return;
        if (count < 0) {
            handle_->check(static_cast<int>(count));
            continue;
        }
        const auto size = static_cast<std::size_t>(count);
        handle_->count(size);
        take({bytes.data(), size});
    }
}

std::string Archive::read(std::uint64_t most) {
    std::string content;
    read([&](std::string_view bytes) {
        if (bytes.size() > most - content.size()) throw ArchiveError(entry_.name + " is too long");
        content += bytes;
    });
    return content;
}

namespace {

// The target of a link that stands in a real folder, `depth` levels below the root. ".." may come only first: after a
// name, which can be a link itself, it could lead anywhere.
bool stays_inside(int depth, const fs::path& target) {
    bool named = false;
    for (const fs::path& component : target) {
        if (component == "/") return false;
        if (component == "..") {
            if (named || --depth < 0) return false;
        } else if (component != "." && !component.empty()) {
            named = true;
        }
    }
    return true;
}

fs::path place_of(const fs::path& folder, const std::string& name) {
    if (!is_safe_path(name)) throw ArchiveError("the archive holds an unsafe path: " + name);
    fs::path place = (folder / name).lexically_normal();
    return place.has_filename() ? place : place.parent_path();
}

}  // namespace

void unpack(const fs::path& path, const fs::path& folder, std::stop_token stop, std::uint64_t most) {
    std::vector<Link> links;  // made last, so that no entry can be written through one

    Archive archive(path, Archive::Format::any);
    while (const ArchiveEntry* entry = archive.next()) {
        throw_if_cancelled(stop);
        const bool is_folder = entry->kind == ArchiveEntry::Kind::folder;
        if (is_folder && (entry->name == "." || entry->name == "./")) continue;
        const fs::path place = place_of(folder, entry->name);
        create_folders(is_folder ? place : place.parent_path());
        switch (entry->kind) {
            case ArchiveEntry::Kind::folder: break;
            case ArchiveEntry::Kind::file: {
                PendingFile file(place, (entry->mode & 0777) | 0600);
                archive.read([&](std::string_view bytes) {
                    throw_if_cancelled(stop);
                    if (bytes.size() > most) throw ArchiveError("the archive holds too much");
                    most -= bytes.size();
                    file.write(bytes);
                });
                file.commit(Flush::no);
                break;
            }
            case ArchiveEntry::Kind::hard_link: {
                const fs::path same = place_of(folder, entry->target);
                std::error_code error;
                fs::create_hard_link(same, place, error);
                if (error) fs::copy_file(same, place);  // some disks have none
                break;
            }
            case ArchiveEntry::Kind::link: {
                const fs::path inside = place.lexically_relative(folder.lexically_normal());
                const auto depth = static_cast<int>(std::distance(inside.begin(), inside.end())) - 1;
                if (!stays_inside(depth, entry->target))
                    throw ArchiveError("the archive holds a link that leads out of it: " + entry->name);
                links.push_back({place, entry->target});
                break;
            }
            case ArchiveEntry::Kind::other:
                throw ArchiveError("the archive holds something other than files and folders: " + entry->name);
        }
    }
    make_links(links);
}

}  // namespace base
