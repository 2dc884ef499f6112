#include "base/http.h"

#include "base/file.h"
#include "testing/socket_server.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <atomic>
#include <latch>
#include <string>
#include <thread>
#include <vector>

using namespace std::literals;
using testing::Reply;
using testing::StandIn;

TEST_CASE("a request arrives as written and its reply comes back") {
    StandIn server;
    server.serve("/a", {.body = "text", .status = 418, .type = "text/plain", .headers = {{"X-Left", "3"}}});
    const http::Response response = http::send({.url = server.url("/a?b=1&a=%2F&name=Größe 1"),
                                                .method = "POST",
                                                .headers = {{"Content-Type", "x/y"}, {"Empty", ""}},
                                                .secret_headers = {{"x-api-key", "secret"}},
                                                .body = "\0body"s,
                                                .user_agent = "agent/1"});
    CHECK(response.status == 418);
    CHECK(!response.ok());
    CHECK(response.body == "text");
    CHECK(response.header("x-left") == "3");
    CHECK(!response.header("x-right"));
    REQUIRE(server.requests().size() == 1);
    const testing::Request request = server.requests()[0];
    CHECK(request.method == "POST");
    CHECK(request.target == "/a?b=1&a=%2F&name=Gr%C3%B6%C3%9Fe%201");
    CHECK(request.body == "\0body"s);
    CHECK(request.header("content-type") == "x/y");
    CHECK(request.header("X-Api-Key") == "secret");
    CHECK(request.header("User-Agent") == "agent/1");
}

TEST_CASE("a long body is sent from its file, also after a redirect") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string bytes(3 << 20, 'x');
    base::replace_file(folder.path() / "body", bytes);
    StandIn server;
    server.serve("/old", {.status = 307, .headers = {{"Location", "/new"}}});
    server.serve("/new", {.body = "text"});
    const http::Request request{.url = server.url("/old"), .method = "POST", .body_file = folder.path() / "body"};
    CHECK(http::send(request).body == "text");
    CHECK(server.requests().size() == 2);
    for (const testing::Request& received : server.requests()) CHECK(received.body == bytes);

    base::fs::remove(request.body_file);
    CHECK_THROWS_AS(http::send(request), base::FileError);
}

TEST_CASE("methods with and without a body") {
    StandIn server;
    server.serve("/", {.body = "text"});
    for (const char* method : {"GET", "HEAD", "PUT", "PATCH", "DELETE"}) {
        CAPTURE(method);
        const http::Response response = http::send({.url = server.url("/"), .method = method});
        CHECK(response.body == (method == "HEAD"sv ? "" : "text"));
        CHECK(server.requests().back().method == method);
        CHECK(server.requests().back().header("Content-Type").empty());
    }
}

TEST_CASE("redirects keep secrets from other hosts") {
    StandIn first, second, partner;
    partner.serve("/start", testing::redirect(first.url("/same")));
    first.serve("/same", testing::redirect("/away"));
    first.serve("/away", testing::redirect(second.url("/back")));
    second.serve("/back", testing::redirect(first.url("/end")));
    first.serve("/end", {.body = "end"});
    const http::Response response = http::send({.url = partner.url("/start"),
                                                .headers = {{"X-Plain", "1"}},
                                                .secret_headers = {{"X-Api-Key", "secret"}},
                                                .entrusted = {first.url("/")}});
    CHECK(response.body == "end");
    CHECK(response.url == first.url("/end"));
    const struct {
        StandIn& server;
        const char *path, *secret;
    } cases[] = {{first, "/same", "secret"}, {first, "/away", "secret"}, {second, "/back", ""}, {first, "/end", ""}};
    for (const auto& c : cases) {
        CAPTURE(c.path);
        REQUIRE(c.server.requests(c.path).size() == 1);
        CHECK(c.server.requests(c.path)[0].header("X-Api-Key") == c.secret);
        CHECK(c.server.requests(c.path)[0].header("X-Plain") == "1");
    }

    first.forget_requests();
    second.serve("/start", testing::redirect(first.url("/end"), 307));
    CHECK_THROWS_WITH(http::send({.url = second.url("/start"), .method = "POST", .body = "secret"}),
                      "the server redirects to another host");
    CHECK(first.requests().empty());
}

