// What an instance offers for a pack, for the page to choose from.
#pragma once

#include "Vornick-core/export/pack_choice.h"

#include <map>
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
    ExportConfig setup;             // that takes of it what `part` says, by the present names

    static json::Fields json_fields();
};

// What a player changed of a setup since they last got a tree, and nothing else: it may be an old tree.
struct SetupChanges {
    std::vector<std::string> ticked, unticked;  // files, and folders of which nothing is left
    std::optional<std::map<std::string, OptionalSpec>> optional;
    std::optional<std::vector<FlavorGroupSpec>> flavor_groups;
    std::optional<std::map<std::string, std::vector<std::string>>> flavor_assignments;
    std::optional<bool> unsup, sign;
    std::optional<std::string> sign_format;

    static json::Fields json_fields();
    bool operator==(const SetupChanges&) const = default;
};

// With what a saved setup takes of it or, without an id, a usual pack. Throws ModpackError when it cannot be told what
// is installed.
ExportTree export_tree(const Launcher&, const std::string& instance_id, const std::string& config_id = "");

// The same for a setup in the making. Nothing is saved.
ExportTree change_setup(const Launcher&, const std::string& instance_id, ExportConfig, const SetupChanges&);

// Saves the changes of a setup that is on record, whatever became of it since.
ExportTree change_saved_setup(const Launcher&, const std::string& instance_id, const std::string& config_id,
                              const SetupChanges&);

}  // namespace Vornick_core
