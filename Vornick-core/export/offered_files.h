// The files of an instance that a pack may have, and the signs by which choices know them again.
#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/export/file_tree.h"
#include "Vornick-core/export/known_files.h"
#include "Vornick-core/launcher.h"

#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

struct OfferedFile {
    std::string name;  // by which choices call it: its path when it is on
    FoundFile found;
    std::optional<InstalledMod> mod;  // where it is content that is on
    bool is_on = true;

    bool has_provider() const { return mod && mod->provider(); }
};

// As list_mods(), which takes mods for unknown files when the player's list is damaged: a pack would carry them all.
// Throws ModpackError then.
std::vector<InstalledMod> content_for_pack(const Launcher&, const std::string& instance_id);

// Content that is on, and what lies in chosen and usual folders.
std::vector<OfferedFile> find_files(const fs::path& game_folder, const std::vector<InstalledMod>& installed,
                                    std::vector<std::string> chosen);

SeenFile see(const OfferedFile&, const KnownFiles&);

// The files of content that a provider knows, which are not offered a second time.
PathSet files_of_content(const std::vector<InstalledMod>&);

}  // namespace Vornick_core