TEST_CASE("what a redirect makes of a POST") {
    StandIn server;
    server.serve("/end", {.body = "end"});
    const struct {
        int status;
        const char *method, *body;
    } cases[] = {{301, "GET", ""}, {302, "GET", ""}, {303, "GET", ""}, {307, "POST", "b"}, {308, "POST", "b"}};
    for (const auto& c : cases) {
        CAPTURE(c.status);
        server.forget_requests();
        server.serve("/start", testing::redirect("/end", c.status));
        CHECK(http::send({.url = server.url("/start"), .method = "POST", .body = "b"}).body == "end");
        REQUIRE(server.requests("/end").size() == 1);
        CHECK(server.requests("/end")[0].method == c.method);
        CHECK(server.requests("/end")[0].body == c.body);
    }
}

TEST_CASE("no reply, or not a whole one, is an error") {
    StandIn server;
    server.serve("/file", testing::redirect("file:///etc/passwd"));
    server.serve("/round", testing::redirect("/round"));
    server.serve("/cut", {.body = "0123456789", .cut_at = 5});
    server.serve("/closed", {.status = 0});
    server.serve("/late", {.hang = true});
    server.serve("/stuck", {.body = "0123456789", .cut_at = 5, .hang = true});
    server.serve("/trickling", {.body = std::string(1000, 'x'), .trickle = 10ms});
    server.serve("/long", {.body = std::string(1001, 'x')});
    std::string refused;
    {
        StandIn closed;
        refused = closed.url("/");
    }
    const struct {
        std::string url;
        const char* text;
        std::chrono::milliseconds stall_limit = 1min;
    } cases[] = {
        {"file:///etc/passwd", "not a web address: file:///etc/passwd"},
        {"mods/a.jar", "not a web address: mods/a.jar"},
        {server.url("/file"), "not a web address: file:///etc/passwd"},
        {server.url("/round"), "too many redirects"},
        {server.url("/cut"), "truncated (5 of 10 bytes)"},
        {server.url("/closed"), "Empty reply from server"},
        {server.url("/late"), "the server sent nothing for too long", 100ms},
        {server.url("/stuck"), "the connection is too slow", 500ms},
        {server.url("/trickling"), "the connection is too slow", 500ms},
        {server.url("/long"), "the reply is too long"},
        {refused, nullptr},
    };
    for (const auto& c : cases) {
        CAPTURE(c.url);
        const http::Request request{.url = c.url, .stall_limit = c.stall_limit, .max_body = 1000};
        if (c.text) CHECK_THROWS_WITH_AS(http::send(request), c.text, http::Error);
        else CHECK_THROWS_AS(http::send(request), http::Error);
    }
    CHECK_THROWS_WITH_AS(http::send({.url = server.url("/late"), .total_limit = 50ms}),
                         "the server took too long to answer", http::Error);
    CHECK_THROWS_AS(http::send({.url = server.url("/"), .headers = {{"X", "a\r\nY: b"}}}), http::Error);
}

TEST_CASE("what a broken connection leaves behind counts as an unreachable server") {
    StandIn server;
    server.serve("/cut", {.body = "0123456789", .cut_at = 5});
    server.serve("/closed", {.status = 0});
    const testing::SocketServer no_greeting([](const auto&) {}),
        nonsense([](const testing::SocketServer::Client&client) {
            client.read(1);
            client.write("nonsense\r\n\r\n");
        });
    const std::string port = std::to_string(no_greeting.port()), other_port = std::to_string(nonsense.port());
    for (const std::string& url : {server.url("/cut"), server.url("/closed"), "https://127.0.0.1:" + port + "/",
                                   "https://127.0.0.1:" + other_port + "/", "http://127.0.0.1:" + other_port + "/"}) {
        CAPTURE(url);
        std::string_view code;
        try {
            http::send({.url = url});
        } catch (const http::Error& error) { code = error.code(); }
        CHECK(code == "unreachable");
    }
}

