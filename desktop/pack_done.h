// How operations on modpacks ended.
#pragma once

#include "base/json.h"

#include <optional>
#include <string>

namespace desktop {

// On the pack of an instance that exists.
struct ModpackDone {
    std::string instance_id;
    std::optional<std::string> error;
    bool cancelled = false;

    static json::Fields json_fields();
};

}  // namespace desktop
