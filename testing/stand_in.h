// A local HTTP server that stands in for the remote services: it answers as it is told and records what it was asked.
#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace testing {

struct Request {
    std::string method;
    std::string target;  // path and query as they were sent
    std::vector<std::pair<std::string, std::string>> headers;
    std::string body;

    std::string path() const { return target.substr(0, target.find('?')); }
    std::string header(const std::string& name) const;  // in any case; empty when it was not sent
};

struct Reply {
    std::string body = {};
    int status = 200;                       // 0: the connection ends without a reply
    std::string type = "application/json";  // empty: not named
    std::vector<std::pair<std::string, std::string>> headers = {};
    std::string etag = {};  // a request that knows it gets 304

    std::chrono::milliseconds delay = {};
    std::optional<std::size_t> cut_at = {};  // the connection ends after so many bytes of the body
    std::chrono::milliseconds trickle = {};  // between any two bytes of the body
    bool hang = false;                       // nothing (more) is sent, and the connection stays open
};
Reply redirect(std::string url, int status = 302);

// How badly an answer arrives, whoever makes it; as in Reply.
struct Trouble {
    std::chrono::milliseconds delay = {};
    std::optional<std::size_t> cut_at = {};
    bool hang = false;
    std::function<Reply(Reply)> instead = {};  // gets the right answer
};

class StandIn {
public:
    using Handler = std::function<Reply(const Request&)>;

    StandIn();
    ~StandIn();

    std::string url(const std::string& path = "") const;  // "http://127.0.0.1:PORT" and the path
    int port() const;

    // What a path answers, until told otherwise; 404 when nobody said. A path with a query answers only that query,
    // one that ends in "*" all that begins so. The longest fitting path counts.
    void serve(const std::string& path, Reply);
    void serve_in_turn(const std::string& path, std::vector<Reply> one_after_another);  // the last one stays
    void answer(const std::string& path, Handler);
    void serve_folder(const std::string& path, const std::string& folder);  // its files below the path

    // What a path's answers suffer, whoever makes them; paths as above, and {} ends it. A window test does it with
    // disturb() of launcher.mjs.
    void disturb(const std::string& path, Trouble);

    // Makes every address that is asked for from now on one of https, spoken with HTTP/2 like that of the real
    // services. This process trusts it; others do with SSL_CERT_FILE, as the services' "certificate" says. The page on
    // which a player signs in stays shut: WebKit trusts the system's certificates alone.
    void speak_https();

    std::vector<Request> requests(const std::string& path = "*") const;  // so far, in order; paths as above
    void forget_requests();
    int connections() const;  // that clients opened so far

    // services.json with every address replaced by this server's own, followed by "/" and the service's name, and with
    // "stand-in" as the Microsoft application and the CurseForge key. "stand-in" is the server itself, never by https.
    std::string services() const;

private:
    struct Server;
    std::unique_ptr<Server> server_;
};

}  // namespace testing
