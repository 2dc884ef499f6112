// Reading the files of a zip archive, jars among them, by name. Reads its list of names and then only what is asked
// for.
#pragma once

#include "base/archive.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

using ZipError = ArchiveError;

class ZipFile {
public:
    struct Entry {
        std::string name;  // as the archive has it: not checked
        std::uint64_t size;
        std::uint64_t packed_size, offset, checksum;
        unsigned method;
    };

    explicit ZipFile(std::filesystem::path);  // throws ZipError, also when there is no such file

    const std::vector<Entry>& entries() const { return entries_; }  // files only
    // Nothing when there is no such entry; throws when it is longer than `most`.
    std::optional<std::string> read(std::string_view name, std::uint64_t most = 1 << 30) const;

private:
    std::filesystem::path path_;
    std::vector<Entry> entries_;
};

}  // namespace base
