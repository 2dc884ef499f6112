// HTTP for the whole program: one thread drives every transfer, so that connections are shared and reused.
// Only http and https are spoken, redirects included. The proxy variables of the environment are heeded, and
// SSL_CERT_FILE, which names the certificates to trust.
// At the end of the process, transfers under way end with base::Cancelled.
#pragma once

#include "base/cancelled.h"
#include "base/error.h"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace http {

using Header = std::pair<std::string, std::string>;

// A request may take as long as it moves. It fails after
// - `connect_limit` without a connection;
// - 20 s without a sign that anybody is there, as after a change of network: a GET on a connection from before is sent
//   once more then, over a new one;
// - `stall_limit` in which less than `least_progress` came or went, or four times that while the server sends others of
//   its replies, which take turns on a slow line;
// - `total_limit`, which spans redirects.
struct Request {
    std::string url;
    std::string method = "GET";
    std::vector<Header> headers = {};
    std::vector<Header> secret_headers = {};  // keys and tokens: left out once a redirect leads to another host
    std::vector<std::string> entrusted = {};  // addresses whose hosts may have them, too
    std::string body = {};                    // with its Content-Type among the headers
    std::filesystem::path body_file = {};     // in its place when it is long; stays as it is until the end
    // How long a stop request waits for the reply once all of `body_file` is sent: the server acts on it already. What
    // fails without one from then on, for whatever reason, is Unanswered.
    std::chrono::milliseconds patience = {};
    std::string user_agent = {};
    std::chrono::milliseconds connect_limit = std::chrono::seconds(30);
    std::chrono::milliseconds stall_limit = std::chrono::seconds(30);
    std::uint64_t least_progress = 4 << 10;  // bytes: what trickles takes a connection, and somebody's time, for good
    std::optional<std::chrono::milliseconds> total_limit = {};  // send() has two minutes without it
    std::uint64_t max_body = 256 << 20;                         // send() refuses longer replies
};

struct Response {
    int status = 0;
    std::vector<Header> headers;  // of the last reply; names in lower case
    std::string body;
    std::string url;  // where redirects ended

    bool ok() const { return status >= 200 && status < 300; }
    std::optional<std::string> header(std::string_view lower_case_name) const;
    std::string etag() const;  // or when the file was last changed, or empty
};

// No complete reply: unknown host, refused or broken connection, time-out, forbidden address. what() says which.
struct Error : base::Error {
    using base::Error::Error;
};

// The connection ended within the body.
struct Truncated : Error {
    Truncated(std::int64_t received, std::int64_t total)
        : Error("truncated (" + std::to_string(received) + " of " + std::to_string(total) + " bytes)", "unreachable") {}
};

// The server has all of what it was asked for, and may still do it.
struct Unanswered : Error {
    Unanswered() : Error("the server did not say what became of it", "unreachable") {}
};

// Answers with any status; redirects are followed. Throws Error or base::Cancelled. Not for the HTTP thread.
Response send(const Request&, std::stop_token = {});

// The same for a long reply: its body, whatever the status, is handed over in pieces on the HTTP thread. Compressed
// transfer is not asked for. For files see base/download.h.
using OnBody = std::function<void(const Response& head, std::string_view bytes)>;
Response receive(Request, const OnBody&, std::stop_token = {});

// One transfer whose reply is handed over in pieces. All functions are called on the HTTP thread: they must be
// quick and must not wait for another transfer. An exception that one throws ends the transfer and reaches `done`.
struct Stream {
    std::function<void(const Response& head)> head = {};  // status and headers, once, redirects followed
    std::function<void(std::string_view bytes)> bytes = {};
    std::function<void(std::exception_ptr failure)> done;  // once, always; null after a complete reply
};
// Returns at once. A stop request ends the transfer with base::Cancelled. There is no limit on how many run at once:
// whoever has many files to fetch starts the next when one is done. Compressed transfer is not asked for.
void start(Request, Stream, std::stop_token = {});

std::string form(const std::vector<Header>& fields);  // application/x-www-form-urlencoded, blank as "+"
std::vector<Header> parse_form(std::string_view);
std::string percent_encode(std::string_view);  // one path segment or query value
std::string percent_decode(std::string_view);  // a "%" without two digits stays
std::string reason(int status);                // "404 Not Found"
std::string_view refusal_code(int status);     // of an error that tells of it: "not-found", "unauthorized", "busy"

// Whether an address begins with http:// or https://: what comes from others may not name anything else.
bool is_web_address(std::string_view);

// Whether two addresses have the same scheme, host and port: what is entrusted to one may go to the other.
bool same_origin(const std::string& url, const std::string& other);

// How long the server asks to be left alone.
std::optional<std::chrono::seconds> retry_after(const Response&);

}  // namespace http