TEST_CASE("a certificate that nobody vouches for is told as what a network's sign-in page has") {
    StandIn server;
    server.speak_https();
    ::unsetenv("SSL_CERT_FILE");
    try {
        http::send({.url = server.url("/")});
        FAIL("answered");
    } catch (const http::Error& error) { CHECK(error.code() == "web-page"); }
    CHECK(server.requests().empty());
}

TEST_CASE("a connection on which a request has failed gets no other, and lets those under way finish") {
    StandIn server;
    server.speak_https();
    const std::string long_text(800, 'x');
    server.serve("/", {.body = "text"});
    server.serve("/silent", {.hang = true});
    server.serve("/cut", {.body = long_text, .cut_at = 5});
    server.serve("/slow", {.body = long_text, .trickle = 1ms});
    const auto connection = [&](const std::string& path) {
        return server.requests(path).back().header("X-Connection");
    };
    const auto get = [&](const std::string& path, std::stop_token stop = {}) {
        const auto patience = path == "/silent" ? 300ms : 60s;
        return http::send({.url = server.url(path), .stall_limit = patience, .least_progress = 1}, stop).body;
    };
    for (const std::string failing : {"/silent", "/cut"}) {
        CAPTURE(failing);
        get("/");
        const std::string before = connection("/");
        std::jthread under_way([&] { CHECK(get("/slow") == long_text); });
        while (server.requests("/slow").empty()) std::this_thread::sleep_for(1ms);
        CHECK_THROWS_AS(get(failing), http::Error);
        CHECK(server.requests(failing)[0].header("X-Connection") == before);
        CHECK(connection("/slow") == before);
        get("/");
        CHECK(connection("/") != before);
        server.forget_requests();
    }

    get("/");
    const std::string before = connection("/");
    std::stop_source stop;
    std::jthread player([&] {
        while (server.requests("/silent").empty()) std::this_thread::sleep_for(1ms);
        stop.request_stop();
    });
    CHECK_THROWS_AS(get("/silent", stop.get_token()), base::Cancelled);
    get("/");
    CHECK(connection("/") == before);
}

TEST_CASE("a reply may take longer while its server sends another one") {
    StandIn server;
    server.serve("/late", {.body = "text", .delay = 1300ms});
    server.serve("/slow", {.body = std::string(1300, 'x'), .trickle = 1ms});
    const auto get = [&](const std::string& path) {
        return http::send({.url = server.url(path), .stall_limit = 500ms, .least_progress = 1}).body;
    };
    CHECK_THROWS_AS(get("/late"), http::Error);
    const std::jthread other([&] { get("/slow"); });
    CHECK(get("/late") == "text");
}

TEST_CASE("what broke off on an old connection is asked for once more, unless it changes something") {
    StandIn server;
    SUBCASE("HTTP/1.1") {}
    SUBCASE("HTTP/2") { server.speak_https(); }
    for (const std::string method : {"GET", "POST"}) {
        CAPTURE(method);
        server.forget_requests();
        server.serve_in_turn("/", {{.body = "text"}, {.status = 0}, {.body = "text"}});
        const auto ask = [&] { return http::send({.url = server.url("/"), .method = method}).body; };
        CHECK(ask() == "text");
        if (method == "GET") CHECK(ask() == "text");
        else CHECK_THROWS_AS(ask(), http::Error);
        CHECK(server.requests().size() == (method == "GET" ? 3 : 2));
    }
}

TEST_CASE("a server may be too busy to read what is sent to it") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string bytes(30 << 20, 'x');  // more than the system takes for it
    base::replace_file(folder.path() / "body", bytes);
    const testing::SocketServer server([&](const testing::SocketServer::Client& client) {
        std::this_thread::sleep_for(22s);  // longer than a connection may be without a sign of life
        client.read(bytes.size());
        client.write("HTTP/1.1 204 No Content\r\n\r\n");
        client.wait_for_end();
    });
    const std::string url = "http://127.0.0.1:" + std::to_string(server.port()) + "/";
    CHECK(http::send({.url = url, .method = "POST", .body_file = folder.path() / "body"}).status == 204);
}

