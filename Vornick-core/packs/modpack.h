// The pack that an instance follows: what is installed of it, and bringing it up to date.
#pragma once

#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/installed_pack.h"
#include "packwiz/sync/installer.h"
#include "packwiz/sync/missing.h"

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

// Tells of a pack's installation in the words of a launch.
packwiz::OnSyncProgress as_launch_progress(std::string instance_id, OnProgress);

// What to synchronise of a packwiz pack, by the instance's record.
packwiz::SyncOptions sync_options(const Launcher&, const Instance&);

enum class SyncMode {
    update,
    go_on,      // what has stopped, be it an update or a repair, without the files that it told of
    repair,     // fetches every file again
    reinstall,  // also those that the player may have changed, such as the game's options
};

// Brings the game folder to the pack's present state, and then the instance to its game version and loader; an unlocked
// one keeps its own versions. A pack that comes as an archive has one state for each version: the one whose
// installation has stopped, else the present one. These throw CoreError and base::Cancelled.
void sync_modpack(Launcher&, const std::string& instance_id, SyncMode, const OnProgress&, const std::stop_token&);

// Before a launch. An unlocked instance stays as it is once its pack was installed, and every playable one while the
// pack cannot be had.
void update_before_launch(Launcher&, const std::string& instance_id, const OnProgress&, const std::stop_token&);

// What is installed of the pack, and what its source offers.
struct ModpackStatus {
    std::optional<std::string> installed_version;
    std::string latest_version, name;
    bool update_available = false;
    bool complete = false;
    bool playable = false;  // though not all of it may be there
    std::vector<std::string> failed;
    std::vector<packwiz::FileFailure> failures;  // the same with their reasons
    std::optional<packwiz::Stopped> stopped;     // an installation that waits for what the player decides
    bool shared_copy = false;                    // what is missing is of the copy that the player shares
    std::optional<std::string> neoforge_version, minecraft_version;

    static json::Fields json_fields();
};
ModpackStatus modpack_status(const Launcher&, const std::string& instance_id, const std::stop_token&);

// Removes the NeoForge version that the pack brought. No game may run, since all instances share it.
void remove_loader(const Launcher&, const packwiz::Manifest& installed);

}  // namespace Vornick_core
