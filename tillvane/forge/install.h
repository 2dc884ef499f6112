// One run of a loader's installer jar.
#pragma once

#include "tillvane/error.h"
#include "tillvane/event.h"
#include "tillvane/maven/maven.h"
#include "tillvane/moj/installer.h"

#include <optional>
#include <stop_token>
#include <string>

namespace tillvane::forge {

// Which files tell that an installation is whole.
enum class InstalledCheck { SrgAndGameExtra, SrgAndMcpExtra, PatchedClient, Skip };

// All that follows from a loader version.
struct InstallConfig {
    std::string game_version;
    maven::Gav gav;        // of the loader
    std::string repo_url;  // without a final slash
    bool legacy_profile = false;
    bool check_processor_outputs = false;
    InstalledCheck installed_check = InstalledCheck::Skip;
};

// Nothing when the text is no version of this loader.
std::optional<InstallConfig> install_config(const std::string& version, bool neoforge);

// The installer jar is needed, and there is no connection.
struct InstallerUnreachable : DownloadFailed {
    using DownloadFailed::DownloadFailed;
};

// Installs the game version, then the loader on top of it as the version `id`. Leaves `mojang` set to the game version.
void try_install(Handler&, moj::Installer& mojang, const InstallConfig&, const std::string& id, event::InstallReason,
                 std::stop_token);

}  // namespace tillvane::forge
