// What the player does to single files of an instance's content. A path is an InstalledMod's.
//
// Where the pack and the player have a file of the same name, the one in plain is the player's, and the pack's is
// switched off beside it.
#pragma once

#include "Vornick-core/launcher.h"
#include "base/trash.h"

#include <string>

namespace Vornick_core {

// Does nothing when the file is gone. The pack's file, switched on, takes the place of the player's one of its name.
void set_content_enabled(const Launcher&, const std::string& instance_id, const std::string& path, bool enabled);

// Every file that is off, unless another one has its place or is the same mod. What cannot be switched on stays off.
void enable_all_content(const Launcher&, const std::string& instance_id);

// Removes one of the player's own files. What can be had again from its provider is deleted for good in any case.
void remove_content(const Launcher&, const std::string& instance_id, const std::string& path,
                    base::Removal = base::Removal::to_trash_if_possible);

// Brings the pack's content back in place of the player's versions of it.
void restore_pack_content(const Launcher&, const std::string& instance_id);

// Locking restores the pack's content as well.
void set_modpack_locked(Launcher&, const std::string& instance_id, bool locked);

}  // namespace Vornick_core
