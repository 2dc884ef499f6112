// Modpacks that Modrinth and CurseForge offer as archives: looked into, installed as new instances, and updated.
#pragma once

#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/archives/install.h"
#include "Vornick-core/packs/archives/parts.h"
#include "packwiz/sync/progress.h"

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

// A version of a pack at its provider: "curseforge", or Modrinth by any other name.
struct PackVersion {
    std::string source, project_id, version_id;
};

// Nothing for other instances.
std::optional<PackVersion> provider_pack_of(const Instance&);

// What the user decides before the installation. The archive of a version is kept for it. All functions below throw
// CoreError and base::Cancelled.
Preflight preflight(const Launcher&, const PackVersion&, const packwiz::OnSyncProgress&, const std::stop_token&);
Preflight preflight_file(const Launcher&, const fs::path&, const std::string& source, const std::stop_token& = {});

struct PackChoices {
    std::string name;                   // blank: the pack's
    std::vector<std::string> optional;  // ids of the wanted parts
    ManualFiles manual_files;
};

// `on_created` gets the new instance before its content comes. When that fails, the instance vanishes again.
using OnCreated = std::function<void(const Instance&)>;
Instance install_modpack(Launcher&, const PackVersion&, const PackChoices&, const OnCreated&,
                         const packwiz::OnSyncProgress&, const std::stop_token&);
Instance install_modpack_file(Launcher&, const fs::path&, const std::string& source, const PackChoices&,
                              const OnCreated&, const packwiz::OnSyncProgress&, const std::stop_token&);

// Brings an instance to a version of its pack, the present one without `version_id`, and mends what is missing or
// damaged. The record changes only once that has succeeded.
void update_modpack(Launcher&, const std::string& instance_id, const std::optional<std::string>& version_id,
                    const ManualFiles&, const packwiz::OnSyncProgress&, const std::stop_token&);

// How much an instance has of its pack's version. Asks nobody.
enum class PackState {
    unfinished,  // something is missing that was there or was never tried
    playable,    // all that could be had
    complete,
};
PackState pack_state(const Launcher&, const Instance&);
inline bool is_pack_installed(const Launcher& launcher, const Instance& instance) {
    return pack_state(launcher, instance) == PackState::complete;
}

}  // namespace Vornick_core
