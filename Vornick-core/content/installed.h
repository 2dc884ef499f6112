// The mods, resource packs and shader packs of an instance, whoever put them there.
#pragma once

#include "Vornick-core/content/user_content.h"
#include "Vornick-core/launcher.h"
#include "packwiz/source.h"

#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

struct InstalledMod {
    std::string name, filename;
    std::string path;  // in the game folder, also of a file that is switched off: without ".disabled"
    std::string side, category;
    bool enabled = false;
    bool managed = false;          // the pack's, not the player's own
    bool missing = false;          // its file is gone, or could not be had
    std::string source = "local";  // "modrinth", "curseforge", or "local" for a file that nobody knows
    std::optional<std::string> project_id, version_id;
    std::optional<std::string> version;                       // as people know it
    std::optional<std::string> title, description, icon_url;  // only of what was just installed

    std::optional<packwiz::Source> provider() const {
        return source == "local" ? std::nullopt : std::optional<packwiz::Source>(source);
    }
    static json::Fields json_fields();
};

InstalledMod as_installed(const UserItem&);  // as long as it is on

// By name. Throws ModpackError when it cannot be told what the pack installed.
std::vector<InstalledMod> list_mods(const Launcher&, const std::string& instance_id);

}  // namespace Vornick_core
