// The archives that Modrinth and CurseForge define for modpacks: an index that names the files to download, and the
// others below "overrides".
#pragma once

#include "Vornick-core/export/pack_content.h"

#include <vector>

namespace Vornick_core {

// Of content that was made for the same format.
std::vector<packwiz::PackFile> modrinth_files(const PackContent&);
std::vector<packwiz::PackFile> curseforge_files(const PackContent&);

}  // namespace Vornick_core
