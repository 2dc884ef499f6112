#include "tillvane/fabric/error.h"

#include "tillvane/error.h"

#include <fmt/format.h>

namespace tillvane::fabric {

LatestVersionNotFound::LatestVersionNotFound(const std::optional<std::string>& game_version, bool stable)
    : LoaderError(fmt::format("LatestVersionNotFound {{ game_version: {}, stable: {} }}",
                              game_version ? "Some(" + in_quotes(*game_version) + ")" : "None", stable),
                  "no-loader-for-game") {}

GameVersionNotFound::GameVersionNotFound(std::string_view game_version)
    : LoaderError(fmt::format("GameVersionNotFound {{ game_version: {} }}", in_quotes(game_version)),
                  "no-loader-for-game") {}

LoaderVersionNotFound::LoaderVersionNotFound(std::string_view game_version, std::string_view loader_version)
    : LoaderError(fmt::format("LoaderVersionNotFound {{ game_version: {}, loader_version: {} }}",
                              in_quotes(game_version), in_quotes(loader_version)),
                  "no-loader") {}

}  // namespace tillvane::fabric
