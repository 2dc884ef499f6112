#include "base/http_transfer.h"

#include "base/text.h"

#include <algorithm>
#include <cstdlib>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/x509_vfy.h>
#include <sys/socket.h>

namespace http {
namespace {

constexpr int most_redirects = 10;

// For the page. Whatever is not plainly this computer's own fault may be that of the connection or the server.
std::string_view error_code(CURLcode code) {
    constexpr CURLcode own[] = {CURLE_URL_MALFORMAT, CURLE_OUT_OF_MEMORY, CURLE_SSL_CACERT_BADFILE};
    if (std::ranges::count(own, code) > 0) return "";
    // A network that wants a sign-in first answers in the server's place.
    return code == CURLE_PEER_FAILED_VERIFICATION ? "web-page" : "unreachable";
}

bool is_out_of_date(CURL* easy) {
    long problem = X509_V_OK;
    curl_easy_getinfo(easy, CURLINFO_SSL_VERIFYRESULT, &problem);
    return problem == X509_V_ERR_CERT_NOT_YET_VALID || problem == X509_V_ERR_CERT_HAS_EXPIRED;
}

// Blanks and non-ASCII characters in the path as servers expect them; addresses in documents often hold them as they
// are.
std::string clean_url(std::string_view url) {
    const std::string scheme = base::ascii_lower(url.substr(0, url.find(':')));
    const std::size_t host = scheme.size() + 3;
    if ((scheme != "http" && scheme != "https") || url.size() <= host || url.substr(scheme.size(), 3) != "://")
        throw Error("not a web address: " + std::string(url), "no-address");
    const std::size_t path = std::min(url.find_first_of("/?#", host), url.size());
    std::string out(url.substr(0, path));
    for (const char c : url.substr(path)) {
        if (static_cast<unsigned char>(c) <= ' ' || static_cast<unsigned char>(c) >= 0x7f)
            out += percent_encode({&c, 1});
        else out += c;
    }
    return out;
}

// Scheme, host and port: to whom a request is entrusted.
std::string origin(const std::string& url) {
    CURLU* parts = curl_url();
    std::string out;
    if (curl_url_set(parts, CURLUPART_URL, url.c_str(), 0) == CURLUE_OK) {
        for (const CURLUPart part : {CURLUPART_SCHEME, CURLUPART_HOST, CURLUPART_PORT}) {
            char* text = nullptr;
            if (curl_url_get(parts, part, &text, CURLU_DEFAULT_PORT) == CURLUE_OK) out += base::ascii_lower(text) + ' ';
            curl_free(text);
        }
    }
    curl_url_cleanup(parts);
    return out;
}

}  // namespace

bool same_origin(const std::string& url, const std::string& other) {
    const std::string first = origin(url);
    return !first.empty() && first == origin(other);
}

struct Callbacks {
    // Runs what may throw where libcurl, which is written in C, called.
    template <class Work>
    static bool guarded(Transfer& transfer, Work work) {
        try {
            work();
            return true;
        } catch (...) {
            transfer.thrown_ = std::current_exception();
            return false;
        }
    }

    static std::size_t header(char* bytes, std::size_t, std::size_t size, void* data) {
        auto& transfer = *static_cast<Transfer*>(data);
        transfer.note_bytes(size, Clock::now());
        return guarded(transfer, [&] { transfer.read_header_line({bytes, size}); }) ? size : 0;
    }

    static std::size_t body(char* bytes, std::size_t, std::size_t size, void* data) {
        auto& transfer = *static_cast<Transfer*>(data);
        transfer.note_bytes(size, Clock::now());
        if (!transfer.redirect_.empty() || !transfer.stream_.bytes) return size;
        return guarded(transfer, [&] { transfer.stream_.bytes({bytes, size}); }) ? size : 0;
    }

    static std::size_t send(char* buffer, std::size_t, std::size_t size, void* data) {
        auto& transfer = *static_cast<Transfer*>(data);
        std::size_t count = CURL_READFUNC_ABORT;
        guarded(transfer, [&] { count = transfer.body_->read({buffer, size}).size(); });
        return count;
    }

    // For a request that has to be sent again, since the server had closed the connection.
    static int rewind(void* data, curl_off_t offset, int) {
        auto& transfer = *static_cast<Transfer*>(data);
        if (offset != 0) return CURL_SEEKFUNC_CANTSEEK;
        return guarded(transfer, [&] { transfer.body_.emplace(transfer.request_.body_file); }) ? CURL_SEEKFUNC_OK
                                                                                               : CURL_SEEKFUNC_FAIL;
    }

