// What the player chose of a pack's optional parts and flavours, from one version of the pack to the next.
#pragma once

#include "packwiz/format/metafile.h"
#include "packwiz/sync/manifest.h"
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
    std::string id;                  // which may change with every version
    std::vector<std::string> signs;  // see signs_of()
    bool optional = false;
    bool suggested = false;  // wanted, unless the player decides
};

struct ChosenParts {
    std::vector<bool> wanted, installed;  // in the order of the parts
    std::vector<PartAnswer> answers;      // for the record
};

// Which of the optional parts the player wants: what they chose, in whatever version of the pack. What nobody asked
// them about is wanted when the pack suggests it, or when it is installed already.
struct PartChoice {
    std::optional<std::set<std::string>> ids;  // as Manifest::wanted_parts() has them; none: never asked
    const Manifest& last;
    UserContent own = {};  // also counts as installed, where another launcher had installed the pack

    // Takes all parts, the required ones included: what was chosen of these counts again once they are optional.
    ChosenParts among(const std::vector<Part>&) const;
};

struct ChosenFlavors {
    std::set<std::string> ids;
    std::vector<PartAnswer> answers;
    std::map<std::string, std::string> names;  // as the record has them
};

// One flavour of each group. Without a choice, or where the chosen one is gone, it is the one whose files are
// installed, else the group's default, else its first. `chosen`: ids, as Manifest::flavors has them. `files`: by
// metafile.
ChosenFlavors choose_flavors(const unsup::Resolution&, const std::map<std::string, ManagedMod>& files,
                             const std::set<std::string>& chosen, const Manifest& last);

// What a file shares with the same one of other versions: its project, its places, its names without versions.
std::vector<std::string> signs_of(const ManagedMod&);

// The file that a metafile stands for. `metafile`: its path in the pack.
ManagedMod content_of(const model::MetaFile&, const std::string& metafile);

}  // namespace packwiz
