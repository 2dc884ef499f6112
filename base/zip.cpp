#include "base/zip.h"

#include <memory>

#include <archive.h>
#include <archive_entry.h>

namespace base {
namespace {

struct Close {
    void operator()(archive* open) const { archive_read_free(open); }
};
using Open = std::unique_ptr<archive, Close>;

[[noreturn]] void fail(const Open& zip) {
    const char* reason = archive_error_string(zip.get());
    throw ZipError(reason ? reason : "the archive cannot be read");
}

Open open(const std::filesystem::path& path) {
    Open zip(archive_read_new());
    archive_read_support_format_zip_seekable(zip.get());
    if (archive_read_open_filename(zip.get(), path.c_str(), 64 << 10) != ARCHIVE_OK) fail(zip);
    return zip;
}

// The next file; nothing at the end.
archive_entry* next(const Open& zip) {
    archive_entry* entry = nullptr;
    do {
        const int result = archive_read_next_header(zip.get(), &entry);
        if (result == ARCHIVE_EOF) return nullptr;
        if (result < ARCHIVE_WARN) fail(zip);
    } while (archive_entry_filetype(entry) != AE_IFREG);
    return entry;
}

std::string name_of(archive_entry* entry) {
    const char* name = archive_entry_pathname_utf8(entry);
    if (!name) name = archive_entry_pathname(entry);  // in another character set
    return name ? name : "";
}

}  // namespace

ZipFile::ZipFile(std::filesystem::path path) : path_(std::move(path)) {
    const Open zip = open(path_);
    while (archive_entry* entry = next(zip))
        entries_.push_back({name_of(entry), static_cast<std::uint64_t>(archive_entry_size(entry))});
}

std::optional<std::string> ZipFile::read(std::string_view name) const {
    const Open zip = open(path_);
    archive_entry* entry = nullptr;
    do {
        entry = next(zip);
        if (!entry) return std::nullopt;
    } while (name_of(entry) != name);

    std::string bytes;
    char block[64 << 10];
    while (const la_ssize_t size = archive_read_data(zip.get(), block, sizeof block)) {
        if (size < 0) fail(zip);
        bytes.append(block, static_cast<std::size_t>(size));
    }
    return bytes;
}

}  // namespace base