    static int connected(void* data, char*, char*, int, int) {
        auto& transfer = *static_cast<Transfer*>(data);
        transfer.note_progress(Clock::now());
        transfer.connected_ = true;
        return CURL_PREREQFUNC_OK;
    }

    // Child processes must not inherit connections. After a change of network nothing answers on the old ones, which
    // the system by itself would notice after a quarter of an hour.
    static curl_socket_t open_socket(void*, curlsocktype, curl_sockaddr* address) {
        const int socket = ::socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
        const unsigned patience = 20'000;  // milliseconds
        ::setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &patience, sizeof patience);
        return socket;
    }
};

Transfer::Transfer(Request request, Stream stream, std::stop_token stop, std::function<void()> wake, bool compressed)
    : request_(std::move(request)), stream_(std::move(stream)), stop_(std::move(stop)), compressed_(compressed),
      began_(Clock::now()), on_stop_(stop_, std::move(wake)) {}

Transfer::~Transfer() { curl_slist_free_all(headers_); }

void Transfer::add_header(const Header& header) {
    const auto& [name, value] = header;
    if (name.empty() || (name + value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
        throw Error("the header '" + name + "' is not valid");
    const std::string line = value.empty() ? name + ";" : name + ": " + value;
    headers_ = curl_slist_append(headers_, line.c_str());
}

void Transfer::prepare_body() {
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(easy_, option, value); };
    if (request_.body_file.empty()) {
        set(CURLOPT_POSTFIELDS, request_.body.data());
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body.size()));
        return;
    }
    body_.emplace(request_.body_file);
    set(CURLOPT_POST, 1L);
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_->size()));
    set(CURLOPT_READFUNCTION, &Callbacks::send);
    set(CURLOPT_READDATA, this);
    set(CURLOPT_SEEKFUNCTION, &Callbacks::rewind);
    set(CURLOPT_SEEKDATA, this);
}

void Transfer::prepare(CURL* easy) {
    easy_ = easy;
    reply_ = {};
    connected_ = false;
    sent_ = 0;
    note_progress(Clock::now());
    request_.url = clean_url(request_.url);
    reply_.url = request_.url;

    curl_slist_free_all(std::exchange(headers_, nullptr));
    const auto is_content_type = [](const Header& header) { return base::ascii_lower(header.first) == "content-type"; };
    if (std::ranges::none_of(request_.headers, is_content_type))
        headers_ = curl_slist_append(headers_, "Content-Type:");
    headers_ = curl_slist_append(headers_, "Expect:");  // would cost a round trip
    for (const Header& header : request_.headers) add_header(header);
    for (const Header& header : request_.secret_headers) add_header(header);

    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(easy, option, value); };
    curl_easy_reset(easy);
    set(CURLOPT_URL, request_.url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    if (const char* trusted = std::getenv("SSL_CERT_FILE"); trusted && *trusted) set(CURLOPT_CAINFO, trusted);
    if (request_.method == "HEAD") {
        set(CURLOPT_NOBODY, 1L);
    } else if (request_.method != "GET" || !request_.body.empty()) {
        prepare_body();
        set(CURLOPT_CUSTOMREQUEST, request_.method.c_str());
    }
    set(CURLOPT_HTTPHEADER, headers_);
    if (!request_.user_agent.empty()) set(CURLOPT_USERAGENT, request_.user_agent.c_str());
    if (compressed_) set(CURLOPT_ACCEPT_ENCODING, "");  // all that libcurl can undo
    set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(request_.connect_limit.count()));
    set(CURLOPT_BUFFERSIZE, 64L << 10);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // else ending a transfer waits for the name server
    set(CURLOPT_ERRORBUFFER, error_text_.data());
    set(CURLOPT_PRIVATE, this);
    set(CURLOPT_HEADERFUNCTION, &Callbacks::header);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, &Callbacks::body);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_PREREQFUNCTION, &Callbacks::connected);
    set(CURLOPT_PREREQDATA, this);
    set(CURLOPT_OPENSOCKETFUNCTION, &Callbacks::open_socket);
}

void Transfer::read_header_line(std::string_view line) {
    if (head_given_) return;  // trailers after the body
    if (line.starts_with("HTTP/")) {
        reply_.headers.clear();
        const std::string_view status = line.substr(std::min(line.find(' ') + 1, line.size()));
        reply_.status = std::atoi(std::string(status.substr(0, 3)).c_str());
        return;
    }
    line = base::trim(line);
    if (!line.empty()) {
        const std::size_t colon = line.find(':');
        if (colon == std::string_view::npos) return;
        reply_.headers.emplace_back(base::ascii_lower(base::trim(line.substr(0, colon))),
                                    base::trim(line.substr(colon + 1)));
        return;
    }
    const int status = reply_.status;
    if (status < 200) return;  // the true reply follows
    if (status == 301 || status == 302 || status == 303 || status == 307 || status == 308) {
        redirect_ = reply_.header("location").value_or("");
        if (!redirect_.empty()) return;
    }
    head_given_ = true;
    note_progress(Clock::now());
    if (stream_.head) stream_.head(reply_);
}

