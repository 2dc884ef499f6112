// Reading zip archives, jars among them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace base {

struct ZipError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class ZipFile {
public:
    struct Entry {
        std::string name;  // as the archive has it: not checked
        std::uint64_t size;
    };

    explicit ZipFile(std::filesystem::path);  // throws ZipError, also when there is no such file

    const std::vector<Entry>& entries() const { return entries_; }  // files only
    std::optional<std::string> read(std::string_view name) const;   // nothing when there is no such entry

private:
    std::filesystem::path path_;
    std::vector<Entry> entries_;
};

}  // namespace base
