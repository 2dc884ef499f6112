// Which Java a game needs, and what a Java says about itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace java {

// For a game version whose own document does not say.
std::uint32_t major_for_minecraft(std::string_view game_version);

struct Version {
    std::string text;                    // as the Java gives it: "1.8.0_392"
    std::optional<std::uint32_t> major;  // 8
};

// Finds the version in what `java -version` prints.
std::optional<Version> parse_version(std::string_view printed);

}  // namespace java
