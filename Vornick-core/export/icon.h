#pragma once

#include "Vornick-core/launcher.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

// The instance's icon for a pack: an image from the web, or a file of the instance's own folder, whatever else the
// record names. Nothing when there is none or it cannot be had.
std::optional<std::string> pack_icon(const Launcher&, const Instance&, const std::stop_token& = {});

}  // namespace Vornick_core
