#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane {

// What follows `prefix` in the ids of the versions that have a version file, newest first.
// They stand in for a loader's list of versions when its service cannot be reached.
std::vector<std::string> installed_versions(const std::filesystem::path& versions, std::string_view prefix);

}  // namespace tillvane
