// What the player chose of a pack's optional parts and flavours, from one version of the pack to the next. Only what
// they decided is kept. All else follows the pack, but for what is installed: that stays when it becomes optional.
#pragma once

#include "packwiz/format/metafile.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/signs.h"
#include "packwiz/sync/user_content.h"
#include "packwiz/unsup/flavors.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace packwiz {

// A file of one version of a pack.
struct Part {
    std::string id;  // which may change with every version
    Signs signs;
    bool optional = false;
    bool suggested = false;  // wanted, unless the player decides
};

struct LastVersion {
    const Manifest& record;
    base::fs::path game_folder;
    UserContent own = {};  // also counts as installed, where another launcher had installed the pack
};

struct ChosenParts {
    std::vector<bool> wanted;         // in the order of the parts
    std::vector<PartAnswer> answers;  // for the record
};

// Which of the optional parts the player wants.
struct PartChoice {
    std::optional<std::set<std::string>> ids;  // as Manifest::wanted_parts() has them; none: never asked
    LastVersion last;

    // Takes all parts, the required ones included: what was chosen of these counts again once they are optional.
    ChosenParts among(const std::vector<Part>&) const;
};

struct ChosenFlavors {
    std::set<std::string> ids;                  // one or more of each group
    std::vector<std::string> decided;           // those of them that the player chose, for the record
    std::map<std::string, std::string> groups;  // of the decided ones, for the record
    std::vector<PartAnswer> answers;            // for the record
};

// `files`: by metafile. `chosen`: ids, as Manifest::flavors has them, or what the player has chosen since. Where a
// group or its flavours have other ids than in the last version, its files tell which one was meant.
ChosenFlavors choose_flavors(const unsup::Resolution&, const std::map<std::string, ManagedMod>& files,
                             const std::set<std::string>& chosen, const LastVersion&);

// The file that a metafile stands for. `metafile`: its path in the pack.
ManagedMod content_of(const model::MetaFile&, const std::string& metafile);

}  // namespace packwiz
