#pragma once

#include "base/file.h"

#include <map>
#include <set>
#include <string>

namespace packwiz {

// What a jar calls the mods in it, for any loader: a game with two jars of one id does not start. Empty for a file that
// says nothing or cannot be read. A jar that has not changed since the last time is not read again.
std::set<std::string> mod_ids(const base::fs::path& jar);

// The jars in "mods" that are on, by the ids of their mods: "mods/lamps.jar".
std::multimap<std::string, std::string> mods_by_id(const base::fs::path& game_folder);

}  // namespace packwiz
