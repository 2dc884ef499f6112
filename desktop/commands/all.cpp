#include "desktop/commands/all.h"

namespace desktop {

Commands all_commands() {
    Commands all;
    for (const auto commands :
         {account_commands,  app_commands,      content_commands,    file_commands,    image_commands,
          import_commands,   instance_commands, java_commands,       modpack_commands, pack_install_commands,
          provider_commands, running_commands,  screenshot_commands, server_commands,  settings_commands,
          export_commands,   sharing_commands,  skin_commands,       version_commands, window_commands,
          world_commands})
        for (const Command& command : commands()) all.push_back(command);
    return all;
}

}  // namespace desktop
