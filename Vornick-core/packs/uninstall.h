#pragma once

#include "Vornick-core/launcher.h"
#include "packwiz/sync/manifest.h"

#include <functional>
#include <string>

namespace Vornick_core {

// Removes an instance's game folder, worlds included, and the loader that its pack brought; the instance stays.
// `remove_loader` may refuse with a CoreError, since other games use the loader, too.
void uninstall_game(Launcher&, const std::string& instance_id, const InUse&, base::Removal,
                    const std::function<void(const packwiz::Manifest&)>& remove_loader);

}  // namespace Vornick_core
