#pragma once

#include <string>
#include <vector>

namespace packwiz {

// Newest first by their numbers, without repeats. What is no dotted number, such as a snapshot, comes last.
void sort_mc_versions_desc(std::vector<std::string>&);

}  // namespace packwiz
