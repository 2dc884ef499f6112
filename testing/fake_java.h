#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace testing {

// A Java installation whose bin/java is a script: it names this version, or fails when there is none.
void make_java(const std::filesystem::path& home, const std::optional<std::string>& version);

}  // namespace testing
