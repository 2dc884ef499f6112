/*
 * Opens a TCP connection with libcurl and then talks over its socket directly. The constructor
 * leaves finding the host and connecting to curl, then takes over the socket and the time that the
 * look-up took. After that write and read go through wait_for, which keeps the limits and notices
 * a stop, before each call on the socket. The curl handle owns the socket, so it has to live as
 * long as the connection.
 */
#include "Vornick-core/servers/connection.h"

#include "base/cancelled.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include <curl/curl.h>
#include <poll.h>
#include <sys/socket.h>

namespace Vornick_core::ping {
namespace {

using namespace std::chrono_literals;

[[noreturn]] void fail(int error) { throw ConnectionError(std::generic_category().message(error)); }

// Curl calls this again and again while it connects; anything but 0 makes it give up with
// CURLE_ABORTED_BY_CALLBACK.
int stopped(void* token, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<const std::stop_token*>(token)->stop_requested();
}

struct FreeUrl {
    void operator()(CURLU* url) const { curl_url_cleanup(url); }
};

}  // namespace

TimeOut::TimeOut() : ConnectionError(std::generic_category().message(ETIMEDOUT)) {}

void Connection::Free::operator()(void* curl) const { curl_easy_cleanup(curl); }

Connection::Connection(const std::string& host, std::uint16_t port, const Limits& limits, std::stop_token stop)
    : limits_(limits), stop_(std::move(stop)), curl_(curl_easy_init()) {
    const std::unique_ptr<CURLU, FreeUrl> url(curl_url());
    // Only an IPv6 address has a colon, and within a URL it needs brackets.
    const bool is_ipv6 = host.find(':') != host.npos;
    curl_url_set(url.get(), CURLUPART_SCHEME, "http", 0);
    if (curl_url_set(url.get(), CURLUPART_HOST, (is_ipv6 ? "[" + host + "]" : host).c_str(), 0) != CURLUE_OK)
        throw ConnectionError("could not resolve host");
    curl_url_set(url.get(), CURLUPART_PORT, std::to_string(port).c_str(), 0);

    CURL* const curl = curl_.get();
    curl_easy_setopt(curl, CURLOPT_CURLU, url.get());
    // Curl stops once connected, so no HTTP is sent; the scheme above only completes the URL.
    curl_easy_setopt(curl, CURLOPT_CONNECT_ONLY, 1L);
    // An empty string also overrules a proxy set in the environment.
    curl_easy_setopt(curl, CURLOPT_PROXY, "");
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(limits.silence.count()));
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, stopped);
    // Points to the member, since the parameter has been moved from.
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &stop_);
    switch (const CURLcode result = curl_easy_perform(curl)) {
        case CURLE_OK: break;
        case CURLE_ABORTED_BY_CALLBACK: throw base::Cancelled();
        case CURLE_COULDNT_RESOLVE_HOST: throw ConnectionError("could not resolve host");
        case CURLE_OPERATION_TIMEDOUT: throw ConnectionError("connection timed out");
        default: {
            long error = 0;
            curl_easy_getinfo(curl, CURLINFO_OS_ERRNO, &error);
            // The system's own error, such as a refused connection, says more than curl's general
            // one.
            if (error != 0) fail(static_cast<int>(error));
            throw ConnectionError(curl_easy_strerror(result));
        }
    }
    curl_off_t look_up = 0;
    curl_easy_getinfo(curl, CURLINFO_NAMELOOKUP_TIME_T, &look_up);
    look_up_ = std::chrono::microseconds(look_up);
    curl_socket_t socket = CURL_SOCKET_BAD;
    curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket);
    socket_ = socket;
}

Connection::~Connection() = default;

std::chrono::milliseconds Connection::age() const {
    // When 130 ms have passed and the look-up took 40 of them, the age is 90 ms.
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start_ - look_up_);
}

void Connection::wait_for(short events) const {
    constexpr std::chrono::milliseconds step = 100ms;  // for noticing a stop
    const auto now = [] { return std::chrono::steady_clock::now(); };
    // Whichever ends first. With the default limits, a wait that begins 12 seconds after the start
    // gets 3 seconds, not 5.
    const auto end = std::min(now() + limits_.silence, start_ + limits_.total);
    while (now() < end) {
        base::throw_if_cancelled(stop_);
        pollfd about{socket_, events, 0};
        const int ready = ::poll(&about, 1, step.count());
        // An error or a closed connection also counts as ready; the send or recv that follows
        // reports it.
        if (ready > 0) return;
        if (ready < 0 && errno != EINTR) fail(errno);
    }
    throw TimeOut();
}

void Connection::write(std::string_view bytes) {
    while (!bytes.empty()) {
        wait_for(POLLOUT);
        // Without MSG_NOSIGNAL a connection closed by the other side would raise SIGPIPE, which
        // ends the process by default. MSG_DONTWAIT keeps the waiting in wait_for, where the
        // limits apply.
        const ssize_t count = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (count < 0 && (errno == EAGAIN || errno == EINTR)) continue;
        if (count < 0) fail(errno);
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
}

std::string Connection::read(std::size_t count) {
    char buffer[16 << 10];
    // One recv can bring more than was asked for. The rest stays in received_, so a later read may
    // not touch the socket at all.
    while (received_.size() < count) {
        wait_for(POLLIN);
        const ssize_t got = ::recv(socket_, buffer, sizeof buffer, MSG_DONTWAIT);
        if (got < 0 && (errno == EAGAIN || errno == EINTR)) continue;
        if (got < 0) fail(errno);
        // Zero means that the other side closed before enough bytes came.
        if (got == 0) throw ConnectionError("failed to fill whole buffer");
        received_.append(buffer, static_cast<std::size_t>(got));
    }
    std::string taken = received_.substr(0, count);
    received_.erase(0, count);
    return taken;
}

}  // namespace Vornick_core::ping
