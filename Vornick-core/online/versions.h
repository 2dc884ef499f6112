// Which versions of the game and of its mod loaders there are to choose from. Each call asks the services anew and
// throws RemoteError when they do not answer.
#pragma once

#include "Vornick-core/launch/loader.h"
#include "base/json.h"

#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct McVersion {
    std::string id;
    std::string kind;  // "release", "snapshot", "old_beta", "old_alpha"

    static json::Fields json_fields();
};

struct LoaderVersionInfo {
    std::string version;
    bool stable = false;

    static json::Fields json_fields();
};

// Newest first.
std::vector<McVersion> minecraft_versions(bool include_snapshots, std::stop_token = {});
std::vector<LoaderVersionInfo> loader_versions(LoaderKind, const std::string& game_version, std::stop_token = {});

// For a new instance: "stable" becomes the newest stable version there is now, so that the instance stays as it is.
// Without an answer within ten seconds it remains "stable".
LoaderVersion pin_stable(LoaderKind, const std::string& game_version, const LoaderVersion& wanted);

// The names of the loaders that have a version for the game; of a service that does not answer, none.
std::vector<std::string> supported_loaders(const std::string& game_version, std::stop_token = {});

}  // namespace Vornick_core
