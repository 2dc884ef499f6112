// Installing and updating the player's own content. These throw CoreError and base::Cancelled.
#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/content/manual_files.h"
#include "packwiz/source.h"

#include <optional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct WantedContent {
    std::string project_id;
    std::string project_type;  // "mod", "resourcepack", "shader" or "datapack"
    packwiz::Source source;
    std::optional<std::string> version_id = {};  // none: the newest that fits
    ManualFiles manual_files = {};               // what blocked_content() had the player download
};

// A newer version of something that the player added.
struct ContentUpdate {
    std::string key;                  // "modrinth:" or "curseforge:", and the project's id
    std::string version;              // as people read it
    std::vector<BlockedMod> blocked;  // files that the player has to download for it

    static json::Fields json_fields();
};

struct ContentFailure {
    std::string name, reason;
    std::string code;  // of base::Error

    static json::Fields json_fields();
};

struct ContentUpdates {
    std::vector<ContentUpdate> updates;
    std::vector<ContentFailure> failed;    // what could not be checked
    std::vector<std::string> unavailable;  // names of mods without a version for the instance's game and loader

    static json::Fields json_fields();
};

struct UpdateResult {
    std::vector<std::string> updated;      // names
    std::vector<ContentFailure> failed;    // what could not be checked or updated, and stays as it is
    std::vector<std::string> unavailable;  // as in ContentUpdates

    static json::Fields json_fields();
};

struct InstallResult {
    InstalledMod item;
    std::vector<std::string> dependencies;  // the names of what came along

    static json::Fields json_fields();
};

// With all that it requires and that is not there yet: everything, or nothing at all.
InstallResult install_content(const Launcher&, const std::string& instance_id, const WantedContent&,
                              const std::stop_token&);

// The files of that installation which the player has to download.
std::vector<BlockedMod> blocked_content(const Launcher&, const std::string& instance_id, const WantedContent&,
                                        const std::stop_token&);

// What update_content() would change.
ContentUpdates content_updates(const Launcher&, const std::string& instance_id, const std::stop_token&);

// Brings what the player added to its newest fitting version, with what that requires; only what `keys` ("modrinth:"
// and a project's id) names where there are any.
UpdateResult update_content(const Launcher&, const std::string& instance_id,
                            const std::optional<std::set<std::string>>& keys, const ManualFiles&,
                            const std::stop_token&);

}  // namespace Vornick_core
