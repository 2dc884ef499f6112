// What the game keeps about a world in its "level.dat".
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace Vornick_core::saves {

struct LevelData {
    std::optional<std::string> name, version_name;
    std::optional<std::int64_t> last_played;  // milliseconds since 1970
    std::optional<std::int32_t> game_mode;    // the player's, else the world's
    std::optional<std::int8_t> difficulty;
    std::optional<std::int64_t> seed;
    bool hardcore = false;
};

// Of a world's folder. All is empty when the file cannot be understood.
LevelData read_level(const std::filesystem::path& world);

}  // namespace Vornick_core::saves
