// What an instance offers for a pack, for the page to choose from.
#pragma once

#include "Vornick-core/export/pack_choice.h"

#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

// Content that a provider knows: a pack can refer to it instead of carrying it.
struct ExportTreeMod {
    std::string path;  // what a selection names it by
    std::string name, filename, category, side;
    packwiz::Source source;
    std::optional<std::string> project_id, version_id;
    bool enabled = false;
    PackPart part = PackPart::left_out;

    static json::Fields json_fields();
};

struct ExportTree {
    std::vector<ExportTreeMod> mods;
    std::vector<ExportNode> files;  // all else, the player's own jars among them
    ExportSelection selection;      // what was chosen, by the present names

    static json::Fields json_fields();
};

// With what a saved setup takes of it or, without an id, a usual pack. Throws ModpackError when it cannot be told what
// is installed.
ExportTree export_tree(const Launcher&, const std::string& instance_id, const std::string& config_id = "");

}  // namespace Vornick_core
