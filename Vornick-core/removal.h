// Deleting large folders for good.
#pragma once

#include "Vornick-core/paths.h"

namespace Vornick_core {

// Takes a folder out of sight at once and answers where it is now: deleting gigabytes takes its time, and nobody must
// find half of them. What a kill leaves there goes with the next start. Throws IoError.
fs::path discard(const Paths&, const fs::path& folder);

void delete_folder(const fs::path&);  // with all it holds; throws IoError

}  // namespace Vornick_core
