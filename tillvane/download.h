// Batches of verified downloads: many small files at once, each whole or absent.
#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane::download {

struct Entry {
    std::string url;
    std::filesystem::path file;  // replaced once everything has arrived and matches; folders are created
    std::optional<std::uint32_t> size = {};
    std::optional<std::string> sha1 = {};  // 40 hexadecimal digits, lower case
    bool cached = false;                   // `file` is the cache's: asks whether it changed, and serves when offline
    unsigned retries = 2;                  // after broken transfers, wrong content and overloaded servers
};

// Why one entry failed. An invalid status carries its number.
struct EntryError {
    enum class Kind { invalid_size, invalid_sha1, invalid_status, internal };

    std::string url;
    std::filesystem::path file;
    Kind kind;
    int status = 0;
    std::string cause = {};  // of an internal failure

    std::string text() const;  // one sentence that names the file and its address
};

// Files and bytes that are finished, and those there will be as far as sizes are known.
struct Progress {
    std::uint32_t count, total_count, size, total_size;
};
using OnProgress = std::function<void(const Progress&)>;  // after each file, on the caller's thread

class Batch {
public:
    Entry& push(std::string url, std::filesystem::path file);
    Entry& push_cached(std::string url);  // the answer lies in the entry's `file` afterwards
    bool empty() const { return entries_.empty(); }

    // Downloads all entries, 40 at a time, and returns those that failed, in the batch's order.
    // Throws base::Cancelled; files that are finished by then stay.
    std::vector<EntryError> download(const OnProgress&, std::stop_token);

private:
    std::deque<Entry> entries_;  // references to entries stay valid
};

// The download cache's file for an address.
std::filesystem::path cache_file(std::string_view url);

}  // namespace tillvane::download
