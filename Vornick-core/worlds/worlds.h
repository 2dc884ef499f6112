// The worlds of an instance: the folders below its "saves" that hold a "level.dat".
#pragma once

#include "Vornick-core/paths.h"
#include "base/json.h"
#include "base/trash.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core::saves {

namespace fs = std::filesystem;

struct WorldInfo {
    std::string folder;
    std::string name;
    bool icon = false;
    std::int64_t last_played = 0;  // milliseconds since 1970
    std::int32_t game_mode = -1;
    bool hardcore = false;
    std::int32_t difficulty = -1;
    std::optional<std::string> version_name;
    std::uint64_t size_bytes = 0;
    std::uint64_t datapack_count = 0;
    std::optional<std::int64_t> seed;
    bool starred = false;
    std::optional<std::string> seed_text;  // the page's numbers cannot hold most seeds

    static json::Fields json_fields();
};

// Whether a name from the page can only mean one thing inside a folder. The rule is the same on every system.
bool valid_world_folder(std::string_view name);

void check_world(const fs::path& saves, const std::string& folder);  // throws ModpackError when there is none

std::vector<WorldInfo> list_worlds(const fs::path& saves);  // last played first

std::optional<fs::path> world_icon(const fs::path& saves, std::string_view folder);

// Whatever ends it half way, no half of the world is left in the list.
void delete_world(const Paths&, const std::string& instance_id, const std::string& folder,
                  base::Removal = base::Removal::to_trash_if_possible);

}  // namespace Vornick_core::saves
