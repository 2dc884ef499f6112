#include "testing/stand_in.h"

#include "base/descriptor.h"
#include "base/file.h"
#include "base/http.h"
#include "base/names.h"
#include "base/process.h"
#include "base/services.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>
#include <stdexcept>
#include <thread>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <strings.h>
#include <sys/socket.h>
#include <unistd.h>

namespace testing {
namespace {

// One client's connection with blocking reads and writes.
class Connection {
public:
    explicit Connection(int socket) : socket_(socket) {}

    std::optional<Request> read_request() {
        std::size_t end = 0;
        while ((end = received_.find("\r\n\r\n")) == std::string::npos)
            if (!receive()) return std::nullopt;
        Request request = parse_head(std::string_view(received_).substr(0, end + 2));
        received_.erase(0, end + 4);
        const std::string length = request.header("Content-Length");
        const std::size_t size = length.empty() ? 0 : std::stoull(length);
        while (received_.size() < size)
            if (!receive()) return std::nullopt;
        request.body = received_.substr(0, size);
        received_.erase(0, size);
        return request;
    }

    bool send(std::string_view bytes) {
        while (!bytes.empty()) {
            const ssize_t count = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
            if (count <= 0) return false;
            bytes.remove_prefix(static_cast<std::size_t>(count));
        }
        return true;
    }

private:
    static Request parse_head(std::string_view head) {
        const auto next_line = [&head] {
            const std::string_view line = head.substr(0, head.find("\r\n"));
            head.remove_prefix(line.size() + 2);
            return line;
        };
        const std::string_view first = next_line();
        const std::size_t blank = first.find(' '), last_blank = first.rfind(' ');
        if (blank == last_blank) throw std::runtime_error("not an HTTP request: " + std::string(first));
        Request request{
            std::string(first.substr(0, blank)), std::string(first.substr(blank + 1, last_blank - blank - 1)), {}, {}};
        while (!head.empty()) {
            const std::string_view line = next_line();
            const std::size_t colon = std::min(line.find(':'), line.size() - 1);
            const std::size_t value = std::min(line.find_first_not_of(' ', colon + 1), line.size());
            request.headers.emplace_back(line.substr(0, colon), line.substr(value));
        }
        return request;
    }

    bool receive() {
        char bytes[16384];
        const ssize_t count = ::recv(socket_, bytes, sizeof bytes, 0);
        if (count <= 0) return false;
        received_.append(bytes, static_cast<std::size_t>(count));
        return true;
    }

