#pragma once

#include <filesystem>

namespace base {

enum class Removal {
    for_good,
    to_trash,              // or not at all
    to_trash_if_possible,  // else for good
};

// Moves a file or folder to the desktop's trash, from where the user can bring it back. False when it is still there
// and the caller deletes it for good. Not every system has a trash, nor every disk, and a full one takes nothing: where
// `Removal::to_trash` fails, this throws an Error with the code "no-trash".
bool move_to_trash(const std::filesystem::path&, Removal = Removal::to_trash_if_possible);

}  // namespace base
