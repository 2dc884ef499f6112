#include "base/new_file.h"

#include <cerrno>
#include <utility>

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

namespace base {
namespace {

[[noreturn]] void fail(const fs::path& path) { throw FileError(path, {errno, std::generic_category()}); }

fs::path numbered(const fs::path& path, int number) {
    const std::string name = path.filename().string();
    const std::size_t dot = std::min(name.rfind('.'), name.size());
    return path.parent_path() / (name.substr(0, dot) + " (" + std::to_string(number) + ")" + name.substr(dot));
}

// False when the name is taken.
bool give_name(int descriptor, const fs::path& path) {
    const std::string open_file = "/proc/self/fd/" + std::to_string(descriptor);
    if (::linkat(AT_FDCWD, open_file.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) == 0) return true;
    if (errno != EEXIST) fail(path);
    return false;
}

}  // namespace

bool rename_if_free(const fs::path& from, const fs::path& to) {
    if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    if (errno == EEXIST) return false;
    if (errno != EINVAL) fail(to);
    // This file system cannot refuse to replace.
    if (fs::exists(fs::symlink_status(to))) return false;
    if (::rename(from.c_str(), to.c_str()) != 0) fail(to);
    return true;
}

NewFile::NewFile(fs::path wanted, int next_number) : wanted_(std::move(wanted)), next_number_(next_number) {
    const fs::path folder = wanted_.has_parent_path() ? wanted_.parent_path() : ".";
    descriptor_ = ::open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
    if (descriptor_ < 0 && (errno == EOPNOTSUPP || errno == EISDIR || errno == EINVAL)) {
        remove_leftovers(folder);
        named_.emplace(wanted_);
        descriptor_ = ::fcntl(named_->descriptor(), F_DUPFD_CLOEXEC, 0);
    }
    if (descriptor_ < 0) fail(wanted_);
}

NewFile::~NewFile() {
    if (descriptor_ >= 0) ::close(descriptor_);
}

void NewFile::write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t count = ::write(descriptor_, bytes.data(), bytes.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) fail(wanted_);
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
}

fs::path NewFile::commit() {
    if (::fsync(descriptor_) != 0) fail(wanted_);
    fs::path path = wanted_;
    while (!(named_ ? rename_if_free(named_->path(), path) : give_name(descriptor_, path)))
        path = numbered(wanted_, next_number_++);
    // Network file systems report a full disk only here.
    if (::close(std::exchange(descriptor_, -1)) != 0) fail(path);
    return path;
}

}  // namespace base
