// Installs the modpack in an archive into an instance's game folder, or brings the folder up to it.
#pragma once

#include "Vornick-core/content/manual_files.h"
#include "Vornick-core/launcher.h"
#include "packwiz/source.h"
#include "packwiz/sync/progress.h"
#include "packwiz/sync/transaction.h"

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct ArchiveToInstall {
    fs::path file;
    packwiz::Source source;
    std::string version;                                    // as the record of the installation shall name it
    std::optional<std::vector<std::string>> optional = {};  // ids of the chosen parts; none: never asked
    ManualFiles manual_files = {};
    bool goes_on = false;  // see packwiz::Installation
};

// Whether the provider answers at all, whatever it says. Asks once.
bool is_reachable(packwiz::Source, const std::stop_token&);

// See packwiz::install(). Throws CoreError and base::Cancelled.
void install_archive(const Launcher&, const std::string& instance_id, const ArchiveToInstall&,
                     const packwiz::OnInstalled&, const packwiz::OnSyncProgress&, const std::stop_token&);

}  // namespace Vornick_core
