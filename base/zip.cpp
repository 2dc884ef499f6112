#include "base/zip.h"

namespace base {

ZipFile::ZipFile(std::filesystem::path path) : path_(std::move(path)) {
    Archive archive(path_);
    while (const ArchiveEntry* entry = archive.next())
        if (entry->kind == ArchiveEntry::Kind::file) entries_.push_back({entry->name, entry->size});
}

std::optional<std::string> ZipFile::read(std::string_view name, std::uint64_t most) const {
    Archive archive(path_);
    while (const ArchiveEntry* entry = archive.next())
        if (entry->kind == ArchiveEntry::Kind::file && entry->name == name) return archive.read(most);
    return std::nullopt;
}

}  // namespace base