    const int socket_;
    std::string received_;
};

std::string head_of(const Reply& reply) {
    std::string head = "HTTP/1.1 " + http::reason(reply.status) + "\r\n";
    if (reply.status != 204 && reply.status != 304) {
        head += "Content-Length: " + std::to_string(reply.body.size()) + "\r\n";
        if (!reply.type.empty()) head += "Content-Type: " + reply.type + "\r\n";
    }
    if (!reply.etag.empty()) head += "ETag: " + reply.etag + "\r\n";
    for (const auto& [name, value] : reply.headers) head += name + ": " + value + "\r\n";
    return head + "\r\n";
}

bool fits(const std::string& path, const Request& request) {
    if (path.ends_with('*')) return request.target.starts_with(std::string_view(path).substr(0, path.size() - 1));
    return path == (path.find('?') == std::string::npos ? request.path() : request.target);
}

}  // namespace

std::string Request::header(const std::string& name) const {
    for (const auto& [known, value] : headers)
        if (::strcasecmp(known.c_str(), name.c_str()) == 0) return value;
    return {};
}

Reply redirect(std::string url, int status) { return {.status = status, .headers = {{"Location", std::move(url)}}}; }

// A thread for each connection: thousands of requests a second, and each may wait as long as it is told.
struct StandIn::Server {
    Server() {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = ::htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (::bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || ::listen(listener, 1024) != 0 ||
            ::getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            throw std::runtime_error("the stand-in found no free port");
        port = ::ntohs(address.sin_port);
        acceptor = std::thread([this] { accept_all(); });
    }

    ~Server() {
        if (https) {
            https->kill();
            https->wait();
            ::unsetenv("SSL_CERT_FILE");  // it goes with the folder
        }
        ::shutdown(listener, SHUT_RDWR);
        acceptor.join();
        ::close(listener);
        std::unique_lock lock(mutex);
        ending = true;
        for (const int socket : sockets) ::shutdown(socket, SHUT_RDWR);
        changed.notify_all();
        changed.wait(lock, [this] { return sockets.empty(); });
    }

    void accept_all() {
        for (;;) {
            const int socket = ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
            if (socket < 0) return;
            const int on = 1;
            ::setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
            const std::lock_guard lock(mutex);
            sockets.insert(socket);
            ++connections;
            std::thread([this, socket] { serve_connection(socket); }).detach();
        }
    }

    void serve_connection(int socket) {
        Connection connection(socket);
        while (const auto request = connection.read_request())
            if (!reply_to(*request, connection)) break;
        const std::lock_guard lock(mutex);
        ::close(socket);
        sockets.erase(socket);
        changed.notify_all();
    }

    // False when the connection is to end.
    bool reply_to(const Request& request, Connection& connection) {
        Reply reply = find_handler(request)(request);
        suffer(request, reply);
        if (reply.delay.count() > 0) {
            std::unique_lock lock(mutex);
            if (changed.wait_for(lock, reply.delay, [this] { return ending; })) return false;
        }
        if (!reply.etag.empty() && request.header("If-None-Match") == reply.etag) {
            reply.status = 304;
            reply.body.clear();
        }
        const bool whole = !reply.hang && !reply.cut_at && reply.status != 0;
        if (whole || reply.cut_at) {
            std::string bytes = head_of(reply);
            const std::string_view body = std::string_view(reply.body).substr(0, reply.cut_at.value_or(-1));
            const bool trickles = reply.trickle.count() > 0;
            if (request.method != "HEAD" && !trickles) bytes += body;
            if (!connection.send(bytes)) return false;
            for (std::size_t i = 0; trickles && i < body.size(); ++i) {
                std::unique_lock lock(mutex);
                if (changed.wait_for(lock, reply.trickle, [this] { return ending; })) return false;
                lock.unlock();
                if (!connection.send(body.substr(i, 1))) return false;
            }
        }
        if (reply.hang) {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return ending; });
        }
        return whole;
    }

    void suffer(const Request& request, Reply& reply) {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find_if(troubles, [&](const auto& one) { return fits(one.first, request); });
        if (found == troubles.end() || request.path() == "/disturb") return;
        const Trouble& trouble = found->second;
        if (trouble.instead) reply = trouble.instead(std::move(reply));
        reply.delay += trouble.delay;
        if (trouble.cut_at) reply.cut_at = trouble.cut_at;
        reply.hang |= trouble.hang;
    }

    Handler find_handler(const Request& request) {
        const std::lock_guard lock(mutex);
        requests.push_back(request);
        for (const std::string& path : {request.target, request.path()})
            if (const auto found = exact.find(path); found != exact.end()) return found->second;
        for (const auto& [path, handler] : beginnings)
            if (fits(path, request)) return handler;
        return [](const Request&) { return Reply{.status = 404}; };
    }

    struct LongestFirst {
        bool operator()(const std::string& a, const std::string& b) const {
            return a.size() != b.size() ? a.size() > b.size() : a < b;
        }
    };

    const int listener = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int port = 0;
    std::thread acceptor;

    std::mutex mutex;
    std::condition_variable changed;
    bool ending = false;
    std::set<int> sockets;
    int connections = 0;
    std::map<std::string, Handler> exact;
    std::map<std::string, Handler, LongestFirst> beginnings;
    std::vector<Request> requests;
    std::map<std::string, Trouble, LongestFirst> troubles;

    const base::PrivateFolder folder{base::fs::temp_directory_path()};  // for the certificate
    std::optional<base::Process> https;
    std::string https_url;
};

