// Reading archives: zip, and tar with gzip, xz, zstd, bzip2 or nothing around it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <limits>
#include <memory>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>

#include <sys/types.h>

namespace base {

// Not an archive, damaged, or holding what must not be unpacked. what() says which.
struct ArchiveError : std::runtime_error {
    using runtime_error::runtime_error;
};

struct ArchiveEntry {
    enum class Kind { file, folder, link, hard_link, other };

    std::string name;  // in UTF-8; may be unsafe to use as a path
    Kind kind = Kind::file;
    mode_t mode = 0;          // permissions
    std::uint64_t size = 0;   // as the archive says
    std::string target = {};  // of links
};

// How much names and contents may take in an archive of this size. Texts get ten times as long, worlds of nothing but
// air thirty times.
constexpr std::uint64_t most_content(std::uint64_t archive_size) { return (64 << 20) + 100 * archive_size; }

// An archive's entries one after another. In a zip, those that nobody reads are jumped over. A small file can hold
// terabytes: next() and read() throw once names and contents are far more than an honest archive of that size has.
class Archive {
public:
    // Packs, worlds and mods are zips, and nothing else is taken for one: a tar's names can be compressed.
    enum class Format { zip, any };

    explicit Archive(const std::filesystem::path&, Format = Format::zip);
    ~Archive();
    Archive(const Archive&) = delete;
    Archive& operator=(const Archive&) = delete;

    const ArchiveEntry* next();  // null at the end

    // The content of the entry that next() gave last.
    void read(const std::function<void(std::string_view bytes)>&);
    std::string read(std::uint64_t most);  // throws when it is longer

private:
    struct Handle;
    std::unique_ptr<Handle> handle_;
    ArchiveEntry entry_;
};

// Unpacks everything into an empty folder, with execute bits and links. Nothing is ever written outside of it: names
// and links that lead elsewhere throw, and so does more than `most` bytes in all. On any failure the folder holds a
// part and is for the caller to remove.
void unpack(const std::filesystem::path& archive, const std::filesystem::path& folder, std::stop_token = {},
            std::uint64_t most = std::numeric_limits<std::uint64_t>::max());

}  // namespace base
