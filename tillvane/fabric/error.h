// Why a loader of the Fabric family could not be installed, apart from failures of the layers below.
#pragma once

#include "tillvane/loader_error.h"

#include <optional>
#include <string>
#include <string_view>

namespace tillvane::fabric {

// Without a game version it was that one's latest version which was looked for.
struct LatestVersionNotFound : LoaderError {
    LatestVersionNotFound(const std::optional<std::string>& game_version, bool stable);
};

// The service has no loader at all for it.
struct GameVersionNotFound : LoaderError {
    explicit GameVersionNotFound(std::string_view game_version);
};

struct LoaderVersionNotFound : LoaderError {
    LoaderVersionNotFound(std::string_view game_version, std::string_view loader_version);
};

}  // namespace tillvane::fabric
