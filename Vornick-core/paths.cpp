#include "Vornick-core/paths.h"

#include "Vornick-core/error.h"
#include "base/names.h"
#include "base/text.h"

namespace Vornick_core {
namespace {

bool is_ascii_alphanumeric(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

}  // namespace

void Paths::ensure_base() const {
    std::error_code error;
    for (const fs::path& folder : {root_, shared_dir(), instances_dir(), removed_dir()}) {
        fs::create_directories(folder, error);
        if (!error && folder == root_) fs::permissions(root_, fs::perms::owner_all, error);
        if (error) throw IoError(folder, error);
    }
}

fs::path Paths::instance_dir(std::string_view id) const {
    if (!base::is_plain_name(id)) throw InstanceNotFound(std::string(id));
    return instances_dir() / id;
}

fs::path Paths::modpack_archive_cache(packwiz::Source provider, std::string_view key) const {
    std::string name = std::string(provider.name()) + '-';
    for (const char c : key) {
        if (is_ascii_alphanumeric(c) || c == '-') name += c;
        else if (!base::continues_letter(c)) name += '_';  // one for each character, not each byte
    }
    return modpack_cache_dir() / (name + ".zip");
}

std::uint64_t dir_size(const fs::path& folder) {
    std::uint64_t size = 0;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code gone;  // the listing tells the type; only a file's size is asked for
        if (entry->is_symlink(gone)) continue;
        if (entry->is_directory(gone)) size += dir_size(entry->path());
        if (!entry->is_regular_file(gone)) continue;
        const std::uint64_t bytes = entry->file_size(gone);
        if (!gone) size += bytes;
    }
    return size;
}

}  // namespace Vornick_core
