// "user_content.json": the content that the player added beside the pack, and where it comes from.
#pragma once

#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

struct UserItem {
    std::string name, filename;
    std::string path;      // in the game folder; the file may also have ".disabled" at its end
    std::string category;  // the first folder of the path
    std::optional<std::string> modrinth_id, modrinth_version;
    std::string source;  // "modrinth" or "curseforge"
    std::optional<std::int64_t> curseforge_id, curseforge_file;
    std::optional<std::string> version;  // as people know it

    static json::Fields json_fields();
    bool operator==(const UserItem&) const = default;
};

struct UserContent {
    std::vector<UserItem> items;

    static json::Fields json_fields();
};

}  // namespace Vornick_core
