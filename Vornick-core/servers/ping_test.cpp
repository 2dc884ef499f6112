/*
 * Runs pings against small servers on this machine and checks the status or error that comes out.
 * read_question and packet play the server's half of the protocol, and ping_port asks without a
 * pause before the old question. Tests that need DNS answers or web replies use a StandIn, and the
 * one that redirects the services puts the former document back at its end. The last cases cover
 * message formatting, player counts and news feeds.
 */
#include "Vornick-core/servers/ping.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/news.h"
#include "Vornick-core/servers/motd.h"
#include "Vornick-core/servers/player_count.h"
#include "base/file.h"
#include "base/services.h"
#include "testing/socket_server.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <atomic>
#include <chrono>
#include <thread>

using namespace Vornick_core;
using namespace std::literals;
using testing::SocketServer;
using Client = SocketServer::Client;
using Clock = std::chrono::steady_clock;

namespace {

// The same encoding as in ping.cpp, whose function is local to that file. Sizes from 128 up take a
// second byte: 200 becomes C8 01.
std::string varint(std::size_t number) {
    std::string out;
    for (; number >= 0x80; number >>= 7) out += static_cast<char>(number | 0x80);
    return out + static_cast<char>(number);
}

// Kind 0, the text's length and the text, with the length of all that in front: "{}" becomes 04 00
// 02 7B 7D. The s suffix keeps the zero byte, at which a plain literal would end.
std::string packet(const std::string& status) {
    const std::string payload = "\0"s + varint(status.size()) + status;
    return varint(payload.size()) + payload;
}

// Reads the question; answers what the handshake says of the server's name and port.
std::string read_question(const Client& client) {
    const std::string first = client.read(1);
    if (first == "\xFE") return "";  // the old protocol
    const std::string handshake = client.read(static_cast<unsigned char>(first[0]));
    // The status request: its length, 1, and its kind, 0.
    client.read(2);
    // One byte of kind and five of version come first, so the host's length is at 6 and its text
    // starts at 7.
    const std::size_t length = static_cast<unsigned char>(handshake[6]);
    const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(handshake[7 + length + at]); };
    return handshake.substr(7, length) + ":" + std::to_string(byte(0) << 8 | byte(1));
}

// The version name has spaces and a colour code to lose, and the second part of the description
// turns off the bold it would inherit.
const std::string status =
    R"({"version":{"name":" §aBeta 7 "},"players":{"online":3,"max":100},"favicon":"data:image/png;base64,AA",
    "description":{"text":"Hi","color":"gold","bold":true,"extra":[{"text":"!","bold":false}]}})";

ping::ServerStatus ping_port(const SocketServer& server) {
    return ping::ping("127.0.0.1:" + std::to_string(server.port()), {}, {.apart = 0ms});
}

std::string motd(const std::string& json) { return ping::motd_text(*json::parse(json)); }

}  // namespace

// Each byte goes out in a write of its own, so code that took one read for a whole packet would
// fail. In the message "!" keeps the gold but not the bold: §r clears both and §6 brings the
// colour back.
TEST_CASE("a server's status arrives, however it is cut up") {
    const SocketServer server([](const Client& client) {
        read_question(client);
        for (const char byte : packet(status)) {
            client.write({&byte, 1});
            std::this_thread::sleep_for(100us);
        }
        // Keeps the connection open, so the reply must be complete by its lengths and not by the
        // end of the stream.
        client.wait_for_end();
    });
    const auto got = ping_port(server);
    CHECK(got.error == std::nullopt);
    CHECK(got.online);
    CHECK(got.motd == "§r§6§lHi§r§6!");
    CHECK(got.version == "Beta 7");
    CHECK(got.players_online == 3);
    CHECK(got.players_max == 100);
    CHECK(got.favicon == "data:image/png;base64,AA");
}

// An SVG lacks the PNG prefix, so only the icon is lost and the server stays online.
TEST_CASE("a server's icon is a PNG or nothing") {
    const SocketServer server([](const Client& client) {
        read_question(client);
        client.write(packet(R"({"favicon":"data:image/svg+xml;base64,AA"})"));
    });
    const auto got = ping_port(server);
    CHECK(got.online);
    CHECK(!got.favicon);
}

