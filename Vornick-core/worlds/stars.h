// What the user has starred in an instance.
#pragma once

#include "Vornick-core/paths.h"
#include "base/json.h"

#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core::stars {

struct Stars {
    std::vector<std::string> worlds;       // folder names
    std::vector<std::string> servers;      // server_key() of each
    std::vector<std::string> screenshots;  // file names

    static json::Fields json_fields();
};

std::string server_key(std::string_view name, std::string_view address);

Stars load(const Paths&, const std::string& instance_id);

// Adds or removes a key; answers whether it is starred now. `kind` is "world", "server" or "screenshot", or the plural.
bool toggle(const Paths&, const std::string& instance_id, const std::string& kind, const std::string& key);

}  // namespace Vornick_core::stars
