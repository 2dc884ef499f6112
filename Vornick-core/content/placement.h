// Bringing the player's own content into an instance, once it is on the disk.
#pragma once

#include "Vornick-core/content/records.h"
#include "base/file.h"

#include <string>
#include <vector>

namespace Vornick_core {

struct NewContent {
    enum class As {
        wanted,      // replaces what there is of its project, the pack's version too
        dependency,  // only if nothing provides it meanwhile
        update,      // only if the player still has it, else nothing comes; stays off when the old version was
    };
    UserItem item;
    base::PendingFile file;  // beside its place
    As as = As::wanted;
};

// Throws when there is no such instance, or no more: nothing may be left in its place.
void check_instance(const Launcher&, const std::string& instance_id);

// Throws when the pack brought the project, or the file, and is locked.
void check_lock(const Launcher&, const std::string& instance_id, const ContentRecords&, const ProjectRef&,
                const std::string& path = "");

// Brings all of it into place, what the first one requires before it, and answers which were needed. Throws CoreError.
std::vector<UserItem> place(const Launcher&, const std::string& instance_id, std::vector<NewContent>);

// Goes on where the launcher was killed while it placed content. Does nothing when there is none. Throws CoreError.
void finish_placement(const Launcher&, const std::string& instance_id, const std::stop_token& = {});

}  // namespace Vornick_core
