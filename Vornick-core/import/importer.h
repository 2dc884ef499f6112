#pragma once

#include "Vornick-core/content/user_content.h"
#include "Vornick-core/import/candidate.h"

#include <stop_token>

namespace Vornick_core {

class Launcher;
struct Instance;

namespace import {

// Makes an instance of each chosen candidate that is still there, with a copy of its game folder. Each one is complete
// or not there at all; those before a failure stay.
std::vector<Instance> import_external(Launcher&, const Places&, const std::vector<std::string>& selection_keys,
                                      const std::stop_token&);

// A game folder with all below it, without the game's logs and crash reports. Links are followed, but never round in a
// circle.
void copy_game(const fs::path& from, const fs::path& to, const std::stop_token&);

// Where the files of a candidate's game come from.
std::vector<UserItem> known_content(const Candidate&, const fs::path& game);

}  // namespace import
}  // namespace Vornick_core
