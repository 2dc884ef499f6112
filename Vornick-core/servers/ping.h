// Asking a game server for its status, as the game's own server list does.
#pragma once

#include "Vornick-core/servers/connection.h"
#include "base/json.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core::ping {

struct ServerStatus {
    bool online = false;
    std::string motd;  // with the game's codes for colours
    std::optional<std::string> version;
    std::int64_t players_online = 0, players_max = 0;
    std::optional<std::string> favicon;  // an address with the image in it
    std::uint64_t ping_ms = 0;
    std::optional<std::string> error;

    static json::Fields json_fields();
};

// `address` is a host, "host:port" or "[IPv6]:port", as the user typed it. A server that cannot be asked is a status
// with an error. Throws only base::Cancelled. Takes 25 seconds at most.
ServerStatus ping(const std::string& address, std::stop_token = {}, const Limits& = {});

}  // namespace Vornick_core::ping