TEST_CASE("a stop request ends a transfer that waits for data") {
    StandIn server;
    std::stop_source stop;
    server.answer("/", [&](const testing::Request&) {
        stop.request_stop();
        return Reply{.hang = true};
    });
    CHECK_THROWS_AS(http::send({.url = server.url("/")}, stop.get_token()), base::Cancelled);
    CHECK_THROWS_AS(http::send({.url = server.url("/")}, stop.get_token()), base::Cancelled);
    CHECK(server.requests().size() == 1);
}

TEST_CASE("streams hand over the reply in pieces") {
    StandIn server;
    const std::string large(3'000'000, 'x');
    server.serve("/large", {.body = large});
    server.serve("/start", testing::redirect("/large"));
    std::string body;
    std::vector<std::string> lengths;
    std::latch done(1);
    http::Stream stream;
    stream.head = [&](const http::Response& head) { lengths.push_back(head.header("content-length").value()); };
    stream.bytes = [&](std::string_view bytes) { body += bytes; };
    stream.done = [&](std::exception_ptr failure) {
        CHECK(!failure);
        done.count_down();
    };
    http::start({.url = server.url("/start")}, stream);
    done.wait();
    CHECK(lengths == std::vector{"3000000"s});
    CHECK(body == large);

    std::string received;
    CHECK(http::receive({.url = server.url("/large")}, [&](const http::Response&, std::string_view bytes) {
              received += bytes;
          }).ok());
    CHECK(received == large);

    std::latch failed(1);
    stream.bytes = [](std::string_view) { throw std::runtime_error("disk full"); };
    stream.done = [&](std::exception_ptr failure) {
        CHECK_THROWS_WITH(std::rethrow_exception(failure), "disk full");
        failed.count_down();
    };
    http::start({.url = server.url("/large")}, stream);
    failed.wait();
}

TEST_CASE("many transfers share few connections") {
    StandIn server;
    server.serve("/*", {.body = "small"});
    constexpr int files = 2000, at_once = 8;
    std::atomic<int> begun = 0, good = 0;
    std::latch done(files);
    std::function<void()> next = [&] {
        const int file = begun++;
        if (file >= files) return;
        http::start({.url = server.url("/" + std::to_string(file))}, {.done = [&](std::exception_ptr failure) {
                        good += !failure;
                        next();
                        done.count_down();
                    }});
    };
    for (int i = 0; i < at_once; ++i) next();
    done.wait();
    CHECK(good == files);
    CHECK(server.requests().size() == files);
    CHECK(server.connections() <= at_once);
}

TEST_CASE("what is entrusted to one address may go to the same host only") {
    const struct {
        const char* url;
        bool same;
    } cases[] = {
        {"https://CDN.example:443/other?x", true}, {"http://cdn.example/", false},
        {"https://cdn.example:8443/", false},      {"https://cdn.example.evil.org/", false},
        {"https://cdn.example@evil.org/", false},  {"files/a.jar", false},
    };
    for (const auto& c : cases) {
        CAPTURE(c.url);
        CHECK(http::same_origin("https://cdn.example/files", c.url) == c.same);
    }
    CHECK(!http::same_origin("", ""));
}

TEST_CASE("texts of requests and replies") {
    CHECK(http::form({{"a b", "c&d"}, {"scope", "x+y é"}}) == "a+b=c%26d&scope=x%2By+%C3%A9");
    CHECK(http::percent_encode("1.14 Pre/5~") == "1.14%20Pre%2F5~");
    CHECK(http::reason(404) == "404 Not Found");
    CHECK(http::reason(599) == "599 <unknown status code>");

    const auto retry_after = [](const std::string& text) {
        return http::retry_after({.headers = {{"retry-after", text}}});
    };
    CHECK(retry_after("120") == 120s);
    CHECK(retry_after("Wed, 21 Oct 2015 07:28:00 GMT") == 0s);
    CHECK(retry_after("Fri, 31 Dec 2100 23:59:59 GMT") > 24h);
    CHECK(http::retry_after({.headers = {{"date", "Wed, 21 Oct 2015 07:28:00 GMT"},
                                         {"retry-after", "Wed, 21 Oct 2015 07:28:09 GMT"}}}) == 9s);
    CHECK(!retry_after("soon"));
    CHECK(!http::retry_after({}));
}
