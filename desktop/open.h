#pragma once

#include <filesystem>

namespace desktop {

// In the file manager, or the program that the user's system has for it.
void open_with_system(const std::filesystem::path&);

}  // namespace desktop
