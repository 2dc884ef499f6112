// Batches of verified downloads: many small files at once, each whole or absent.
#pragma once

#include <chrono>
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

inline constexpr std::string_view user_agent = "tillvane/0.7.0";

struct Entry {
    std::string url;
    std::filesystem::path file;  // replaced once everything has arrived and matches; missing folders are created
    std::optional<std::uint32_t> size = {};
    std::optional<std::string> sha1 = {};  // 40 hexadecimal digits, lower case
    unsigned retries = 2;                  // after broken transfers, wrong content and overloaded servers
    std::chrono::milliseconds pause = std::chrono::milliseconds(500);  // before the first retry, then longer each time
    // `file` belongs to the cache: the server is asked only whether it changed, and without network it serves as it is.
    bool cached = false;
};

// Why one entry failed.
struct EntryError {
    std::string url;
    std::filesystem::path file;
    int status = 0;         // the server's, when it refused
    std::string reason;     // for people
    std::string_view code;  // of the error, as base::error_code() gives it
    bool of_disk = false;   // it arrived, and could not be written
};

// Files and bytes that are finished, and those there will be; bytes as far as sizes are known.
struct Progress {
    std::uint32_t count, total_count, size, total_size;
};
using OnProgress = std::function<void(const Progress&)>;  // after each file, on the caller's thread

class Batch {
public:
    Entry& push(std::string url, std::filesystem::path file);
    Entry& push_cached(std::string url);  // the answer lies in the entry's `file` afterwards
    bool empty() const { return entries_.empty(); }

    // Downloads all entries, 40 at a time. After a failure nothing more is begun. Returns what failed, in the batch's
    // order. Throws base::Cancelled. Finished files stay in any case, so that the next attempt need not fetch them.
    std::vector<EntryError> download(const OnProgress&, std::stop_token) const;

private:
    std::deque<Entry> entries_;  // references to entries stay valid
};

}  // namespace tillvane::download