bool Transfer::follow_redirect() {
    if (redirect_.empty()) return false;
    if (++redirects_ > most_redirects) throw Error("too many redirects");
    redirect_.clear();
    char* target = nullptr;  // made absolute
    curl_easy_getinfo(easy_, CURLINFO_REDIRECT_URL, &target);
    if (!target) throw Error("the server redirects to a malformed address");
    std::string url = target;

    const auto may_know = [&](const std::string& other) { return same_origin(url, other); };
    const bool leaves = !may_know(request_.url) && std::ranges::none_of(request_.entrusted, may_know);
    if (leaves) request_.secret_headers.clear();
    request_.url = std::move(url);
    if (reply_.status == 303 || (reply_.status <= 302 && request_.method == "POST")) {
        if (request_.method != "HEAD") request_.method = "GET";
        request_.body.clear();
        request_.body_file.clear();
        std::erase_if(request_.headers, [](const Header& h) { return base::ascii_lower(h.first) == "content-type"; });
    }
    // A sign-in has its secrets there.
    if (leaves && !(request_.body.empty() && request_.body_file.empty()))
        throw Error("the server redirects to another host");
    return true;
}

std::string Transfer::server() const { return origin(request_.url); }

bool Transfer::may_repeat() {
    long opened = 1;
    curl_easy_getinfo(easy_, CURLINFO_NUM_CONNECTS, &opened);
    const bool changes_nothing = request_.method == "GET" || request_.method == "HEAD";
    return opened == 0 && changes_nothing && reply_.status == 0 && !thrown_ && !std::exchange(repeated_, true);
}

std::exception_ptr Transfer::failure(CURLcode code) const {
    if (thrown_) return thrown_;
    if (code == CURLE_OK) return nullptr;
    if (code == CURLE_PARTIAL_FILE) {
        curl_off_t received = 0, total = 0;
        curl_easy_getinfo(easy_, CURLINFO_SIZE_DOWNLOAD_T, &received);
        curl_easy_getinfo(easy_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &total);
        if (total > 0) return std::make_exception_ptr(Truncated(received, total));
    }
    if (code == CURLE_GOT_NOTHING) return std::make_exception_ptr(Error("Empty reply from server", "unreachable"));
    const std::string text = error_text_[0] ? error_text_.data() : curl_easy_strerror(code);
    if (code == CURLE_PEER_FAILED_VERIFICATION && is_out_of_date(easy_))
        return std::make_exception_ptr(Error(text + ". Is this computer's clock right?"));
    return std::make_exception_ptr(Error(text, error_code(code)));
}

void Transfer::note_progress(Clock::time_point now) {
    last_progress_ = now;
    if (connected_) *server_progress_ = now;
    since_progress_ = 0;
}

void Transfer::note_bytes(std::uint64_t count, Clock::time_point now) {
    since_progress_ += count;
    if (since_progress_ >= request_.least_progress) note_progress(now);
}

void Transfer::done(std::exception_ptr failure) { stream_.done(std::move(failure)); }

Clock::time_point Transfer::check(Clock::time_point now) {
    curl_off_t sent = 0;
    if (connected_) curl_easy_getinfo(easy_, CURLINFO_SIZE_UPLOAD_T, &sent);
    auto next = Clock::time_point::max();
    if (stop_.stop_requested()) {
        const bool is_sent = body_ && sent >= static_cast<curl_off_t>(body_->size());
        if (!stopped_) stopped_ = now;
        next = *stopped_ + request_.patience;
        if (!is_sent || next <= now) throw base::Cancelled();
    }
    if (request_.total_limit) {
        next = std::min(next, began_ + *request_.total_limit);
        if (began_ + *request_.total_limit <= now) throw Error("the server took too long to answer", "unreachable");
    }
    if (!connected_) return std::min(next, now + request_.stall_limit);  // libcurl watches the limit
    note_bytes(sent - std::exchange(sent_, sent), now);
    // On a slow line a server's replies come in turn: while another one arrives, this one may take longer.
    const auto last = std::clamp(*server_progress_, last_progress_, last_progress_ + 3 * request_.stall_limit);
    if (last + request_.stall_limit <= now)
        throw Error(since_progress_ == 0 ? "the server sent nothing for too long" : "the connection is too slow",
                    "unreachable");
    return std::min(next, last + request_.stall_limit);
}

}  // namespace http
