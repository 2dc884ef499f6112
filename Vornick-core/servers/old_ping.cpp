/*
 * Asks a server for its status in the old way: two bytes go out, and one refusal packet comes back
 * with all the values in a single text. read_text decodes it, split cuts it into parts, and
 * old_ping picks them by position. Any connection error, a time-out included, gives no status.
 */
#include "Vornick-core/servers/old_ping.h"

#include "Vornick-core/servers/motd.h"

#include <charconv>
#include <vector>

#include <unicode/unistr.h>

namespace Vornick_core::ping {
namespace {

constexpr char ask[] = "\xFE\x01", refusal = '\xFF';

// Two bytes, high one first, give the number of UTF-16 units that follow: 00 03 means six more
// bytes.
std::string read_text(Connection& connection) {
    const auto number = [&] {
        const std::string bytes = connection.read(2);
        return static_cast<char16_t>(static_cast<unsigned char>(bytes[0]) << 8 | static_cast<unsigned char>(bytes[1]));
    };
    icu::UnicodeString text;
    for (int left = number(); left > 0; --left) text.append(number());
    std::string out;
    // Converted only as a whole, since a character can take two units.
    return text.toUTF8String(out);
}

std::vector<std::string> split(const std::string& text, std::string_view separator) {
    std::vector<std::string> parts;
    std::size_t begin = 0;
    // Keeps empty parts, so an empty message does not shift the numbers behind it.
    for (std::size_t end; (end = text.find(separator, begin)) != text.npos; begin = end + separator.size())
        parts.push_back(text.substr(begin, end - begin));
    parts.push_back(text.substr(begin));
    return parts;
}

// Text that does not begin with a number counts as 0.
std::int64_t number(const std::string& text) {
    std::int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

}  // namespace

std::optional<ServerStatus> old_ping(const std::string& host, std::uint16_t port, const Limits& limits,
                                     std::stop_token stop) {
    try {
        Connection connection(host, port, limits, stop);
        // The length leaves out the zero that ends the literal.
        connection.write({ask, 2});
        if (connection.read(1)[0] != refusal) return std::nullopt;
        const std::string text = read_text(connection);
        ServerStatus status{.online = true, .ping_ms = static_cast<std::uint64_t>(connection.age().count())};
        // "§1", protocol, version, message, players, limit. Servers before 1.4 send the last three alone.
        const bool has_version = text.starts_with("§1");
        // The zero byte needs its length given, or the separator would be empty.
        const std::vector<std::string> parts = split(text, has_version ? std::string_view("\0", 1) : "§");
        const std::size_t message = has_version ? 3 : 0;
        // The newer form needs six parts, the older one three: "Hello§3§20" is the message, 3
        // players and a limit of 20.
        if (parts.size() < message + 3) return std::nullopt;
        if (has_version) status.version = strip_formatting(parts[2]);
        status.motd = parts[message];
        status.players_online = number(parts[message + 1]);
        status.players_max = number(parts[message + 2]);
        return status;
    } catch (const ConnectionError&) { return std::nullopt; }
}

}  // namespace Vornick_core::ping
