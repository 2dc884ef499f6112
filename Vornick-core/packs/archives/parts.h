// The parts of a modpack that the user decides on before it is installed.
#pragma once

#include "Vornick-core/content/manual_files.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/json.h"
#include "packwiz/sync/manifest.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

struct Preflight {
    std::vector<OptionalComponent> optional;
    std::vector<BlockedMod> blocked;

    static json::Fields json_fields();
};

// An optional part as a version of a pack has it.
struct OptionalPart {
    std::string id;
    std::vector<std::string> signs;  // what it shares with the same part of other versions: its project, its name
};

// Which optional parts the user wants.
class PartChoice {
public:
    PartChoice(std::vector<std::string> ids, const packwiz::Manifest& installed);

    // The ids of the wanted ones. Ids change with every version of a pack: one that is not among them stands for the
    // parts that share a sign with it.
    std::set<std::string> among(const std::vector<OptionalPart>&) const;

private:
    const std::vector<std::string> ids_;
    std::map<std::string, std::vector<std::string>> signs_;  // of those that are installed
};

// A name for people, made of a file's: "mods/tiny_map-1.2-fabric.jar" is "Tiny Map".
std::string prettify_name(std::string_view path);

}  // namespace Vornick_core
