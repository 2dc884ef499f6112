// What is written down of an instance's content: by the pack's installation and of the player's own.
#pragma once

#include "Vornick-core/content/content_ids.h"
#include "Vornick-core/content/user_content.h"
#include "Vornick-core/launcher.h"
#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/manifest.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// A project at its provider.
struct ProjectRef {
    packwiz::Source provider;
    std::string id;

    auto operator<=>(const ProjectRef&) const = default;
};

ProjectRef project_of(const UserItem&);  // without an id when there is none

template <class Item>
bool is_of(const Item& item, const ProjectRef& project) {
    const ContentIds ids = ids_of(item);
    return ids.provider == project.provider && ids.project_id == project.id;
}

struct ContentRecords {
    std::vector<packwiz::ManagedMod> pack;
    std::vector<UserItem> own;

    bool pack_lists(std::string_view path) const;
    bool pack_has(const ProjectRef&) const;
    bool is_own(std::string_view path) const;
    bool has_own(const ProjectRef&) const;
    // Whether there is the file that the item tells of. One that is off at a path of the pack is the pack's.
    bool is_there(const packwiz::ContentFolder&, const UserItem&) const;
    void drop_missing(const packwiz::ContentFolder&);
    // Throws when the path is that of another project's file. The other provider's version of the same is no other.
    void check_path(const std::string& path, const ProjectRef&, const std::string& title) const;
};

// What cannot be read is empty.
ContentRecords content_records(const Launcher&, const std::string& instance_id);

// Whether the file, the player's at this path, can be had again from Modrinth or CurseForge.
bool can_be_fetched(const packwiz::ContentFolder&, const ContentRecords&, const std::string& path,
                    const std::string& location);

// Moves the player's file at this path out of the way unless it can be fetched: to the trash, or beside its place,
// switched off, where there is none. `location` has ".disabled" where the file is off.
void keep_own(const packwiz::ContentFolder&, const ContentRecords&, const std::string& path,
              const std::string& location);

// As remove_own(), for what makes way for another version: what cannot be fetched is kept.
bool replace_own(const packwiz::ContentFolder&, const ContentRecords&, const std::string& path);

// Removes the player's file, on or off, and leaves the pack's one of the same name. False when it is still there, and
// errno tells why.
bool remove_own(const packwiz::ContentFolder&, const ContentRecords&, const std::string& path);

enum class Gone { stay_off, come_on };  // what was off and is no longer there, when the pack brings it again

// After a change to the pack's files. Where the player has a build of their own in place of one, only the record tells
// that it is off. `switched_off`: paths.
void record_choices(const Launcher&, const std::string& instance_id, const packwiz::ContentFolder&, Gone,
                    const std::set<std::string>& switched_off = {});

// A locked instance follows its pack: what the pack brought stays as it is. So does one that cannot be read.
bool is_modpack_locked(const Launcher&, const std::string& instance_id);

}  // namespace Vornick_core
