#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/export/export_config.h"

#include <vector>

namespace Vornick_core {

// A selection names mods by their files, which have other names after an update. What was said of a file that is gone
// holds for the new one, and mods that nobody has decided about yet are chosen.
ExportSelection as_of_now(ExportSelection, const std::vector<InstalledMod>&);

}  // namespace Vornick_core
