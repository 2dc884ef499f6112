#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace base {

struct Link {
    std::filesystem::path place;
    std::string target;
};

// Makes symbolic links. Some disks, such as those with exFAT, have none: there a copy of what a link names takes its
// place, if there is such a thing by then. Throws FileError.
void make_links(const std::vector<Link>&);

}  // namespace base
