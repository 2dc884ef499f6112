// Which versions of the game and of its mod loaders there are to choose from. Each call asks the services anew and
// throws RemoteError when they do not answer. The last list of game versions serves without network.
#pragma once

#include "Vornick-core/launch/loader.h"
#include "base/json.h"

#include <filesystem>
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

// As tillvane::latest(). Null for an empty list.
const LoaderVersionInfo* latest_loader(const std::vector<LoaderVersionInfo>&, bool stable);

// For a new instance: "stable" becomes the newest stable version there is now, so that the instance stays as it is.
// Throws NoSuchVersion when the game version, or the loader for it, does not exist, and RemoteError for a Forge that no
// longer starts; `installed` is the folder of installed versions. Whatever is not known within ten seconds passes as it
// is.
LoaderVersion choose_versions(LoaderKind, const std::string& game_version, const LoaderVersion& wanted,
                              const std::filesystem::path& installed);

// The names of the loaders that have a version for the game, and of those whose list of versions tells why there is
// none.
std::vector<std::string> supported_loaders(const std::string& game_version, std::stop_token = {});

}  // namespace Vornick_core
