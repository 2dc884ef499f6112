/*
 * Talks to the Discord on this machine through its Unix socket. The constructor finds the socket
 * and shakes hands; after that, each activity is sent as one message and its reply awaited before
 * the call returns. A message is a head with kind and size, followed by JSON. Any failure throws
 * std::runtime_error, possibly in the middle of a message, so the connection should then be
 * dropped, as Discord::show does.
 */
#include "desktop/discord_connection.h"

#include "base/uuid.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

namespace desktop::discord {

namespace {

// The order is part of the protocol, as the values go out as numbers: handshake is 0, frame 1,
// close 2, ping 3 and pong 4.
enum Kind : std::uint32_t { handshake, frame, close, ping, pong };

// What stands before each message, in this machine's byte order (Discord runs on no other).
struct Head {
    // Two 32-bit numbers without padding, so the 8 bytes can be copied to and from the socket as
    // they are.
    std::uint32_t kind, size;
};

constexpr std::size_t longest_message = 64 << 10;
// Holds for each single wait on the socket, not for a whole conversation.
constexpr timeval patience{.tv_sec = 2};

struct Hello {
    int v = 1;
    std::string client_id;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Hello::v>("v"),
            json::required<&Hello::client_id>("client_id"),
        };
        return {"Hello", fields};
    }
};

struct Arguments {
    int pid = ::getpid();
    std::optional<Activity> activity;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Arguments::pid>("pid"),
            json::required<&Arguments::activity>("activity"),
        };
        return {"Arguments", fields};
    }
};

struct SetActivity {
    std::string cmd = "SET_ACTIVITY";
    Arguments args;
    std::string nonce = base::random_uuid();
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&SetActivity::cmd>("cmd"),
            json::required<&SetActivity::args>("args"),
            json::required<&SetActivity::nonce>("nonce"),
        };
        return {"SetActivity", fields};
    }
};

// Installed as a package, by Flatpak or by Snap, Discord listens in another folder.
std::vector<std::filesystem::path> folders() {
    // Each folder is put in front, so the search runs in reverse: the runtime folder itself,
    // Flatpak's, Snap's and at last /tmp.
    std::vector<std::filesystem::path> all = {"/tmp"};
    if (const char* runtime = std::getenv("XDG_RUNTIME_DIR"))
        for (const char* below : {"snap.discord", "app/com.discordapp.Discord", ""})
            all.insert(all.begin(), std::filesystem::path(runtime) / below);
    return all;
}

int connect_to(const std::filesystem::path& path) {
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    // The path needs room for its closing zero as well, which keeps the strcpy below within
    // bounds.
    if (path.native().size() >= sizeof address.sun_path) return -1;
    std::strcpy(address.sun_path, path.c_str());
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // Set before connecting, because the limit for sending also bounds the wait in connect.
    for (const int limit : {SO_RCVTIMEO, SO_SNDTIMEO})
        ::setsockopt(socket, SOL_SOCKET, limit, &patience, sizeof patience);
    if (::connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return socket;
    ::close(socket);
    return -1;
}

int connect_to_discord() {
    // Discord may listen under any number from 0 to 9; the first socket that accepts is taken.
    for (const auto& folder : folders())
        for (char number = '0'; number <= '9'; ++number)
            if (const int socket = connect_to(folder / (std::string("discord-ipc-") + number)); socket >= 0)
                return socket;
    throw std::runtime_error("Discord does not run");
}

}  // namespace

Connection::Connection(const std::string& application_id) : socket_(connect_to_discord()) {
    send(handshake, json::to_text(Hello{.client_id = application_id}));
    await_reply();
}

void Connection::set_activity(const std::optional<Activity>& activity) {
    send(frame, json::to_text(SetActivity{.args = {.activity = activity}}));
    await_reply();
}

void Connection::send(std::uint32_t kind, std::string_view content) {
    const Head head{kind, static_cast<std::uint32_t>(content.size())};
    // Head and content leave in a single send, and a partial one counts as failure. MSG_NOSIGNAL
    // turns a closed socket into an error; otherwise SIGPIPE could end the whole launcher.
    std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
    bytes += content;
    if (::send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) != static_cast<ssize_t>(bytes.size()))
        throw std::runtime_error("Discord takes no message");
}

void Connection::await_reply() {
    // Only a frame ends the wait, whatever it says. A ping is answered with its own content, and
    // other kinds are skipped.
    for (;;) {
        Head head;
        std::memcpy(&head, receive(sizeof head).data(), sizeof head);
        // The size comes from the other end and must be checked before receive allocates that
        // much.
        if (head.size > longest_message) throw std::runtime_error("Discord sends too much");
        const std::string content = receive(head.size);
        if (head.kind == frame) return;
        if (head.kind == close) throw std::runtime_error("Discord hangs up");
        if (head.kind == ping) send(pong, content);
    }
}

std::string Connection::receive(std::size_t size) {
    std::string bytes(size, '\0');
    // MSG_WAITALL gathers content that arrives in pieces. A shorter count means that the time ran
    // out or the conversation ended.
    if (size && ::recv(socket_.get(), bytes.data(), size, MSG_WAITALL) != static_cast<ssize_t>(size))
        throw std::runtime_error("Discord does not answer");
    return bytes;
}

}  // namespace desktop::discord
