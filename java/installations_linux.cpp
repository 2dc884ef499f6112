#include "java/installations.h"

#include "base/process.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

namespace java {

namespace fs = std::filesystem;

std::vector<fs::path> system_executables() {
    std::vector<fs::path> found;
    if (const char* home = std::getenv("JAVA_HOME"); home && *home) found.push_back(fs::path(home) / "bin" / "java");
    const char* path = std::getenv("PATH");
    std::istringstream folders(path ? path : "");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (!folder.empty()) found.push_back(fs::path(folder) / "java");  // else the folder the launcher started in

    std::vector<fs::path> packages;
    std::error_code missing;
    for (const auto& entry : fs::directory_iterator("/usr/lib/jvm", missing))
        packages.push_back(entry.path() / "bin" / "java");
    std::ranges::sort(packages);
    std::ranges::move(packages, std::back_inserter(found));

    std::erase_if(found, [](const fs::path& java) { return !base::is_executable(java); });
    return found;
}

}  // namespace java
