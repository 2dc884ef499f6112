#pragma once

#include "Vornick-core/instance.h"
#include "Vornick-core/packs/packwiz/share.h"

#include <string>

namespace Vornick_core {

// The front page of a shared pack's repository. `link` installs the pack.
std::string share_readme(const Instance&, const PackwizShare&, const std::string& link);

}  // namespace Vornick_core
