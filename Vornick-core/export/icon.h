#pragma once

#include "Vornick-core/launcher.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

bool has_picture(const Instance&);  // as its icon, and not one of the launcher's

// Whether pack_icon() asks no host.
bool has_icon_at_hand(const Launcher&, const Instance&);

// The instance's icon for a pack: an image from the web, or a file of the instance's own folder, whatever else the
// record names. Throws PackUnreachable when the image's server does not answer: a pack that is published without its
// icon takes it from everybody.
std::optional<std::string> pack_icon(const Launcher&, const Instance&, const std::stop_token& = {});

}  // namespace Vornick_core
