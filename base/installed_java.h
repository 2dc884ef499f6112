// Java installations of this machine, looked at without starting them.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <vector>

namespace base {

// Executables: that of JAVA_HOME, then those in PATH.
std::vector<std::filesystem::path> java_in_environment();

// The major version that an installation's own notes name: "1.8.0_392" is 8, "17.0.9" is 17.
std::optional<std::uint32_t> java_major(const std::filesystem::path& executable);

}  // namespace base
