// The files that a pack's archive brings along itself.
#pragma once

#include "base/archive.h"
#include "base/download.h"
#include "packwiz/sync/install.h"

#include <cstddef>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

namespace Vornick_core {

class OverrideFiles {
public:
    // Reads all of them once, for their digests, and keeps the small ones. Of two files with one path, the one from the
    // later folder counts. Throws ModpackError and base::Cancelled.
    OverrideFiles(base::fs::path archive, const std::vector<std::string>& folders, const std::stop_token&);

    std::vector<packwiz::Planned> plan() const;  // in the archive's order, without addresses
    bool contains(const std::string& path) const { return files_.contains(path); }

    // Unpacks a file for `target`. For the large ones every thread reads the archive from front to back with a reader
    // of its own: fast as long as each asks in the order of plan().
    http::IncomingFile::Finished take(const std::string& path, const base::fs::path& target, const std::stop_token&);

private:
    struct File {
        std::size_t folder;    // position among the folders
        std::size_t position;  // in the archive
        std::string sha512;
        std::optional<std::string> bytes;  // of a small one
    };
    struct Reader {
        explicit Reader(const base::fs::path& archive) : archive(archive) {}
        base::Archive archive;
        std::size_t next = 0;  // position of the entry that comes next
    };

    Reader& reader_at(std::size_t position);

    const base::fs::path archive_;
    std::map<std::string, File> files_;  // by path in the game folder
    std::mutex mutex_;
    std::map<std::thread::id, std::unique_ptr<Reader>> readers_;
};

}  // namespace Vornick_core
