// Where an instance's content comes from.
#pragma once

#include "base/json.h"

#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace Vornick_core {

// It has to stay the first alternative of PackSource: a default-constructed variant holds its
// first type, so a new Instance starts without a pack.
struct NoPack {
    static constexpr std::string_view kind = "none";

    static json::Fields json_fields();
    // std::variant can be compared only if each of its alternatives can, so each of these types
    // needs this operator.
    bool operator==(const NoPack&) const = default;
};

struct PackwizPack {
    static constexpr std::string_view kind = "packwiz";

    // create_packwiz_instance fills this struct by position, so the order of the members matters.
    std::string url;     // of its pack.toml
    bool unsup = false;  // signed, with flavours to choose from

    static json::Fields json_fields();
    bool operator==(const PackwizPack&) const = default;
};

struct ModrinthPack {
    static constexpr std::string_view kind = "modrinth";

    std::optional<std::string> project_id;
    std::string version_id;

    static json::Fields json_fields();
    bool operator==(const ModrinthPack&) const = default;
};

struct CurseforgePack {
    static constexpr std::string_view kind = "curseforge";

    std::string project_id, file_id;

    static json::Fields json_fields();
    bool operator==(const CurseforgePack&) const = default;
};

using PackSource = std::variant<NoPack, PackwizPack, ModrinthPack, CurseforgePack>;

}  // namespace Vornick_core
