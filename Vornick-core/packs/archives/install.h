// Installs the modpack in an archive into an instance's game folder, or brings the folder up to it.
#pragma once

#include "Vornick-core/content/manual_files.h"
#include "Vornick-core/launcher.h"
#include "packwiz/sync/progress.h"

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct ArchiveToInstall {
    fs::path file;
    std::string source;                 // "curseforge", or Modrinth by any other name
    std::string version;                // as the record of the installation shall name it
    std::vector<std::string> optional;  // ids of the chosen parts
    ManualFiles manual_files = {};
};

// What the instance must know of the pack.
struct PackResult {
    std::string minecraft_version;
    LoaderKind loader;
    LoaderVersion loader_version;
    std::vector<std::string> optional;  // ids of the chosen parts in this version
};

// What the player changed stays unless the pack changed it too, as do their worlds, and content whose successor could
// not be had. Single files that fail do not end the installation; packwiz.json names them. Throws CoreError and
// base::Cancelled.
PackResult install_archive(const Launcher&, const std::string& instance_id, const ArchiveToInstall&,
                           const packwiz::OnSyncProgress&, const std::stop_token&);

}  // namespace Vornick_core
