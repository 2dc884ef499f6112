/*
 * Reads files whole or in pieces and writes new ones so that a target is either the old file or
 * the complete new one. A PendingFile writes to a temporary name in the target's folder and
 * renames it on commit(); replace_file() does this for a whole record. Names of temporary files
 * share one random prefix per run, by which remove_leftovers() tells those of other runs from its
 * own. fail() turns errno into a FileError.
 */
#include "base/file.h"

#include "base/cancelled.h"
#include "base/descriptor.h"
#include "base/new_file.h"

#include <atomic>
#include <cerrno>
#include <cstdint>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

namespace base {
namespace {

// The default is read at the call, so no other system call may come between the failure and this.
[[noreturn]] void fail(const fs::path& path, int code = errno) {
    throw FileError(path, {code, std::generic_category()});
}

std::string random_name() { return "." + hex(random_bytes(8)); }

// Thousands of files are written at once, and asking the system for random bytes takes as long as renaming one.
const std::string& names_of_this_run() {
    static const std::string first = random_name() + "-";
    return first;
}

std::string unused_name() {
    // Threads that ask at once get different numbers: "0.part", "1.part" and so on after the
    // prefix.
    static std::atomic<std::uint64_t> count = 0;
    return names_of_this_run() + std::to_string(count++) + ".part";
}

std::string read_open_file(int descriptor, const fs::path& path) {
    std::string bytes;
    struct stat status = {};
    if (::fstat(descriptor, &status) == 0 && status.st_size > 0) bytes.resize(static_cast<std::size_t>(status.st_size));
    // One byte more than the size shows the end without growing the text; files in /proc have the size 0.
    std::size_t length = 0;
    for (;;) {
        // Reading into a full buffer would ask for 0 bytes and look like the end. A size of 0
        // grows to 4096, 10 to 16.
        if (length == bytes.size()) bytes.resize(length + (length == 0 ? 4096 : 1 + length / 2));
        const ssize_t count = ::read(descriptor, bytes.data() + length, bytes.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) fail(path);
        if (count == 0) break;
        length += static_cast<std::size_t>(count);
    }
    bytes.resize(length);
    return bytes;
}

void flush_folder(const fs::path& folder) {
    // A bare file name has an empty parent path, which means the current folder.
    const Descriptor opened(::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    ::fsync(opened.get());  // the new name is in place; some file systems refuse this
}

}  // namespace

std::optional<std::string> read_file_if_present(const fs::path& path) {
    const Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (file.get() < 0 && errno == ENOENT) return std::nullopt;
    if (file.get() < 0) fail(path);
    return read_open_file(file.get(), path);
}

std::string read_file(const fs::path& path) {
    if (auto bytes = read_file_if_present(path)) return *std::move(bytes);
    fail(path, ENOENT);
}

// path_ is declared before descriptor_ and so is ready when open() reads it.
OpenFile::OpenFile(fs::path path) : path_(std::move(path)), descriptor_(::open(path_.c_str(), O_RDONLY | O_CLOEXEC)) {
    if (descriptor_ < 0) fail(path_);
}

OpenFile::~OpenFile() { ::close(descriptor_); }

std::uint64_t OpenFile::size() const {
    struct stat status = {};
    if (::fstat(descriptor_, &status) != 0) fail(path_);
    return static_cast<std::uint64_t>(status.st_size);
}

std::string_view OpenFile::read(std::span<char> buffer) const {
    ssize_t count;
    do count = ::read(descriptor_, buffer.data(), buffer.size());
    while (count < 0 && errno == EINTR);
    if (count < 0) fail(path_);
    return {buffer.data(), static_cast<std::size_t>(count)};
}

std::string file_digest(DigestKind kind, const fs::path& path, std::stop_token stop) {
    const OpenFile file(path);
    Digest digest(kind);
    std::vector<char> buffer(256 << 10);
    // An empty piece is the end. A stop request is noticed once per piece of at most 256 KiB.
    for (std::string_view bytes; !(bytes = file.read(buffer)).empty();) {
        throw_if_cancelled(stop);
        digest.add(bytes);
    }
    return digest.hex();
}

void create_folders(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) throw FileError(folder, error);
}

PendingFile::PendingFile(fs::path target, mode_t mode) : target_(std::move(target)) {
    do {
        // In the same folder, since rename() cannot cross file systems. O_EXCL refuses a name that
        // exists, and the loop takes the next.
        temporary_ = target_.parent_path() / unused_name();
        descriptor_ = ::open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    } while (descriptor_ < 0 && errno == EEXIST);
    if (descriptor_ < 0) fail(target_);
}

// The source keeps no descriptor and no temporary name, so its destructor leaves the file alone.
PendingFile::PendingFile(PendingFile&& other) noexcept
    : target_(std::move(other.target_)), temporary_(std::exchange(other.temporary_, {})),
      descriptor_(std::exchange(other.descriptor_, -1)) {}

PendingFile::~PendingFile() {
    if (descriptor_ >= 0) ::close(descriptor_);
    if (!temporary_.empty()) ::unlink(temporary_.c_str());
}

void PendingFile::write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = ::write(descriptor_, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) fail(target_);
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
}

