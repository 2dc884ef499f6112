// One request on its way, redirects included. For http.cpp alone.
#pragma once

#include "base/file.h"
#include "base/http.h"

#include <array>
#include <optional>

#include <curl/curl.h>

namespace http {

using Clock = std::chrono::steady_clock;

class Transfer {
public:
    // `wake` is called when a stop is requested.
    Transfer(Request, Stream, std::stop_token, std::function<void()> wake, bool compressed);
    ~Transfer();
    Transfer(const Transfer&) = delete;

    // Everything below happens on the HTTP thread.
    void prepare(CURL* easy);  // for the first request, or the one after a redirect; throws Error
    std::string server() const;
    void share_progress(Clock::time_point& heard) { heard_ = &heard; }  // with all that its server answers
    void check(Clock::time_point now);  // now and again; throws base::Cancelled or Error when it must end
    bool follow_redirect();             // true: to be prepared again for the address that the reply named
    bool may_repeat();                  // after a failure, once: the connection was an old one, and perhaps dead
    bool connected() const { return connected_; }
    std::exception_ptr failure(CURLcode) const;
    void done(std::exception_ptr);

private:
    friend struct Callbacks;

    void add_header(const Header&);
    void prepare_body();
    void read_header_line(std::string_view line);
    void note_progress(Clock::time_point);
    void note_bytes(std::uint64_t count, Clock::time_point);
    bool changes_nothing() const;
    bool is_sent() const;

    Request request_;
    Stream stream_;
    const std::stop_token stop_;
    const bool compressed_;

    CURL* easy_ = nullptr;
    curl_slist* headers_ = nullptr;
    std::array<char, CURL_ERROR_SIZE> error_text_ = {};
    Response reply_;
    std::optional<base::OpenFile> body_;  // when it is sent from a file
    std::uint64_t taken_ = 0;             // of that by libcurl, to be sent
    std::string redirect_;                // where the reply leads; its body is dropped
    int redirects_ = 0;
    bool head_given_ = false;
    bool repeated_ = false;
    std::exception_ptr thrown_;  // by one of the caller's functions

    bool connected_ = false;
    Clock::time_point began_, last_progress_;
    Clock::time_point* heard_ = nullptr;  // from its server, when last
    std::uint64_t since_progress_ = 0;    // bytes
    std::optional<Clock::time_point> stopped_;
    curl_off_t sent_ = 0;

    std::stop_callback<std::function<void()>> on_stop_;  // last: may call at once
};

}  // namespace http
