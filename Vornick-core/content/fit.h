#pragma once

#include "Vornick-core/launcher.h"

#include <optional>
#include <string>
#include <string_view>

namespace Vornick_core {

// What a version must support to work in an instance.
struct Fit {
    std::string game_version;
    std::optional<std::string> loader;  // as the providers call it; none: any
};

Fit fit_for(const Launcher&, const std::string& instance_id, std::string_view project_type);

}  // namespace Vornick_core
