// The parts of a modpack that the user decides on before it is installed.
#pragma once

#include "Vornick-core/packs/packwiz_pack.h"
#include "base/json.h"
#include "packwiz/sync/manifest.h"

#include <initializer_list>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// A file that its author allows to be downloaded from the provider's site alone.
struct BlockedMod {
    std::string id;  // that of the optional part, if it is one
    std::string project_id, file_id, filename, name;
    std::string url;  // the page to get it from
    bool required = true;
    std::optional<std::string> sha1;

    static json::Fields json_fields();
    bool operator==(const BlockedMod&) const = default;
};

struct Preflight {
    std::vector<OptionalComponent> optional;
    std::vector<BlockedMod> blocked;

    static json::Fields json_fields();
};

// Which optional parts the user wants. Their ids change with every version of a pack; a part stays chosen as long as it
// belongs to the same project or keeps its name.
class PartChoice {
public:
    PartChoice(const std::vector<std::string>& ids, const packwiz::Manifest& installed);

    // `others` are further signs of the same part: the id of its project.
    bool wants(const std::string& id, std::initializer_list<std::string_view> others = {}) const;

private:
    std::set<std::string, std::less<>> ids_, signs_;
};

// A name for people, made of a file's: "mods/tiny_map-1.2-fabric.jar" is "Tiny Map".
std::string prettify_name(std::string_view path);

}  // namespace Vornick_core
