// Fetching whole files over HTTP: hashed while they arrive, retried, and in place only once somebody says so.
#pragma once

#include "base/digest.h"
#include "base/file.h"
#include "base/http.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace http {

// The server answered with a status other than 2xx. what() is "404 Not Found".
struct Refused : Error {
    explicit Refused(const Response& reply)
        : Error(reason(reply.status), refusal_code(reply.status)), status(reply.status),
          pause(retry_after(reply).value_or(std::chrono::seconds())) {}
    int status;
    std::chrono::seconds pause;  // that it asks for before the next attempt
};

// A file on its way. Its first bytes wait in memory, so that receiving many small files waits for no disk.
class IncomingFile {
public:
    // Missing folders are created. The target is touched only when the finished file is committed.
    explicit IncomingFile(base::fs::path target, base::DigestKind = base::DigestKind::sha1);

    void expect(std::uint64_t size);  // a guess
    void add(std::string_view bytes);
    std::uint64_t size() const { return size_; }

    // Ends it: the lower-case digest of everything, and the file to commit.
    struct Finished {
        std::string digest;
        base::PendingFile file;
        std::string etag = {};  // by which its server tells it from other versions, if it does
    };
    Finished finish();

private:
    void write();

    const base::fs::path target_;
    std::string waiting_;
    std::uint64_t size_ = 0;
    std::optional<base::PendingFile> file_;
    base::Digest digest_;
};

// What to do after a fetch that failed.
struct Retries {
    int attempts = 4;
    std::chrono::milliseconds wait{500};  // after the first; twice as long after the second, and so on
    bool after_any_refusal = false;       // else only after 408, 429 and 5xx, which may pass
    bool after_nothing = false;           // an empty answer is a failure, too
};

// The longest pause that a server may ask for; else its refusal stands.
inline constexpr std::chrono::seconds longest_pause{60};

// Calls `fetch` until it throws no Error any more, or the last attempt's.
void retry(const Retries&, const std::stop_token&, const std::function<void()>& fetch);

// `total` is 0 when the server did not say. A new attempt begins at 0 again. On the HTTP thread.
using OnBytes = std::function<void(std::uint64_t so_far, std::uint64_t total)>;

// Throws Refused, Error, base::FileError and base::Cancelled. Whoever knows the file's digest compares it before the
// commit.
IncomingFile::Finished download(const Request&, const base::fs::path& target, base::DigestKind, const Retries&,
                                std::stop_token = {}, const OnBytes& = {});

}  // namespace http
