// How packs are fetched.
#pragma once

#include "base/download.h"
#include "packwiz/format/read.h"
#include "packwiz/hash.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

namespace packwiz {

// Of files and metafiles, also after 404: some hosts need a moment before they know a new file.
inline constexpr http::Retries pack_retries{
    .attempts = 3, .wait = std::chrono::milliseconds(400), .after_any_refusal = true};

// For a file with this digest, if there is one. Hardly any file is meant to be empty.
inline http::Retries retries_for(http::Retries retries, const std::string& hash_format, const std::string& hash) {
    retries.after_nothing = !is_of_nothing(hash_format, hash);
    return retries;
}

// A small text. Both throw IoError, NetworkError and base::Cancelled, also when it is longer than `most`.
std::string fetch_text(const std::string& url, const http::Retries&, const std::stop_token&,
                       std::uint64_t most = longest_document);
std::optional<std::string> fetch_text_if_present(const std::string& url, const std::stop_token&);

// A file of a pack that is itself a local one. Throws base::FileError and base::Cancelled.
http::IncomingFile::Finished copy_local(const base::fs::path& file, const base::fs::path& target, base::DigestKind,
                                        const std::stop_token&);

// The metafiles of one pack, fetched on any thread. Throws like fetch_text(), also when all together are too long.
class MetafileTexts {
public:
    // Nothing when the pack's server or folder does not have it.
    std::optional<std::string> fetch(const std::string& url, const std::stop_token&);

private:
    std::atomic<std::uint64_t> size_ = 0;
};

}  // namespace packwiz
