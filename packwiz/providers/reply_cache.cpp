/*
 * Keeps replies as files named after their key, with a suffix, in one folder. Loading and storing
 * both ask file() for the path, and an empty path means a miss for the one and nothing to do for
 * the other. A FileError ends the same way.
 */
#include "packwiz/providers/reply_cache.h"

#include "base/file.h"

#include <algorithm>

namespace packwiz {

namespace fs = std::filesystem;

fs::path ReplyCache::file(std::string_view key) const {
    const auto plain = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    };
    // Dots and slashes fail too, so "../a" cannot lead out of the folder.
    if (key.empty() || !std::ranges::all_of(key, plain)) return {};
    return folder_ / (std::string(key) + suffix_);
}

std::optional<std::string> ReplyCache::load(std::string_view key) const {
    const fs::path path = file(key);
    if (path.empty()) return std::nullopt;
    try {
        return base::read_file_if_present(path);
    } catch (const base::FileError&) { return std::nullopt; }
}

void ReplyCache::store(std::string_view key, std::string_view text) const {
    const fs::path path = file(key);
    if (path.empty()) return;
    try {
        base::create_folders(folder_);
        base::PendingFile pending(path);
        pending.write(text);
        pending.commit(base::Flush::no);
    } catch (const base::FileError&) {}  // it is asked for again next time
}

bool ReplyCache::younger_than(std::chrono::seconds age, std::string_view key) const {
    std::error_code missing;
    const auto written = fs::last_write_time(file(key), missing);
    // A file without a readable time is not young.
    return !missing && fs::file_time_type::clock::now() - written < age;
}

}  // namespace packwiz
