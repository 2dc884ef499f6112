// Files that are whole or absent: read at once, replaced by rename.
#pragma once

#include "base/digest.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <system_error>

#include <sys/types.h>

namespace base {

namespace fs = std::filesystem;

// A file operation that failed. what() is the system's message alone, path() the file in question.
class FileError : public std::system_error {
public:
    FileError(fs::path path, std::error_code code) : std::system_error(code), path_(std::move(path)) {}
    const char* what() const noexcept override { return text_.c_str(); }
    const fs::path& path() const { return path_; }

private:
    fs::path path_;
    std::string text_ = code().message();
};

std::string read_file(const fs::path&);
std::optional<std::string> read_file_if_present(const fs::path&);  // nothing only when there is no such file

// A file to be read in pieces.
class OpenFile {
public:
    explicit OpenFile(fs::path);
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
    ~OpenFile();

    std::uint64_t size() const;
    std::string_view read(std::span<char> buffer) const;  // the next bytes; none at the end

private:
    fs::path path_;
    int descriptor_;
};

std::string file_digest(DigestKind, const fs::path&, std::stop_token = {});

void create_folders(const fs::path&);  // with every missing parent

// How a new file comes into place.
enum class Flush {
    no,   // one of many content files; the caller syncs the file system before it records them
    yes,  // a record: its bytes reach the disk before its name does
};

// A new file written beside `target`, which it replaces on commit(). Without commit it vanishes.
class PendingFile {
public:
    explicit PendingFile(fs::path target, mode_t mode = 0666);  // mode as for open(2), before the umask
    PendingFile(PendingFile&&) noexcept;
    PendingFile& operator=(PendingFile&&) = delete;
    ~PendingFile();

    void write(std::string_view bytes);
    void commit(Flush);
    void commit_as(fs::path other_target, Flush);  // in the same folder
    int descriptor() const { return descriptor_; }
    const fs::path& path() const { return temporary_; }

private:
    fs::path target_, temporary_;
    int descriptor_ = -1;
};

// Removes what PendingFiles of earlier runs of the program left in a folder when they were killed.
void remove_leftovers(const fs::path& folder);

// Replaces a record, flushed to disk. The parent folder must exist.
void replace_file(const fs::path& target, std::string_view bytes, mode_t mode = 0666);

// Everything written to the file system that holds `path` reaches the disk. Once, before a record or a rename says that
// many new files are complete.
void flush_file_system(const fs::path&);

// Moves a file that cannot be understood out of the way, to a free name beside it, and returns that name.
fs::path set_aside(const fs::path&);

// A new folder of mode 0700 with an unguessable name, removed with all it holds at the end.
class PrivateFolder {
public:
    explicit PrivateFolder(const fs::path& parent);
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;
    ~PrivateFolder();
    const fs::path& path() const { return path_; }

private:
    fs::path path_;
};

// A new folder with a fixed name, so that what an earlier process left there goes, too. Removed with all it holds.
class StagingFolder {
public:
    explicit StagingFolder(fs::path);
    StagingFolder(const StagingFolder&) = delete;
    StagingFolder& operator=(const StagingFolder&) = delete;
    ~StagingFolder();
    const fs::path& path() const { return path_; }

private:
    const fs::path path_;
};

}  // namespace base