// With Flush::yes the order matters: bytes to disk, close, rename, then the folder, so that a
// crash cannot leave the new name on unflushed bytes. If a step up to the rename fails, the old
// target stays and the destructor removes the temporary file.
void PendingFile::commit(Flush flush) {
    if (flush == Flush::yes && ::fsync(descriptor_) != 0) fail(target_);
    // Network file systems report a full disk only here.
    if (::close(std::exchange(descriptor_, -1)) != 0) fail(target_);
    if (::rename(temporary_.c_str(), target_.c_str()) != 0) fail(target_);
    temporary_.clear();
    if (flush == Flush::yes) flush_folder(target_.parent_path());
}

void PendingFile::commit_as(fs::path other_target, Flush flush) {
    target_ = std::move(other_target);
    commit(flush);
}

void remove_leftovers(const fs::path& folder) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
         entry.increment(error)) {
        const std::string name = entry->path().filename(), mine = names_of_this_run();
        // Such names have a dot, 16 hexadecimal digits and a "-" at index 17, which is mine.size()
        // - 1: ".0123456789abcdef-7.part" fits, ".a.part" does not.
        const bool unused = name.starts_with('.') && name.ends_with(".part") &&
                            name.find_first_not_of("0123456789abcdef", 1) == mine.size() - 1;
        // Files with this run's prefix may still be in use.
        if (unused && !name.starts_with(mine)) ::unlink(entry->path().c_str());
    }
}

void replace_file(const fs::path& target, std::string_view bytes, mode_t mode) {
    PendingFile pending(target, mode);
    pending.write(bytes);
    pending.commit(Flush::yes);
}

void flush_file_system(const fs::path& path) {
    const Descriptor opened(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (opened.get() < 0 || ::syncfs(opened.get()) != 0) fail(path);
}

// Tries "x.damaged", then "x.damaged-2", "x.damaged-3" until rename_if_free() succeeds.
fs::path set_aside(const fs::path& path) {
    for (int i = 1;; ++i) {
        fs::path free = path;
        free += i == 1 ? ".damaged" : ".damaged-" + std::to_string(i);
        if (rename_if_free(path, free)) return free;
    }
}

// errno is that of mkdir(): a taken name is tried again with another, anything else is thrown.
PrivateFolder::PrivateFolder(const fs::path& parent) {
    do {
        path_ = parent / random_name();
        if (::mkdir(path_.c_str(), 0700) == 0) return;
    } while (errno == EEXIST);
    fail(path_);
}

PrivateFolder::~PrivateFolder() {
    std::error_code ignored;
    fs::remove_all(path_, ignored);
}

StagingFolder::StagingFolder(fs::path path) : path_(std::move(path)) {
    fs::remove_all(path_);
    create_folders(path_);
}

StagingFolder::~StagingFolder() {
    // An exception must not leave a destructor.
    std::error_code ignored;
    fs::remove_all(path_, ignored);
}

}  // namespace base
