/*
 * Fetches a file over HTTP into a PendingFile beside its target and digests it on the way. retry()
 * runs the attempts; each fills a new IncomingFile, which holds bytes in memory until they exceed
 * 256 KiB, then hands them to disk and digest together. After the last attempt finish() writes the
 * rest, and the caller decides on the commit.
 */
#include "base/download.h"

#include "base/threads.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace http {
namespace {

constexpr std::size_t most_in_memory = 256 << 10;

// Folders are made only after an open failed for want of one, so an existing folder costs no extra
// call.
base::PendingFile create(const base::fs::path& target) {
    try {
        return base::PendingFile(target);
    } catch (const base::FileError& error) {
        if (error.code() != std::errc::no_such_file_or_directory) throw;
        base::create_folders(target.parent_path());
        return base::PendingFile(target);
    }
}

bool may_pass(int status) { return status == 408 || status == 429 || status >= 500; }

std::uint64_t declared_length(const Response& head) {
    const std::string text = head.header("content-length").value_or("");
    std::uint64_t length = 0;
    // A missing or unreadable header leaves the 0, which stands for unknown.
    std::from_chars(text.data(), text.data() + text.size(), length);
    return length;
}

}  // namespace

IncomingFile::IncomingFile(base::fs::path target, base::DigestKind kind) : target_(std::move(target)), digest_(kind) {}

void IncomingFile::expect(std::uint64_t size) { waiting_.reserve(std::min<std::uint64_t>(size, most_in_memory)); }

void IncomingFile::add(std::string_view bytes) {
    size_ += bytes.size();
    waiting_ += bytes;
    if (waiting_.size() > most_in_memory) write();
}

void IncomingFile::write() {
    if (!file_) file_.emplace(create(target_));
    file_->write(waiting_);
    digest_.add(waiting_);
    waiting_.clear();
}

IncomingFile::Finished IncomingFile::finish() {
    // Also needed for an empty body, since this creates the file that is moved out below.
    write();
    return {digest_.hex(), *std::move(file_)};
}

void retry(const Retries& retries, const std::stop_token& stop, const std::function<void()>& fetch) {
    for (int attempt = 1;; ++attempt) {
        // With a wait of 500 ms the pauses are 500, 1000 and 1500 ms.
        std::chrono::milliseconds pause = retries.wait * attempt;
        // Refused is an Error and must be caught first. Cancelled and FileError are none, so they
        // leave without another attempt.
        try {
            return fetch();
        } catch (const Refused& refusal) {
            if (attempt >= retries.attempts || !(retries.after_any_refusal || may_pass(refusal.status))) throw;
            if (refusal.pause > longest_pause) throw;
            pause = std::max<std::chrono::milliseconds>(pause, refusal.pause);
        } catch (const Error&) {
            if (attempt >= retries.attempts) throw;
        }
        base::sleep(pause, stop);
    }
}

IncomingFile::Finished download(const Request& request, const base::fs::path& target, base::DigestKind kind,
                                const Retries& retries, std::stop_token stop, const OnBytes& on_bytes) {
    std::optional<IncomingFile> incoming;
    std::string etag;
    retry(retries, stop, [&] {
        // Drops the bytes, digest and temporary file of a broken attempt, which would otherwise
        // stand before the new ones.
        incoming.emplace(target, kind);
        std::uint64_t length = 0;
        const auto add = [&](const Response& head, std::string_view bytes) {
            if (!head.ok()) return;
            if (incoming->size() == 0) incoming->expect(length = declared_length(head));
            incoming->add(bytes);
            if (on_bytes) on_bytes(incoming->size(), length);
        };
        const Response reply = receive(request, add, stop);
        if (!reply.ok()) throw Refused(reply);
        if (retries.after_nothing && incoming->size() == 0) throw Error("the answer was empty");
        etag = reply.etag();
    });
    IncomingFile::Finished out = incoming->finish();
    out.etag = std::move(etag);
    return out;
}

}  // namespace http
