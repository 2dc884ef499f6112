// A pack in a file that the user chose.
#pragma once

#include "base/json.h"
#include "packwiz/source.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

struct PackFileKind {
    std::string kind;                       // "mrpack", "curseforge" or "packwiz"
    std::optional<packwiz::Source> source;  // the provider of its files
    bool unsup = false;

    static json::Fields json_fields();
    bool operator==(const PackFileKind&) const = default;
};

// Where a pack stands in its archive, such as "" or "pack-main/": where the highest file called `index` is that is not
// among the files for the game folder. Nothing without one. Throws ModpackError when there are several packs, none of
// them in the folder of another.
std::optional<std::string> folder_of_pack(const std::vector<std::string>& names, std::string_view index);

// Throws CoreError for anything else.
PackFileKind detect_pack_file(const std::filesystem::path&);

}  // namespace Vornick_core
