#include "tillvane/platform.h"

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

}  // namespace tillvane::platform
