// A pack in a file that the user chose.
#pragma once

#include "base/json.h"
#include "packwiz/source.h"

#include <filesystem>
#include <optional>
#include <string>

namespace Vornick_core {

struct PackFileKind {
    std::string kind;                       // "mrpack", "curseforge" or "packwiz"
    std::optional<packwiz::Source> source;  // the provider of its files
    bool unsup = false;

    static json::Fields json_fields();
    bool operator==(const PackFileKind&) const = default;
};

// Throws CoreError for anything else.
PackFileKind detect_pack_file(const std::filesystem::path&);

}  // namespace Vornick_core
