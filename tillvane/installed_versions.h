#pragma once

#include <algorithm>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane {

// Which of two versions of a loader is newer. Numbers count as numbers; previews come before their version.
bool is_newer(const std::string& a, const std::string& b);

// Where "latest stable" or "latest" stands in a list that begins with the newest; the end of an empty one. Where there
// are only previews, they are as good as stable.
template <class List, class IsStable>
auto latest(const List& versions, bool stable, IsStable is_stable) {
    const auto found = std::ranges::find_if(versions, is_stable);
    return stable && found != versions.end() ? found : versions.begin();
}

// What follows `prefix` in the ids of the versions that have a version file, newest first.
// They stand in for a loader's list of versions when its service cannot be reached.
std::vector<std::string> installed_versions(const std::filesystem::path& versions, std::string_view prefix);

// The version that `ask` learns from a service. When there is an installed one, nobody waits long for the answer or
// fails for want of it.
std::optional<std::string> ask_or_use(const std::optional<std::string>& installed, std::stop_token,
                                      const std::function<std::optional<std::string>(std::stop_token)>& ask);

}  // namespace tillvane
