// What a selection calls files that have had other names since, as after an update.
#pragma once

#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/offered_files.h"

#include <vector>

namespace Vornick_core {

// Says of each new name what it says of the one before.
ExportSelection with_present_names(ExportSelection, const std::vector<OfferedFile>&, const KnownFiles&);

}  // namespace Vornick_core
