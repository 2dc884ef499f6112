/*
 * Gives the digest of a file and reads its content only when there is no digest for that kind and
 * path, or when what `stat` tells of the file has changed since. The map of known digests is
 * shared by all threads under one mutex.
 */
#include "Vornick-core/export/file_digest.h"

#include "base/file.h"

#include <cerrno>
#include <cstdint>
#include <map>
#include <mutex>
#include <tuple>
#include <utility>

#include <sys/stat.h>

namespace Vornick_core {
namespace {

namespace fs = std::filesystem;

// The time of the last change cannot be set back, as that of the last writing is when a file is copied or unpacked.
struct State {
    std::uint64_t device, inode, size;
    std::int64_t written, written_ns, changed, changed_ns;

    // `stat` follows links, so this describes the target. A missing file throws here, before any
    // remembered digest is looked up.
    explicit State(const fs::path& file) {
        struct stat status = {};
        if (::stat(file.c_str(), &status) != 0) throw base::FileError(file, {errno, std::generic_category()});
        device = status.st_dev;
        inode = status.st_ino;
        size = static_cast<std::uint64_t>(status.st_size);
        std::tie(written, written_ns) = std::pair(status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
        std::tie(changed, changed_ns) = std::pair(status.st_ctim.tv_sec, status.st_ctim.tv_nsec);
    }
    bool operator==(const State&) const = default;
};

struct Known {
    State state;
    std::string digest;
};

std::mutex mutex;
std::map<std::pair<base::DigestKind, std::string>, Known> all_known;

}  // namespace

std::string known_digest(base::DigestKind kind, const fs::path& file, const std::stop_token& stop) {
    // Taken before the content is read: if the file changes meanwhile, the digest is stored with
    // the older state, and the next call reads again.
    const State state(file);
    const std::pair key(kind, file.string());
    {
        const std::lock_guard lock(mutex);
        const auto known = all_known.find(key);
        if (known != all_known.end() && known->second.state == state) return known->second.digest;
    }
    // Read without the lock, so that a large file does not hold up other callers. Two threads may
    // read the same file at once; the later result replaces the earlier.
    std::string digest = base::file_digest(kind, file, stop);
    const std::lock_guard lock(mutex);
    all_known.insert_or_assign(key, Known{state, digest});
    return digest;
}

}  // namespace Vornick_core