// The old question gets the same reply, and no status comes of it, so the error checked is that of
// the first question.
TEST_CASE("servers that answer wrongly are offline, with the reason") {
    // In the 2 GB case the bytes after length and kind spell 2,147,483,647. In the nested case 15
    // characters stand before the brackets, so column 143 is the 128th bracket, which is the 129th
    // level with the object around it. Its 200,015 bytes stay within the string limit, so it does
    // reach the parser.
    const struct {
        const char* what;
        std::string reply, error;
    } cases[] = {
        {"ends at once", "", "failed to fill whole buffer"},
        {"ends within the text", packet(status).substr(0, 50), "failed to fill whole buffer"},
        {"a length without an end", "\xFF\xFF\xFF\xFF\xFF", "varint too long"},
        {"2 GB announced", "\1\0\xFF\xFF\xFF\xFF\7"s, "bad string length"},
        {"no JSON", packet("hello"), "expected value at line 1 column 1"},
        {"nested without end", packet(R"({"description":)" + std::string(200'000, '[')),
         "recursion limit exceeded at line 1 column 143"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.what);
        const SocketServer server([&](const Client& client) {
            read_question(client);
            client.write(c.reply);
        });
        const auto got = ping_port(server);
        CHECK(got.error.value_or("") == c.error);
        CHECK_FALSE(got.online);
    }
}

// Each server trips another limit. The silent one sends nothing for 300 ms; the dripping one sends
// a byte about every 50 ms, so only the total of 1 s can stop it.
TEST_CASE("servers that keep one waiting are given up") {
    const auto error_of = [](const SocketServer& server) {
        return ping::ping("127.0.0.1:" + std::to_string(server.port()), {},
                          {.silence = 300ms, .total = 1s, .apart = 0ms})
            .error;
    };
    const SocketServer silent([](const Client& client) { client.wait_for_end(); });
    const SocketServer dripping([](const Client& client) {
        // A packet length, the kind 0 and a text length of 2,097,151, one below the longest
        // allowed, so read_string accepts it and waits for the text.
        client.write("\xFF\xFF\x7F\0\xFF\xFF\x7F"s);
        while (client.write("x")) std::this_thread::sleep_for(50ms);
    });
    CHECK(error_of(silent) == "Connection timed out");
    CHECK(error_of(dripping) == "Connection timed out");
}

// What the server saw in the handshake is kept in asked, which shows the host and port after
// resolving, not as typed.
TEST_CASE("addresses lead to the right server") {
    std::string asked;
    const auto answer = [&](const Client& client) {
        asked = read_question(client);
        client.write(packet("{}"));
    };
    const SocketServer server(answer), server6(answer, true);
    testing::StandIn web;
    const std::string port = std::to_string(server.port()), port6 = std::to_string(server6.port());
    const std::string before = base::services_document();
    base::use_services(web.services());
    const auto record = [&](const std::string& answers) {
        web.serve("/dns-over-https/dns-query*", {.body = R"({"Answer":[)" + answers + "]}"});
    };

    // Spaces around the address are dropped, and an address with a port causes no DNS query, as
    // the empty request list shows.
    CHECK(ping::ping(" localhost:" + port + " ").online);
    CHECK(asked == "localhost:" + port);
    CHECK(ping::ping("[::1]:" + port6).online);
    CHECK(asked == "::1:" + port6);
    CHECK(web.requests().empty());

    // The first record is of another type and the second has no port and target after its three
    // numbers, so the third counts. It gives the port, and its host loses the final dot.
    record(R"({"type":5},{"type":33,"data":"0 5 1"},{"type":33,"data":"0 5 )" + port + R"( localhost."})");
    CHECK(ping::ping("mc.example").online);
    CHECK(asked == "localhost:" + port);
    CHECK(web.requests().back().target == "/dns-over-https/dns-query?name=_minecraft._tcp.mc.example&type=SRV");
    CHECK(web.requests().back().header("accept") == "application/dns-json");

    // With no record in the answer the name has to resolve by itself, which .invalid names do not.
    // The space and the ampersand must be escaped, or they would break the query.
    record("");
    CHECK(ping::ping("a b&c.invalid").error == "could not resolve host");
    CHECK(web.requests().back().target == "/dns-over-https/dns-query?name=_minecraft._tcp.a%20b%26c.invalid&type=SRV");
    CHECK(ping::ping("  ").error == "could not resolve host");
    base::use_services(before);
}

TEST_CASE("servers from before 2013 are asked in their own way") {
    // FF, a length of two bytes with the high one 0, then each character as two bytes, high one
    // first. This holds for texts below 256 characters.
    const auto utf16 = [](std::string_view ascii) {
        std::string out{'\xFF', '\0', static_cast<char>(ascii.size())};
        for (const char c : ascii) out += {'\0', c};
        return out;
    };
    // The first reply divides its fields by zero bytes and names a version; the second divides
    // them by section signs and has only the message and the two counts. The sv suffix keeps the
    // zeros.
    const struct {
        std::string reply, version;
    } cases[] = {
        {utf16("\xA7"
               "1\0"
               "127\0"
               "1.4.7\0"
               "An old server\0"
               "2\0"
               "20"sv),
         "1.4.7"},
        {utf16("An old server\xA7"
               "2\xA7"
               "20"sv),
         ""},
    };
    // What they do with a question that they do not know.
    const std::function<void(const Client&)> refusals[] = {
        [](const Client&) {},
        [](const Client& client) { client.wait_for_end(); },
        [&](const Client& client) { client.write(utf16("Protocol error")); },
    };
    // Both replies are tried after a plain hang-up, and the first one also after the two other
    // refusals.
    for (const auto& [c, refuse] : {std::pair(cases[0], refusals[0]), std::pair(cases[1], refusals[0]),
                                    std::pair(cases[0], refusals[1]), std::pair(cases[0], refusals[2])}) {
        std::atomic<Clock::time_point> last = Clock::time_point();
        const SocketServer server([&, &c = c, &refuse = refuse](const Client& client) {
            // A question within 100 ms of the one before gets nothing and restarts the time. The
            // pause of 500 ms set below is what lets the old question through.
            if (Clock::now() - last.exchange(Clock::now()) < 100ms) return;  // they answer one address that seldom
            // The newer handshake starts with its length, 19, and so takes the other branch.
            if (client.read(2) == "\xFE\x01") client.write(c.reply);
            else refuse(client);
        });
        const auto got = ping::ping("127.0.0.1:" + std::to_string(server.port()), {}, {.silence = 2s, .apart = 500ms});
        CHECK(got.motd == "An old server");
        CHECK(got.version.value_or("") == c.version);
        CHECK(got.players_online == 2);
        CHECK(got.players_max == 20);
    }
}

TEST_CASE("messages of the day become text with codes") {
    // After the red part, going back to gold takes §r§6, since codes do not nest. A colour of
    // "reset" keeps the parent's colour. In an array the first part passes nothing on; a number,
    // null and an italic that is not a boolean are ignored.
    const struct {
        const char *json, *text;
    } cases[] = {
        {R"("§cplain")", "§cplain"},
        {R"({"text":"a","color":"#FF00AA","extra":["b",{"text":"c","color":"reset"}]})", "§r§#ff00aaab§r§#ff00aac"},
        {R"({"text":"","color":"gold","extra":["a",{"text":"b","color":"red"},"c"]})", "§r§6a§r§cb§r§6c"},
        {R"({"text":"","extra":["§ca","b"]})", "§ca§rb"},
        {R"([{"text":"","color":"red"},{"text":"x","italic":1},5,null])", "§rx"},
    };
    for (const auto& c : cases) CHECK(motd(c.json) == c.text);
    // The sign goes together with the character after it, be it another sign or the two-byte é;
    // one at the very end goes alone.
    CHECK(ping::strip_formatting(" §aBeta §§7 §é§") == "Beta 7");
}

TEST_CASE("player counts come from a pack's service or from its server") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    InstanceManager instances{Paths(folder.path())};
    // Sets the source, asks for the count and returns either the JSON or the error's text, so that
    // each check compares one string.
    const auto count = [&](const std::string& source) -> std::string {
        try {
            instances.change("i", [&](Instance& instance) { instance.playercount_url = source; });
            return json::to_text(remote::get_playercount(instances, "i"));
        } catch (const CoreError& error) { return error.what(); }
    };
    instances.create({.id = "i"});
    testing::StandIn web;
    // This reply lacks players_max, queue and timestamp, which come back as 0, an empty group and
    // null, and its unknown "more" is ignored. The -1 in the next one does not fit an unsigned
    // field, so that whole reply fails.
    web.serve("/count", {.body = R"({"main":{"online":true,"players_online":7},"more":1})"});
    web.serve("/wrong", {.body = R"({"main":{"players_online":-1}})"});
    CHECK(count("  ") == "This instance has no player count");
    // A scheme in capitals still makes a web address.
    CHECK(count("HTTP" + web.url("/count").substr(4)) ==
          R"({"main":{"online":true,"players_online":7,"players_max":0},)"
          R"("queue":{"online":false,"players_online":0,"players_max":0},"timestamp":null})");
    CHECK(count(web.url("/none")) == "remote request failed: " + web.url("/none") + " -> 404 Not Found");
    CHECK(count(web.url("/wrong")).starts_with("remote request failed: decode " + web.url("/wrong") + ": "));

    // A negative count is an error in a web reply but becomes 0 when a ping brings it.
    const SocketServer server([](const Client& client) {
        read_question(client);
        client.write(packet(R"({"players":{"online":-3,"max":100}})"));
    });
    CHECK(count("127.0.0.1:" + std::to_string(server.port()))
              .starts_with(R"({"main":{"online":true,"players_online":0,"players_max":100})"));
}

// No address, a list in place of one record and a file address each throw. A missing body becomes
// empty text, and an unknown date is ignored.
TEST_CASE("news come from where the pack says") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    InstanceManager instances{Paths(folder.path())};
    instances.create({.id = "i"});
    CHECK_THROWS_WITH(remote::fetch_news(instances, "i"), "This instance has no news feed");
    testing::StandIn web;
    web.serve("/news", {.body = R"({"title":"Season 2","date":1})"});
    web.serve("/list", {.body = R"([{"title":"Season 2"},{}])"});
    const auto news = [&](const std::string& url) {
        instances.change("i", [&](Instance& instance) { instance.news_url = url; });
        return json::to_text(remote::fetch_news(instances, "i"));
    };
    CHECK(news(web.url("/news")) == R"({"title":"Season 2","body":""})");
    CHECK_THROWS_AS(news(web.url("/list")), RemoteError);
    CHECK_THROWS_AS(news("file:///etc/hostname"), RemoteError);
}
