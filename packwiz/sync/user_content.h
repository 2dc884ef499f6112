// "user_content.json": the content that the player added beside the pack, and where it comes from.
#pragma once

#include "base/file.h"
#include "base/json.h"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace packwiz {

struct UserItem {
    std::string name, filename;
    std::string path;      // in the game folder; the file may also have ".disabled" at its end
    std::string category;  // the first folder of the path
    std::optional<std::string> modrinth_id, modrinth_version;
    std::string source;  // "modrinth" or "curseforge"
    std::optional<std::int64_t> curseforge_id, curseforge_file;
    std::optional<std::string> version;  // as people know it
    std::optional<std::string> side;     // where it is needed, if a pack said so
    std::string hash, hash_format;       // of the file as it came; strong ones need no format, older records have none

    static json::Fields json_fields();
    bool operator==(const UserItem&) const = default;
};

struct UserContent {
    std::vector<UserItem> items;

    static json::Fields json_fields();

    // What cannot be read or understood is empty, and stays as it is.
    static UserContent load(const base::fs::path&);
};

// Whether the file is the item's own, and not one that the player has put in its place. False also when nobody can
// tell.
bool is_as_it_came(const UserItem&, const base::fs::path& file);

// Takes items off the record, by their paths; their files stay. Needs the instance's ContentFolder.
void disown(const base::fs::path& record, const std::set<std::string>& paths);

}  // namespace packwiz
