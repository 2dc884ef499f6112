// What an instance offers for a pack, and what most packs take of it.
#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/export/export_config.h"
#include "Vornick-core/export/file_tree.h"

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

    static json::Fields json_fields();
};

struct ExportTree {
    std::vector<ExportTreeMod> mods;
    std::vector<ExportNode> files;  // all else, the player's own jars among them

    static json::Fields json_fields();
};

// As list_mods(), which takes mods for unknown files when the player's list is damaged: a pack would carry them all.
// Throws ModpackError then.
std::vector<InstalledMod> content_for_pack(const Launcher&, const std::string& instance_id);

// Throw ModpackError when it cannot be told what is installed.
ExportTree export_tree(const Launcher&, const std::string& instance_id);
ExportSelection default_selection(const Launcher&, const std::string& instance_id);

// The files of such content, which are not offered a second time.
PathSet files_of_content(const std::vector<InstalledMod>&);

}  // namespace Vornick_core
