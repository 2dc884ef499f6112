// Modpacks that Modrinth and CurseForge offer as archives: looked into, installed as new instances, and updated.
#pragma once

#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/archives/install.h"
#include "Vornick-core/packs/archives/parts.h"
#include "packwiz/source.h"
#include "packwiz/sync/progress.h"

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

// A version of a pack at its provider.
struct PackVersion {
    packwiz::Source source;
    std::string project_id, version_id;
};

// Nothing for other instances.
std::optional<PackVersion> provider_pack_of(const Instance&);

// What the user decides before the installation. The archive of a version is kept for it. All functions below throw
// CoreError and base::Cancelled.
Preflight preflight(const Launcher&, const PackVersion&, const packwiz::OnSyncProgress&, const std::stop_token&);
Preflight preflight_file(const Launcher&, const fs::path&, packwiz::Source, const std::stop_token& = {});

struct PackChoices {
    std::string name;                                  // blank: the pack's
    std::optional<std::vector<std::string>> optional;  // ids of the wanted parts; none: never asked
    ManualFiles manual_files;
};

// `on_created` gets the new instance before its content comes. When that fails, the instance is undone. It stays, with
// all that has arrived, after PackUnreachable, on a full disk, and when the launcher is `quitting`: then
// update_modpack() goes on, as it does when parts of the pack were gone.
using OnCreated = std::function<void(const Instance&)>;
Instance install_modpack(Launcher&, const PackVersion&, const PackChoices&, const OnCreated&,
                         const packwiz::OnSyncProgress&, const std::stop_token&, const std::stop_token& quitting = {});
Instance install_modpack_file(Launcher&, const fs::path&, packwiz::Source, const PackChoices&, const OnCreated&,
                              const packwiz::OnSyncProgress&, const std::stop_token&,
                              const std::stop_token& quitting = {});

// Brings an instance to a version of its pack, the present one without `version_id`, and mends what is missing or
// damaged. A pack that came as a file has one version; it can be finished as long as its archive is kept.
void update_modpack(Launcher&, const std::string& instance_id, const std::optional<std::string>& version_id,
                    const ManualFiles&, const packwiz::OnSyncProgress&, const std::stop_token&, bool goes_on = false);

}  // namespace Vornick_core
