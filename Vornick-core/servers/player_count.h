#pragma once

#include "Vornick-core/instance_manager.h"
#include "base/json.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core::remote {

struct PlayerGroup {
    bool online = false;
    std::uint32_t players_online = 0, players_max = 0;

    static json::Fields json_fields();
};

// What a pack's own service says, or the ping of its server.
struct PlayerCount {
    PlayerGroup main, queue;
    std::optional<std::string> timestamp;

    static json::Fields json_fields();
};

// From the instance's `playercount_url`. Throws CoreError when it has none or it cannot be had.
PlayerCount get_playercount(const InstanceManager&, const std::string& instance_id, std::stop_token = {});

}  // namespace Vornick_core::remote
