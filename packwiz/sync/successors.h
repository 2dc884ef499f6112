// Which mod of a pack's new version is which one of the last.
#pragma once

#include "packwiz/sync/manifest.h"
#include "packwiz/sync/user_content.h"

#include <functional>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace packwiz {

bool same_project(const ManagedMod&, const UserItem&);  // as far as the records tell

// What a mod's jar calls itself. Asked only where the records do not tell, and not at all when it is empty.
using IdsOf = std::function<std::set<std::string>(const ManagedMod&)>;

// For each new mod the old one that it takes the place of, or null. They know each other by the metafile, the
// provider's project, their names without a version, or the ids in their jars. Each old one is given once: of several
// files of one project, those whose names begin alike belong together.
std::vector<const ManagedMod*> predecessors(std::span<const ManagedMod* const> new_mods,
                                            std::span<const ManagedMod* const> old_mods, const IdsOf&);

}  // namespace packwiz
