// The flavours of a pack: what the player can choose from, and which metafiles a choice installs.
#pragma once

#include "packwiz/format/metafile.h"
#include "packwiz/unsup/unsup_toml.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

namespace packwiz::unsup {

struct FlavorChoice {
    std::string id, name;
    std::optional<std::string> description;
    bool chosen = false;  // unless the player decides: "default" in JSON

    static json::Fields json_fields();
};

struct FlavorGroup {
    std::string id, name;
    std::optional<std::string> description;
    std::string side;
    std::vector<FlavorChoice> choices;
    std::string metafile = {};  // an optional one, for which the group was made: to have it is the first choice

    static json::Fields json_fields();
};

// What flavours need to know of a metafile.
struct MetafileRef {
    MetafileRef(std::string path, const model::MetaFile&);

    std::string path;  // as the pack's index has it
    std::string name, side;
    std::optional<std::string> description;
    bool optional = false;
    bool chosen = false;
};

struct Resolution {
    std::vector<FlavorGroup> groups;
    // By a metafile's path: the flavours that install it.
    std::unordered_map<std::string, std::vector<std::string>> flavors;

    const std::vector<std::string>& flavors_of(const std::string& path) const;  // none when it is not there
};

// Optional metafiles that no flavour names become groups of their own, with the choices "On" and "Off".
Resolution resolve(const UnsupToml&, const std::vector<MetafileRef>& in_order_of_the_index);

bool keep_metafile(const std::vector<std::string>& flavors, const std::set<std::string>& chosen);

// The text of an unsup.toml with these groups, and the flavours of metafiles by "/" and their path. Which choices the
// player begins with cannot be said there.
std::string render_unsup_toml(const std::vector<FlavorGroup>&,
                              const std::map<std::string, std::vector<std::string>>& flavors);

}  // namespace packwiz::unsup
