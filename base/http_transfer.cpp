#include "base/http_transfer.h"

#include "base/text.h"

#include <algorithm>
#include <cstdlib>

#include <openssl/x509_vfy.h>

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
        if (count <= size) transfer.taken_ += count;
        return count;
    }

    // Called again when the connection was an old one and has ended without a reply: libcurl takes another one then,
    // whatever the request does.
    static int connected(void* data, char*, char*, int, int) {
        auto& transfer = *static_cast<Transfer*>(data);
        if (std::exchange(transfer.connected_, true) && !transfer.changes_nothing()) return CURL_PREREQFUNC_ABORT;
        transfer.last_progress_ = Clock::now();
        return CURL_PREREQFUNC_OK;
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
    taken_ = 0;
    set(CURLOPT_POST, 1L);
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_->size()));
    set(CURLOPT_READFUNCTION, &Callbacks::send);
    set(CURLOPT_READDATA, this);
}

void Transfer::prepare(CURL* easy) {
    easy_ = easy;
    reply_ = {};
    connected_ = false;
    sent_ = since_progress_ = 0;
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
    set(CURLOPT_HEADERFUNCTION, &Callbacks::header);
    set(CURLOPT_HEADERDATA, this);
    set(CURLOPT_WRITEFUNCTION, &Callbacks::body);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_PREREQFUNCTION, &Callbacks::connected);
    set(CURLOPT_PREREQDATA, this);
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

bool Transfer::changes_nothing() const { return request_.method == "GET" || request_.method == "HEAD"; }

bool Transfer::may_repeat() {
    long opened = 1;
    curl_easy_getinfo(easy_, CURLINFO_NUM_CONNECTS, &opened);
    return opened == 0 && changes_nothing() && reply_.status == 0 && !thrown_ && !std::exchange(repeated_, true);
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
    constexpr CURLcode not_repeated[] = {CURLE_GOT_NOTHING, CURLE_ABORTED_BY_CALLBACK, CURLE_SEND_FAIL_REWIND};
    if (std::ranges::count(not_repeated, code) > 0)
        return std::make_exception_ptr(Error("Empty reply from server", "unreachable"));
    const std::string text = error_text_[0] ? error_text_.data() : curl_easy_strerror(code);
    if (code == CURLE_PEER_FAILED_VERIFICATION && is_out_of_date(easy_))
        return std::make_exception_ptr(Error(text + ". Is this computer's clock right?"));
    return std::make_exception_ptr(Error(text, error_code(code)));
}

void Transfer::note_progress(Clock::time_point now) {
    last_progress_ = *heard_ = now;
    since_progress_ = 0;
}

void Transfer::note_bytes(std::uint64_t count, Clock::time_point now) {
    since_progress_ += count;
    if (since_progress_ >= request_.least_progress) note_progress(now);
}

bool Transfer::is_sent() const { return body_ && taken_ >= body_->size(); }

void Transfer::done(std::exception_ptr failure) {
    if (failure && request_.patience.count() > 0 && is_sent()) failure = std::make_exception_ptr(Unanswered());
    stream_.done(std::move(failure));
}

void Transfer::check(Clock::time_point now) {
    if (stop_.stop_requested()) {
        if (!stopped_) stopped_ = now;
        if (!is_sent() || now >= *stopped_ + request_.patience) throw base::Cancelled();
    }
    if (request_.total_limit && now >= began_ + *request_.total_limit)
        throw Error("the server took too long to answer", "unreachable");
    if (!connected_) return;  // libcurl watches the limit
    curl_off_t sent = 0;
    curl_easy_getinfo(easy_, CURLINFO_SIZE_UPLOAD_T, &sent);
    note_bytes(static_cast<std::uint64_t>(sent - std::exchange(sent_, sent)), now);
    const bool sends_others = now < *heard_ + request_.stall_limit;
    if (now >= last_progress_ + request_.stall_limit * (sends_others ? 4 : 1))
        throw Error(since_progress_ == 0 ? "the server sent nothing for too long" : "the connection is too slow",
                    "unreachable");
}

}  // namespace http
