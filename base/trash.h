#pragma once

#include <filesystem>

namespace base {

// Moves a file or folder to the desktop's trash, from where the user can bring it back. False when it is still there:
// not every system has a trash, nor every disk.
bool move_to_trash(const std::filesystem::path&);

}  // namespace base
