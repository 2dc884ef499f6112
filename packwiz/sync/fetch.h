// How packs are fetched.
#pragma once

#include "base/download.h"
#include "packwiz/error.h"
#include "packwiz/format/read.h"
#include "packwiz/sync/install.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <string_view>

namespace packwiz {

// Of files and metafiles, also after 404: some hosts need a moment before they know a new file.
inline constexpr http::Retries pack_retries{
    .attempts = 3, .wait = std::chrono::milliseconds(400), .after_any_refusal = true};

// What has arrived; a text in the way that the pack's digest tells, if only its line ends differ.
http::IncomingFile::Finished with_own_line_ends(http::IncomingFile::Finished, const Planned&,
                                                const base::fs::path& target);

// The servers of an installation's files. After some dozens of requests in a row without an answer, one is asked no
// more: each may take half a minute, and there may be hundreds of files.
class Servers {
public:
    // Throws what `fetch` does, and NetworkError for one that is asked no more. On any thread.
    void ask(const std::string& url, const std::function<void()>& fetch);

    // For somebody who waits to play: those that stay silent for a few seconds are asked no more.
    void leave_silent(const std::vector<Planned>&, const std::string& curseforge_key, const std::stop_token&);

    // The player goes on without these: they get one short attempt. To be called before the first one.
    void do_without(const std::vector<FileFailure>& files) {
        for (const FileFailure& file : files) dispensable_.insert(file.path);
    }
    bool can_do_without(const std::string& path) const { return dispensable_.contains(path); }

private:
    std::mutex mutex_;
    std::map<std::string, int> failures_;  // in a row
    std::set<std::string> dispensable_;
};

// A file that a pack names, from one of its addresses. It may be another one than the pack's digest tells: whoever
// calls compares it. Throws FileGone where waiting does not help, other Errors where the file may come back,
// base::FileError and base::Cancelled.
http::IncomingFile::Finished fetch_planned(const Planned&, const std::string& url, const base::fs::path& target,
                                           const std::string& curseforge_key, http::Retries, Servers&,
                                           const std::stop_token&);

// How a server begins to answer, which it has to do within a few seconds. Throws http::Error and base::Cancelled.
http::Response first_answer(const std::string& url, const std::string& curseforge_key, const std::stop_token&);

struct Patience {
    int attempts = 1;
    std::chrono::seconds limit{120};  // for each
};

// A document. Both throw IoError, NetworkError and base::Cancelled.
std::string fetch_text(const std::string& url, const Patience&, const std::stop_token&);
// Some hosts refuse whatever they do not have. What `was_there` may be refused for a while only: it is gone where the
// host refuses a name that never was, too.
std::optional<std::string> fetch_text_if_present(const std::string& url, const Patience&, const std::stop_token&,
                                                 bool was_there = false);

// A file of a pack that is itself a local one. Throws base::FileError and base::Cancelled.
http::IncomingFile::Finished copy_local(const base::fs::path& file, const base::fs::path& target, base::DigestKind,
                                        const std::stop_token&);

// All metafiles of a pack together.
struct TooLong : Error {
    TooLong() : Error("the pack's metafiles are too long") {}
};

// The metafiles of one pack, fetched on any thread. Throws like fetch_text(), and TooLong.
class MetafileTexts {
public:
    // Nothing when the pack's server or folder does not have it.
    std::optional<std::string> fetch(const std::string& url, const std::stop_token&);

private:
    Servers servers_;
    std::atomic<std::uint64_t> size_ = 0;
};

}  // namespace packwiz
