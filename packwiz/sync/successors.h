// Which mod of a pack's new version is which one of the last.
#pragma once

#include "packwiz/sync/manifest.h"
#include "packwiz/sync/user_content.h"

#include <span>
#include <vector>

namespace packwiz {

// Two versions of one project, as far as the records tell.
bool same_project(const ManagedMod&, const ManagedMod&);
bool same_project(const ManagedMod&, const UserItem&);

// For each new mod the old one that it takes the place of, or null. Each old one is given once: of several files of one
// project, those whose names begin alike belong together.
std::vector<const ManagedMod*> predecessors(std::span<const ManagedMod* const> new_mods,
                                            std::span<const ManagedMod* const> old_mods);

}  // namespace packwiz
