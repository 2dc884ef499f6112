#include "tillvane/platform.h"

#include <algorithm>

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

std::vector<std::filesystem::path> packaged_java() {
    std::error_code missing;
    std::vector<std::filesystem::path> found;
    for (const auto& entry : std::filesystem::directory_iterator("/usr/lib/jvm", missing))
        found.push_back(entry.path() / java_executable);
    std::ranges::sort(found);
    return found;
}

}  // namespace tillvane::platform
