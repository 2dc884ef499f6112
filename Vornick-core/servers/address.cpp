/*
 * Turns what a user typed into a host and a port. parse splits the text; a name without a port is
 * then looked up as a Minecraft service record through DNS over HTTPS. When that yields nothing,
 * for whatever reason of network or format, find_server falls back to the typed host and the usual
 * port.
 */
#include "Vornick-core/servers/address.h"

#include "Vornick-core/servers/motd.h"
#include "base/http.h"
#include "base/number.h"
#include "base/services.h"
#include "base/text.h"

#include <optional>
#include <sstream>

#include <arpa/inet.h>

namespace Vornick_core {
namespace {

struct Typed {
    std::string host;
    std::optional<std::uint16_t> port = {};
};

// "[::1]:25570" gives the host "::1" and port 25570. A bare "::1" has more than one colon and
// stays whole, and so does "host:abc", whose end is no number.
Typed parse(std::string_view text) {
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
    // The IPv6 structure is the larger one, so either kind of address fits.
    in6_addr unused;
    return inet_pton(AF_INET, host.c_str(), &unused) == 1 || inet_pton(AF_INET6, host.c_str(), &unused) == 1;
}

// "0 5 25570 mc1.example.org."
std::optional<ServerAddress> parse_service_record(const std::string& data) {
    std::istringstream words(data);
    std::string priority, weight, port, target, more;
    // Exactly four words: a fifth makes the record invalid.
    if (!(words >> priority >> weight >> port >> target) || words >> more) return std::nullopt;
    // Names in DNS end with a dot. A target of "." alone, which means that there is no such
    // service, becomes empty and is refused below.
    target.erase(target.find_last_not_of('.') + 1);
    const auto number = base::whole_number<std::uint16_t>(port);
    if (!number || target.empty()) return std::nullopt;
    return ServerAddress{target, *number};
}

std::optional<ServerAddress> look_up_service(const std::string& host, const std::stop_token& stop) {
    const std::string name = "_minecraft._tcp." + http::percent_encode(host);
    try {
        const http::Response reply =
            http::send({.url = base::service("dns-over-https") + "/dns-query?name=" + name + "&type=SRV",
                        .headers = {{"accept", "application/dns-json"}},
                        .total_limit = std::chrono::seconds(4),
                        .max_body = 1 << 20},
                       stop);
        const json::Document document = json::parse(reply.body);
        const json::Value* answers = ping::member(*document, "Answer");
        for (std::size_t i = 0; answers && i < json::list_size(*answers); ++i) {
            const json::Value& answer = json::item(*answers, i);
            const json::Value* type = ping::member(answer, "type");
            constexpr int service_record = 33;
            // An answer can also hold other records, such as the aliases on the way to this one.
            if (!type || json::read_signed(*type, 0, 65535) != service_record) continue;
            if (const auto found =
                    parse_service_record(json::from_value<std::string>(json::member_named(answer, "data"))))
                return found;
        }
    } catch (const http::Error&) {
    } catch (const json::Error&) {}
    return std::nullopt;
}

}  // namespace

ServerAddress find_server(std::string_view address, const std::stop_token& stop) {
    constexpr std::uint16_t usual_port = 25565;
    const Typed typed = parse(address);
    // A typed port is final, and an IP address has no name to look up.
    if (!typed.port && !typed.host.empty() && !is_ip(typed.host))
        if (auto named = look_up_service(typed.host, stop)) return *std::move(named);
    return {typed.host, typed.port.value_or(usual_port)};
}

}  // namespace Vornick_core
