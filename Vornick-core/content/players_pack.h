// Content that an instance got from a pack which it does not follow: the player's own, to be updated and removed.
#pragma once

#include "Vornick-core/launcher.h"

#include <functional>
#include <string>

namespace Vornick_core {

// Runs the installation of such a pack. It knows what the last one brought, and so what has left the pack since.
void install_as_players(const Launcher&, const std::string& instance_id, const std::function<void()>& installation);

// After a kill in such an installation, once its moves are finished: its content is the player's again.
void take_back_content(const Launcher&, const std::string& instance_id);

}  // namespace Vornick_core
