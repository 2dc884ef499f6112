// Loaded with LD_PRELOAD: at the nth change of a file, the program is killed or the disk begins to refuse.
//
//   DISK_FAULT_IN  the folder whose changes count
//   DISK_FAULT_AT  the number of the change
//   DISK_FAULT     "kill", "EIO" for a single refusal, or "ENOSPC" or "EACCES" for good;
//                  or "links" for a disk that has none, whatever the number
//
// It tells on standard error what it did. Changes are what alters names or content: a program that calls something else
// for that needs a line here.
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <dlfcn.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

const char* const folder = std::getenv("DISK_FAULT_IN");
const char* const fault = std::getenv("DISK_FAULT");
const long first = std::atol(std::getenv("DISK_FAULT_AT") ? std::getenv("DISK_FAULT_AT") : "0");
std::atomic<long> changes = 0;

// What a full disk still does.
enum class Room { needed, freed };

bool is_below_folder(int at, const char* path, char (&whole)[PATH_MAX]) {
    char link[32] = "";
    if (path && *path == '/') std::snprintf(whole, sizeof whole, "%s", path);
    else {
        if (at == AT_FDCWD) std::strcpy(link, "/proc/self/cwd");
        else std::snprintf(link, sizeof link, "/proc/self/fd/%d", at);
        const ssize_t length = ::readlink(link, whole, sizeof whole - 1);
        if (length < 0) return false;
        std::snprintf(whole + length, sizeof whole - length, "%s%s", path ? "/" : "", path ? path : "");
    }
    return std::strncmp(whole, folder, std::strlen(folder)) == 0;
}

// Whether this change is refused; errno says why. Without a path it is one of an open file.
bool refuses(const char* call, int at, const char* path, Room room = Room::needed) {
    char whole[PATH_MAX];
    const int before = errno;
    if (!folder || !fault || std::strcmp(fault, "links") == 0 || !is_below_folder(at, path, whole)) {
        errno = before;
        return false;
    }
    const long change = ++changes;
    const bool is_full = std::strcmp(fault, "ENOSPC") == 0, is_once = std::strcmp(fault, "EIO") == 0;
    const bool strikes = is_once || std::strcmp(fault, "kill") == 0 ? change == first : change >= first;
    errno = before;
    if (!strikes || (is_full && room == Room::freed)) return false;
    if (change == first || is_full) ::dprintf(STDERR_FILENO, "%s at %s %s\n", fault, call, whole + std::strlen(folder));
    if (std::strcmp(fault, "kill") == 0) ::raise(SIGKILL);
    errno = is_full ? ENOSPC : is_once ? EIO : EACCES;
    return true;
}

bool refuses_link(const char* call, int at, const char* path) {
    if (!fault || std::strcmp(fault, "links") != 0) return refuses(call, at, path);
    char whole[PATH_MAX];
    if (!is_below_folder(at, path, whole)) return false;
    errno = EPERM;
    return true;
}

template <class Function>
Function* next(const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

bool writes(int flags) { return (flags & O_ACCMODE) != O_RDONLY || (flags & (O_CREAT | O_TRUNC)) != 0; }

}  // namespace

// Calls the function of this name that would be called without this library.
#define GO_ON(name, ...)                                   \
    static auto* const real = next<decltype(name)>(#name); \
    return real(__VA_ARGS__)

#define OPEN(name)                                                       \
    int name(const char* path, int flags, ...) {                         \
        va_list more;                                                    \
        va_start(more, flags);                                           \
        const mode_t mode = va_arg(more, mode_t);                        \
        va_end(more);                                                    \
        if (writes(flags) && refuses("open", AT_FDCWD, path)) return -1; \
        GO_ON(name, path, flags, mode);                                  \
    }
#define OPENAT(name)                                               \
    int name(int at, const char* path, int flags, ...) {           \
        va_list more;                                              \
        va_start(more, flags);                                     \
        const mode_t mode = va_arg(more, mode_t);                  \
        va_end(more);                                              \
        if (writes(flags) && refuses("open", at, path)) return -1; \
        GO_ON(name, at, path, flags, mode);                        \
    }

extern "C" {

OPEN(open)
OPEN(open64)
OPENAT(openat)
OPENAT(openat64)

ssize_t write(int file, const void* bytes, size_t size) {
    if (refuses("write", file, nullptr)) return -1;
    GO_ON(write, file, bytes, size);
}
int mkdir(const char* path, mode_t mode) noexcept {
    if (refuses("mkdir", AT_FDCWD, path)) return -1;
    GO_ON(mkdir, path, mode);
}
int rename(const char* from, const char* to) noexcept {
    if (refuses("rename", AT_FDCWD, to)) return -1;
    GO_ON(rename, from, to);
}
int renameat2(int from_at, const char* from, int to_at, const char* to, unsigned flags) noexcept {
    if (refuses("rename", to_at, to)) return -1;
    GO_ON(renameat2, from_at, from, to_at, to, flags);
}
int link(const char* from, const char* to) noexcept {
    if (refuses_link("link", AT_FDCWD, to)) return -1;
    GO_ON(link, from, to);
}
int linkat(int from_at, const char* from, int to_at, const char* to, int flags) noexcept {
    if (refuses_link("link", to_at, to)) return -1;
    GO_ON(linkat, from_at, from, to_at, to, flags);
}
int symlink(const char* target, const char* path) noexcept {
    if (refuses_link("symlink", AT_FDCWD, path)) return -1;
    GO_ON(symlink, target, path);
}
int unlink(const char* path) noexcept {
    if (refuses("unlink", AT_FDCWD, path, Room::freed)) return -1;
    GO_ON(unlink, path);
}
int unlinkat(int at, const char* path, int flags) noexcept {
    if (refuses("unlink", at, path, Room::freed)) return -1;
    GO_ON(unlinkat, at, path, flags);
}
int remove(const char* path) noexcept {
    if (refuses("unlink", AT_FDCWD, path, Room::freed)) return -1;
    GO_ON(remove, path);
}
int rmdir(const char* path) noexcept {
    if (refuses("rmdir", AT_FDCWD, path, Room::freed)) return -1;
    GO_ON(rmdir, path);
}

}  // extern "C"
