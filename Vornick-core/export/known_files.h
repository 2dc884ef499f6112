// An instance's files as the player's choices for packs know them: by what each is told again after an update or under
// another name, and whether it stays private. This record is never published.
#pragma once

#include "base/json.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace Vornick_core {

using Signs = std::vector<std::string>;

struct KnownFile {
    Signs signs;             // its project, the mods in its jar, its digest and its name without a version
    bool there = true;       // when it was last looked for
    bool left_out = false;   // by name: it stays private, whatever becomes of the choice that said so
    bool in_doubt = false;   // it may be private: the player is asked before it is published
    bool published = false;  // in the pack that the instance shares

    static json::Fields json_fields();
    bool operator==(const KnownFile&) const = default;
};

// By the names that choices have for files: their paths, without ".disabled".
using KnownFiles = std::map<std::string, KnownFile>;

struct SeenFile {
    Signs signs;
    bool is_on = true;
};

// "mods/lamps" for "mods/lamps-1.2.jar", as a sign. Empty for files that are no content, such as settings.
std::string name_sign(const std::string& name);

// Whether two files are the same one as far as their signs tell. A name counts only when the other has left its place.
bool is_same(const Signs&, const Signs& other, bool by_name);

// Brings the record up to date. A new file is as private as the one that it was or is a copy of. Where a private one is
// gone and nothing tells what became of it, new files of its kind are in doubt, and so is what comes into a folder of
// which all is private.
void look_again(KnownFiles&, const std::map<std::string, SeenFile>& seen,
                const std::function<bool(const std::string& name)>& exists);

}  // namespace Vornick_core
