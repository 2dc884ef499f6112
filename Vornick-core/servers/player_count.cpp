/*
 * Gets the number of players for an instance from the one address it stores. get_playercount hands
 * a web address to fetch_record, which reads a PlayerCount from there, and any other text to
 * ask_server, which pings it as a game server. A ping fills only the main group.
 */
#include "Vornick-core/servers/player_count.h"

#include "Vornick-core/error.h"
#include "Vornick-core/remote.h"
#include "Vornick-core/servers/ping.h"
#include "base/json_rows.h"
#include "base/text.h"

#include <algorithm>
#include <limits>

namespace Vornick_core::remote {
namespace {

PlayerCount ask_server(const std::string& address, const std::stop_token& stop) {
    const ping::ServerStatus status = ping::ping(address, stop);
    // ping puts a failure into the status, so it has to become an exception here, as it is for a
    // web address.
    if (!status.online) throw RemoteError(status.error.value_or("could not reach " + address));
    // The status has signed 64-bit numbers: -3 becomes 0 and 5,000,000,000 becomes 4,294,967,295,
    // where a bare cast would wrap around.
    const auto count = [](std::int64_t players) {
        return static_cast<std::uint32_t>(
            std::clamp<std::int64_t>(players, 0, std::numeric_limits<std::uint32_t>::max()));
    };
    return {.main = {true, count(status.players_online), count(status.players_max)}};
}

}  // namespace

json::Fields PlayerGroup::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&PlayerGroup::online>("online"),
        json::optional<&PlayerGroup::players_online>("players_online"),
        json::optional<&PlayerGroup::players_max>("players_max"),
    };
    return {"PlayerGroup", fields};
}

json::Fields PlayerCount::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&PlayerCount::main>("main"),
        json::if_readable<&PlayerCount::queue>("queue"),
        json::if_readable<&PlayerCount::timestamp>("timestamp"),
    };
    return {"PlayerCount", fields};
}

PlayerCount get_playercount(const InstanceManager& instances, const std::string& instance_id, std::stop_token stop) {
    // An unset address and one of spaces alone both come out empty and count as none.
    const std::string source(base::trim(instances.get(instance_id).playercount_url.value_or("")));
    if (source.empty()) throw CoreError("This instance has no player count");
    return http::is_web_address(source) ? fetch_record<PlayerCount>(source, stop) : ask_server(source, stop);
}

}  // namespace Vornick_core::remote
