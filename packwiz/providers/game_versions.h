#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace packwiz {

// Newest first by their numbers, without repeats. What is no dotted number, such as a snapshot, comes last.
void sort_mc_versions_desc(std::vector<std::string>&);

// By their numbers; false for what is no dotted number.
bool is_older(std::string_view version, std::string_view than);

}  // namespace packwiz
