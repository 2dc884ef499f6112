#pragma once

#include "desktop/dispatcher.h"

namespace desktop {

// One function for each file of this folder.
Commands account_commands();
Commands app_commands();
Commands content_commands();
Commands file_commands();
Commands image_commands();
Commands import_commands();
Commands instance_commands();
Commands modpack_commands();
Commands settings_commands();
Commands export_commands();
Commands java_commands();
Commands pack_install_commands();
Commands provider_commands();
Commands running_commands();
Commands screenshot_commands();
Commands server_commands();
Commands sharing_commands();
Commands skin_commands();
Commands version_commands();
Commands window_commands();
Commands world_commands();

Commands all_commands();

}  // namespace desktop
