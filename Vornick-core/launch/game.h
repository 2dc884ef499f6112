#pragma once

#include "Vornick-core/instance.h"
#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/paths.h"
#include "Vornick-core/settings.h"
#include "tillvane/moj/installer.h"

#include <stop_token>

namespace Vornick_core {

// Installs the instance's game version with its mod loader and a fitting Java, as far as they are missing.
// Throws LaunchError and base::Cancelled.
tillvane::Game install_game(const Paths&, const Instance&, const LauncherSettings&, const tillvane::moj::Player&,
                            const OnProgress&, std::stop_token);

}  // namespace Vornick_core
