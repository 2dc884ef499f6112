#include "Vornick-core/servers/ping.h"

#include "Vornick-core/servers/motd.h"
#include "Vornick-core/servers/old_ping.h"
#include "base/cancelled.h"
#include "base/http.h"
#include "base/number.h"
#include "base/services.h"
#include "base/text.h"
#include "base/threads.h"

#include <optional>
#include <sstream>

#include <arpa/inet.h>

namespace Vornick_core::ping {
namespace {

using namespace std::chrono_literals;

struct Address {
    std::string host;
    std::optional<std::uint16_t> port = {};
};

Address parse_address(std::string_view text) {
    text = base::trim(text);
    const std::size_t bracket = text.find(']'), colon = text.find(':');
    if (text.starts_with('[') && bracket != text.npos) {
        const std::string_view rest = text.substr(bracket + 1);
        return {std::string(text.substr(1, bracket - 1)),
                rest.starts_with(':') ? base::whole_number<std::uint16_t>(rest.substr(1)) : std::nullopt};
    }
    if (colon != text.npos && colon == text.rfind(':'))
        if (const auto port = base::whole_number<std::uint16_t>(text.substr(colon + 1)))
            return {std::string(text.substr(0, colon)), port};
    return {std::string(text)};
}

bool is_ip(const std::string& host) {
    in6_addr unused;
    return inet_pton(AF_INET, host.c_str(), &unused) == 1 || inet_pton(AF_INET6, host.c_str(), &unused) == 1;
}

// "0 5 25570 mc1.example.org."
std::optional<Address> parse_service_record(const std::string& data) {
    std::istringstream words(data);
    std::string priority, weight, port, target, more;
    if (!(words >> priority >> weight >> port >> target) || words >> more) return std::nullopt;
    target.erase(target.find_last_not_of('.') + 1);
    const auto number = base::whole_number<std::uint16_t>(port);
    if (!number || target.empty()) return std::nullopt;
    return Address{target, number};
}

// Where the owner of a name says that its game server is.
std::optional<Address> look_up_service(const std::string& host, const std::stop_token& stop) {
    const std::string name = "_minecraft._tcp." + http::percent_encode(host);
    try {
        const http::Response reply =
            http::send({.url = base::service("dns-over-https") + "/dns-query?name=" + name + "&type=SRV",
                        .headers = {{"accept", "application/dns-json"}},
                        .total_limit = 4s,
                        .max_body = 1 << 20},
                       stop);
        const json::Document document = json::parse(reply.body);
        const json::Value* answers = member(*document, "Answer");
        for (std::size_t i = 0; answers && i < json::list_size(*answers); ++i) {
            const json::Value& answer = json::item(*answers, i);
            const json::Value* type = member(answer, "type");
            constexpr int service_record = 33;
            if (!type || json::read_signed(*type, 0, 65535) != service_record) continue;
            if (const auto found =
                    parse_service_record(json::from_value<std::string>(json::member_named(answer, "data"))))
                return found;
        }
    } catch (const http::Error&) {
    } catch (const json::Error&) {}
    return std::nullopt;
}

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
    throw ConnectionError("varint too long");
}

std::string read_string(Connection& connection) {
    constexpr std::uint32_t longest = 2 << 20;
    const std::uint32_t length = read_varint(connection);
    if (length > longest) throw ConnectionError("bad string length");
    return connection.read(length);
}

void write_framed(Connection& connection, const std::string& packet) {
    connection.write(varint(static_cast<std::uint32_t>(packet.size())) + packet);
}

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
    std::string handshake = '\0' + varint(any_version) + varint(static_cast<std::uint32_t>(host.size())) + host;
    handshake += static_cast<char>(port >> 8);
    handshake += static_cast<char>(port);
    write_framed(connection, handshake + next_is_status);
    write_framed(connection, std::string(1, '\0'));

    read_varint(connection);  // the packet's length
    read_varint(connection);  // and its kind
    const std::string reply = read_string(connection);
    const auto took = connection.age();
    try {
        ServerStatus status = read_status(reply);
        status.ping_ms = static_cast<std::uint64_t>(took.count());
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
    constexpr std::uint16_t usual_port = 25565;
    Address server = parse_address(address);
    try {
        if (!server.port && !server.host.empty() && !is_ip(server.host))
            server = look_up_service(server.host, stop).value_or(server);
        const std::uint16_t port = server.port.value_or(usual_port);
        Connection connection(server.host, port, limits, stop);
        try {
            return ask_for_status(connection, server.host, port);
        } catch (const ConnectionError&) {
            // Servers from before 2013 end the connection at once, refuse in their own protocol, or wait for more.
            // For five seconds they then close whatever else comes from the same address.
            base::sleep(limits.apart - connection.age(), stop);
            const Limits rest{.silence = limits.silence, .total = limits.silence};
            if (auto status = old_ping(server.host, port, rest, stop)) return *std::move(status);
            throw;
        }
    } catch (const ConnectionError& error) { return {.error = error.what()}; }
}

}  // namespace Vornick_core::ping