StandIn::StandIn() : server_(std::make_unique<Server>()) {
    answer("/disturb", [this](const Request& request) -> Reply {
        const auto asked = nlohmann::json::parse(request.body);
        Trouble trouble{.delay = std::chrono::milliseconds(asked.value("delay", 0)),
                        .hang = asked.value("hang", false)};
        if (asked.contains("cut_at")) trouble.cut_at = asked["cut_at"].get<std::size_t>();
        disturb(asked["path"], trouble);
        return {};
    });
}
StandIn::~StandIn() = default;

int StandIn::port() const { return server_->port; }

std::string StandIn::url(const std::string& path) const {
    return (server_->https ? server_->https_url : "http://127.0.0.1:" + std::to_string(port())) + path;
}

void StandIn::speak_https() {
    const std::string certificate = server_->folder.path() / "certificate.pem";
    server_->https.emplace(base::Command{{"node", HTTPS_FRONT, std::to_string(port()), certificate}},
                           base::Process::Output::capture);
    const base::Descriptor output(server_->https->take_stdout());
    std::string front;
    for (char next = 0; ::read(output.get(), &next, 1) == 1 && next != '\n';) front += next;
    if (front.empty()) throw std::runtime_error("no https: " HTTPS_FRONT " has failed");
    server_->https_url = "https://127.0.0.1:" + front;
    ::setenv("SSL_CERT_FILE", certificate.c_str(), 1);
}

void StandIn::answer(const std::string& path, Handler handler) {
    const std::lock_guard lock(server_->mutex);
    (path.ends_with('*') ? server_->beginnings[path] : server_->exact[path]) = std::move(handler);
}

void StandIn::serve(const std::string& path, Reply reply) {
    answer(path, [reply = std::move(reply)](const Request&) { return reply; });
}

void StandIn::serve_in_turn(const std::string& path, std::vector<Reply> one_after_another) {
    struct Replies {
        std::mutex mutex;
        std::vector<Reply> list;
        std::size_t next = 0;
    };
    const auto replies = std::make_shared<Replies>();
    replies->list = std::move(one_after_another);
    answer(path, [replies](const Request&) {
        const std::lock_guard lock(replies->mutex);
        return replies->list.at(std::min(replies->next++, replies->list.size() - 1));
    });
}

void StandIn::serve_folder(const std::string& path, const std::string& folder) {
    answer(path + "*", [path, folder](const Request& request) -> Reply {
        const std::string name = request.path().substr(path.size());
        if (!base::is_safe_path(name) || !base::fs::is_regular_file(folder + "/" + name)) return {.status = 404};
        return {.body = base::read_file(folder + "/" + name), .type = {}};
    });
}

void StandIn::disturb(const std::string& path, Trouble trouble) {
    const std::lock_guard lock(server_->mutex);
    server_->troubles[path] = trouble;
}

std::vector<Request> StandIn::requests(const std::string& path) const {
    const std::lock_guard lock(server_->mutex);
    std::vector<Request> out;
    std::ranges::copy_if(server_->requests, std::back_inserter(out), [&](const Request& r) { return fits(path, r); });
    return out;
}

void StandIn::forget_requests() {
    const std::lock_guard lock(server_->mutex);
    server_->requests.clear();
}

int StandIn::connections() const {
    const std::lock_guard lock(server_->mutex);
    return server_->connections;
}

std::string StandIn::services() const {
    auto values = nlohmann::ordered_json::parse(base::services_document());
    for (const auto& [name, value] : values.items()) {
        const std::string address = value.is_string() ? value.get<std::string>() : "";
        if (address.starts_with("http")) value = url("/" + name) + (address.ends_with('/') ? "/" : "");
    }
    values["ms-application-id"] = "stand-in";
    values["curseforge-key"] = "stand-in";
    values["stand-in"] = "http://127.0.0.1:" + std::to_string(port());
    if (server_->https) values["certificate"] = std::getenv("SSL_CERT_FILE");
    return values.dump(2) + "\n";
}

}  // namespace testing
