/*
 * Asks a Minecraft server for its status over one connection and turns the JSON it answers into a
 * ServerStatus. ping finds the server, connects and lets ask_for_status send the question and read
 * the reply, which read_status takes apart. When that fails on an open connection, ping asks once
 * more through old_ping. A ConnectionError from any step after the address is found ends as a
 * status with an error.
 */
#include "Vornick-core/servers/ping.h"

#include "Vornick-core/servers/address.h"
#include "Vornick-core/servers/motd.h"
#include "Vornick-core/servers/old_ping.h"
#include "base/cancelled.h"
#include "base/text.h"
#include "base/threads.h"

#include <optional>

namespace Vornick_core::ping {
namespace {

using namespace std::chrono_literals;

// Seven bits a byte, lowest first, with the top bit set while more follow: 300 becomes AC 02. The
// cast drops what lies above the byte.
std::string varint(std::uint32_t number) {
    std::string out;
    for (; number >= 0x80; number >>= 7) out += static_cast<char>(number | 0x80);
    return out + static_cast<char>(number);
}

std::uint32_t read_varint(Connection& connection) {
    std::uint32_t number = 0;
    for (int shift = 0; shift < 35; shift += 7) {
        const auto byte = static_cast<unsigned char>(connection.read(1)[0]);
        number |= static_cast<std::uint32_t>(byte & 0x7F) << shift;
        if (byte < 0x80) return number;
    }
    // Five bytes are enough for 32 bits, so a fifth that announces another is an error.
    throw ConnectionError("varint too long");
}

std::string read_string(Connection& connection) {
    constexpr std::uint32_t longest = 2 << 20;
    const std::uint32_t length = read_varint(connection);
    // Checked before the read, for the server chooses the length: 2,097,152 bytes pass, one more
    // does not.
    if (length > longest) throw ConnectionError("bad string length");
    return connection.read(length);
}

void write_framed(Connection& connection, const std::string& packet) {
    connection.write(varint(static_cast<std::uint32_t>(packet.size())) + packet);
}

// No players object, no such key and a value that from_value refuses all give 0. Negative numbers
// pass through.
std::int64_t count(const json::Value* players, std::string_view key) {
    const json::Value* number = players ? member(*players, key) : nullptr;
    try {
        return number ? json::from_value<std::int64_t>(*number) : 0;
    } catch (const json::Error&) { return 0; }
}

std::optional<std::string> text(const json::Value* value) {
    return value && json::is_text(*value) ? std::optional(json::from_value<std::string>(*value)) : std::nullopt;
}

ServerStatus read_status(const std::string& reply) {
    const json::Document document = json::parse(reply);
    ServerStatus status{.online = true};
    if (const json::Value* description = member(*document, "description")) {
        status.motd = std::string(base::trim(motd_text(*description)));
    }
    const json::Value* version = member(*document, "version");
    if (const auto name = text(version ? member(*version, "name") : nullptr)) status.version = strip_formatting(*name);
    const json::Value* players = member(*document, "players");
    status.players_online = count(players, "online");
    status.players_max = count(players, "max");
    status.favicon = text(member(*document, "favicon"));
    if (status.favicon && !status.favicon->starts_with("data:image/png;base64,")) status.favicon.reset();
    return status;
}

ServerStatus ask_for_status(Connection& connection, const std::string& host, std::uint16_t port) {
    constexpr std::uint32_t any_version = -1;
    constexpr char next_is_status = 1;
    // Kind 0, the version as FF FF FF FF 0F, the host with its length before it, then the port
    // with its high byte first: 25565 goes out as 63 DD.
    std::string handshake = '\0' + varint(any_version) + varint(static_cast<std::uint32_t>(host.size())) + host;
    handshake += static_cast<char>(port >> 8);
    handshake += static_cast<char>(port);
    write_framed(connection, handshake + next_is_status);
    write_framed(connection, std::string(1, '\0'));

    read_varint(connection);  // the packet's length
    read_varint(connection);  // and its kind
    const std::string reply = read_string(connection);
    // Taken before the JSON is parsed, so that ping_ms does not include that work.
    const auto took = connection.age();
    try {
        ServerStatus status = read_status(reply);
        status.ping_ms = static_cast<std::uint64_t>(took.count());
        // As a ConnectionError, a reply that is not proper JSON also leads ping to the old
        // question.
        return status;
    } catch (const json::Error& error) { throw ConnectionError(error.what()); }
}

}  // namespace

json::Fields ServerStatus::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ServerStatus::online>("online"),
        json::required<&ServerStatus::motd>("motd"),
        json::required<&ServerStatus::version>("version"),
        json::required<&ServerStatus::players_online>("players_online"),
        json::required<&ServerStatus::players_max>("players_max"),
        json::required<&ServerStatus::favicon>("favicon"),
        json::required<&ServerStatus::ping_ms>("ping_ms"),
        json::required<&ServerStatus::error>("error"),
    };
    return {"ServerStatus", fields};
}

ServerStatus ping(const std::string& address, std::stop_token stop, const Limits& limits) {
    const ServerAddress server = find_server(address, stop);
    try {
        // A connection that cannot be opened goes straight to the outer handler, without the old
        // question.
        Connection connection(server.host, server.port, limits, stop);
        try {
            return ask_for_status(connection, server.host, server.port);
        } catch (const ConnectionError&) {
            // Servers from before 2013 end the connection at once, refuse in their own protocol, or wait for more.
            // For five seconds they then close whatever else comes from the same address.
            base::sleep(limits.apart - connection.age(), stop);
            // The second attempt gets one silence as its whole time, so a server that keeps still
            // does not use up the full limit twice.
            const Limits rest{.silence = limits.silence, .total = limits.silence};
            if (auto status = old_ping(server.host, server.port, rest, stop)) return *std::move(status);
            // When the old protocol brings nothing either, the first attempt's error is the one
            // reported.
            throw;
        }
    } catch (const ConnectionError& error) { return {.error = error.what()}; }
}

}  // namespace Vornick_core::ping
