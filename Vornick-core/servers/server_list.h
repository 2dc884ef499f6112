// The multiplayer servers of an instance, in the game's own "servers.dat".
#pragma once

#include "Vornick-core/launcher.h"
#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

namespace saves {

struct ServerEntry {
    std::string name, ip;
    std::optional<std::string> icon;  // a PNG in Base64
    std::optional<std::int8_t> accept_textures;
    bool featured = false;  // the instance's own server, which is in no file
    bool starred = false;

    static json::Fields json_fields();
};

// The featured server first. What cannot be read leaves its part out.
std::vector<ServerEntry> list_servers(const Launcher&, const std::string& instance_id);

// Turns the servers that were `known`, from list_servers(), into `wanted`. What the game added to the file or removed
// since, and what list_servers() hides, stays so.
void write_servers(const Launcher&, const std::string& instance_id, const std::vector<ServerEntry>& wanted,
                   const std::vector<ServerEntry>& known);

}  // namespace saves

// Whether two addresses mean the same, as far as their texts tell.
bool server_ip_eq(std::string_view a, std::string_view b);

}  // namespace Vornick_core
