/*
 * Plays Discord's side of the socket and checks what the launcher sends. FakeDiscord listens in a
 * folder of its own; the test accepts, reads and answers by hand, in the order in which the
 * launcher's worker waits. Every activity must be answered, or the worker stays in await_reply and
 * gives up after its time limit. Services puts fixed addresses and an application id in place for
 * the length of a test.
 */
#include "desktop/discord.h"

#include "base/file.h"
#include "base/services.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <cstring>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace desktop;
using namespace Vornick_core;

namespace {

// Discord's end of the conversation, which the test holds step by step.
class FakeDiscord {
public:
    // The launcher looks in this folder before /tmp. Number 3 makes it pass over three names
    // without a socket first.
    FakeDiscord() {
        ::setenv("XDG_RUNTIME_DIR", folder_.path().c_str(), 1);
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        std::strcpy(address.sun_path, (folder_.path() / "discord-ipc-3").c_str());
        REQUIRE(::bind(listener_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0);
        // The launcher can connect and send its handshake before the test accepts; it then waits
        // for the reply.
        REQUIRE(::listen(listener_, 1) == 0);
    }
    ~FakeDiscord() {
        hang_up();
        ::close(listener_);
        ::unsetenv("XDG_RUNTIME_DIR");
    }

    void answer_call() {
        client_ = ::accept(listener_, nullptr, nullptr);
        CHECK(receive() == R"(0 {"v":1,"client_id":"123"})");
        send(1, R"({"cmd":"DISPATCH","evt":"READY"})");
    }
    // Leaves -1 behind, so that the destructor does not close a descriptor number that may be in
    // use again.
    void hang_up() { ::close(std::exchange(client_, -1)); }

    // The next message, as its kind and content; "" at the end of the conversation.
    std::string receive() {
        // The first number is the kind, the second the size of the content.
        std::uint32_t head[2];
        if (::recv(client_, head, sizeof head, MSG_WAITALL) != sizeof head) return "";
        std::string content(head[1], '\0');
        REQUIRE(::recv(client_, content.data(), content.size(), MSG_WAITALL) == head[1]);
        return std::to_string(head[0]) + ' ' + content;
    }
    // The activity of the next message, which is answered.
    std::string activity() {
        const std::string message = receive();
        // Answered before the checks, so the worker can go on to its next task.
        send(1, "{}");
        const std::string before =
            R"(1 {"cmd":"SET_ACTIVITY","args":{"pid":)" + std::to_string(::getpid()) + R"(,"activity":)";
        REQUIRE(message.starts_with(before));
        const std::size_t end = message.find(R"(},"nonce":")");
        // The nonce is random, so only its length is compared, by means of a sample.
        CHECK(message.size() == end + std::strlen(R"(},"nonce":"01234567-89ab-4def-8123-456789abcdef"})"));
        return message.substr(before.size(), end - before.size());
    }
    void send(std::uint32_t kind, const std::string& content) {
        const std::uint32_t head[] = {kind, static_cast<std::uint32_t>(content.size())};
        REQUIRE(::send(client_, head, sizeof head, 0) == sizeof head);
        // Byte by byte, so the launcher has to put the content together from pieces.
        for (const char& byte : content) REQUIRE(::send(client_, &byte, 1, 0) == 1);
    }

private:
    base::PrivateFolder folder_{base::fs::temp_directory_path()};
    int listener_ = ::socket(AF_UNIX, SOCK_STREAM, 0), client_ = -1;
};

struct Services {
    // Initialized before the constructor's body runs, so it holds the document from before the
    // replacement.
    const std::string before = base::services_document();

    Services() {
        base::use_services(
            R"({"discord-application-id":"123","website":"https://site","modrinth-web":"https://modrinth"})");
    }
    ~Services() { base::use_services(before); }
};

const std::string logo = R"("large_image":"vornick-logo","large_text":"Vornick Launcher")";
const std::string idle = R"({"state":"Idle","details":"In the launcher","assets":{)" + logo +
                         R"(},"buttons":[{"label":"Website","url":"https://site"}]})";

}  // namespace

TEST_CASE("Discord shows the game that runs, else the launcher, and nothing when the user does not want it") {
    const Services services;
    Instance pack;
    pack.id = "a";
    // 121 bytes: too long behind "Playing " by one byte, but whole as the text of the small image.
    pack.name = std::string(118, 'x') + "ü!";
    pack.icon = "https://icons/a.png";
    pack.pack = ModrinthPack{"AABB", "v1"};
    Instance plain;
    plain.id = "b";
    plain.name = "Plain";
    plain.icon = "builtin:cube";

    Discord discord;
    discord.game_started(plain);  // not shown: the user has not allowed it yet
    discord.game_ended("b");
    {
        FakeDiscord other;
        // The worker connects and then waits for answer_call. Both games are gone or not yet
        // started, so the launcher is shown as idle.
        discord.allow(true);
        other.answer_call();
        CHECK(other.activity() == idle);

        discord.game_started(pack);
        const std::string game = other.activity();
        CHECK(game.starts_with(R"({"state":"In game","details":"Playing )" + std::string(118, 'x') + "ü\"," +
                               R"("timestamps":{"start":)"));
        CHECK(game.ends_with(R"(},"assets":{)" + logo + R"(,"small_image":"https://icons/a.png","small_text":")" +
                             pack.name +
                             R"("},"buttons":[{"label":"View modpack","url":"https://modrinth/modpack/AABB"}]})"));

        discord.game_started(plain);
        const std::string second = other.activity();
        CHECK(second.find(R"("details":"Playing Plain")") != std::string::npos);
        CHECK(second.ends_with(R"("assets":{)" + logo + R"(},"buttons":[{"label":"Website","url":"https://site"}]})"));

        Instance letter = pack;
        letter.id = "c";
        letter.name = "Ж";  // Discord takes no text of a single letter
        discord.game_started(letter);
        // The brace right after the image shows that no small_text follows.
        CHECK(other.activity().find(R"("small_image":"https://icons/a.png"},)") != std::string::npos);
        discord.game_ended("c");
        // Equal to the last byte, so the start time is still that of the game's own start.
        CHECK(other.activity() == second);

        discord.game_ended("b");  // the other still runs
        CHECK(other.activity() == game);

        other.hang_up();  // Discord is started anew
        // The worker's first attempt fails on the closed socket, and the second connects anew,
        // which is why a handshake comes again.
        discord.game_ended("a");
        other.answer_call();
        CHECK(other.activity() == idle);

        discord.allow(false);
        // The activity is cleared first; the empty message after it is the end of the
        // conversation.
        CHECK(other.activity() == "null");
        CHECK(other.receive() == "");
    }
    // The fake and its socket are gone, so connecting throws, and show swallows it.
    discord.allow(true);  // no Discord runs: nothing happens
}

TEST_CASE("Discord may ask whether the launcher is still there") {
    const Services services;
    FakeDiscord other;
    Discord discord;
    discord.allow(true);
    other.answer_call();
    // Takes the idle activity without answering, so the worker is still waiting when the ping
    // arrives instead of the reply.
    other.receive();
    other.send(3, "ping");
    CHECK(other.receive() == "4 ping");
    // The pong did not end that wait; this frame does.
    other.send(1, "{}");
}
