#pragma once

#include <string>
#include <utility>
#include <vector>

namespace testing {

// The bytes of a zip archive with these files, by name.
std::string make_zip(const std::vector<std::pair<std::string, std::string>>& files);

}  // namespace testing
