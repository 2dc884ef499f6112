// What differs by operating system.
#pragma once

#include <string>
#include <string_view>

namespace tillvane::platform {

// Names in the documents of the game's makers.
extern const std::string_view os;         // in rules and natives
extern const std::string_view runtimes;   // in the list of Java runtimes
extern const std::string_view arch_bits;  // in classifiers

extern const std::string_view path_separator;   // in class paths
extern const std::string_view java_executable;  // below a runtime's folder
extern const std::string_view native_suffix;    // of native libraries

std::string os_version();

}  // namespace tillvane::platform
