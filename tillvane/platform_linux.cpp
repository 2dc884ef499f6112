#include "tillvane/platform.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include <sys/utsname.h>

namespace tillvane::platform {

const std::string_view os = "linux";
const std::string_view runtimes = "linux";
const std::string_view arch_bits = "64";
const std::string_view path_separator = ":";
const std::string_view java_executable = "bin/java";
const std::string_view native_suffix = ".so";

std::string os_version() {
    utsname name = {};
    ::uname(&name);
    return name.release;
}

std::vector<std::filesystem::path> installed_java() {
    namespace fs = std::filesystem;
    std::vector<fs::path> found;
    if (const char* home = std::getenv("JAVA_HOME"); home && *home) found.push_back(fs::path(home) / java_executable);
    if (const char* path = std::getenv("PATH")) {
        std::istringstream folders(path);
        for (std::string folder; std::getline(folders, folder, ':');)
            if (!folder.empty()) found.push_back(fs::path(folder) / "java");
    }
    std::error_code missing;
    std::vector<fs::path> packaged;
    for (const auto& entry : fs::directory_iterator("/usr/lib/jvm", missing))
        packaged.push_back(entry.path() / java_executable);
    std::ranges::sort(packaged);
    found.insert(found.end(), packaged.begin(), packaged.end());
    return found;
}

}  // namespace tillvane::platform
