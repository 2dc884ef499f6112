// Deleting large folders for good.
#pragma once

#include "Vornick-core/paths.h"

namespace Vornick_core {

// Takes a folder away at once, so that nobody finds half of it, and deletes its files in the background: gigabytes take
// their time. What a kill or an error leaves of them goes with the next start. Throws IoError when the folder stays.
void delete_folder(const Paths&, const fs::path&);

}  // namespace Vornick_core
