// What the last installation of a pack left, beside what is planned now.
#pragma once

#include "packwiz/sync/install.h"
#include "packwiz/sync/pack_files.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace packwiz {

class LastInstallation {
public:
    // `staging`: where the new files are, once they have arrived.
    LastInstallation(const std::vector<Planned>& plan, const Manifest&, const UserContent&, const ContentFolder&,
                     const std::optional<base::fs::path>& staging = {});

    // The last version of a planned mod, where that had another path. Else null.
    const ManagedMod* predecessor(const Planned&) const;
    // The next version of a mod of the last installation, or of one that left the pack before, switched off.
    const Planned* successor(const ManagedMod&) const;
    bool player_has(const ManagedMod&) const;
    std::set<std::string> worlds() const;  // that came with the pack, be they still there or not
    // Where the pack's last file of this path lies.
    const std::optional<std::string>& find(const std::string& path) const;
    // Where a planned file lies or belongs. It is off where its last version was, and beside the player's own version.
    std::string location(const Planned&) const;
    const FileRecord* recorded(const std::string& path) const;
    // Whether a file is off since it was made for another version of the game, not since the player wants it so.
    bool rests(const std::string& path) const;

    const Manifest& record;
    const UserContent& own;
    const ContentFolder& content;
    const PackFiles files;

private:
    using Predecessors = std::map<const Planned*, const ManagedMod*>;

    Predecessors predecessors_;
    Predecessors returning_;  // what left the pack while it was switched off
    mutable std::map<std::string, std::optional<std::string>> locations_;
};

}  // namespace packwiz
