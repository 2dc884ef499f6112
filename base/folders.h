// The user's folders as the system names them.
#pragma once

#include <filesystem>
#include <optional>

namespace base {

std::optional<std::filesystem::path> data_home();   // roaming application data
std::optional<std::filesystem::path> cache_home();  // local application data
std::optional<std::filesystem::path> config_home();
std::optional<std::filesystem::path> downloads();
std::optional<std::filesystem::path> home();

}  // namespace base
