// By what a file is known again in another version of a pack, or of an instance, whatever it is called there.
#pragma once

#include "base/file.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/user_content.h"

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace packwiz {

// A project at its provider, a place in the pack or the game folder, a name without its version.
using Signs = std::vector<std::string>;

Signs signs_of(const ManagedMod&);
Signs signs_of(const UserItem&);
Signs signs_in(const base::fs::path& jar);  // the names in the ids of its mods; none where it cannot be read

// Finds for each of some files the one of others that it is most like.
class Likeness {
public:
    explicit Likeness(std::vector<Signs> files);

    // One of the others, by a number of the caller's. It belongs to none but those that are most like it; of two for
    // one file the earlier stays. False when there is no such file any more.
    bool add(std::size_t other, const Signs&);

    struct Match {
        std::size_t other = 0;
        int score = 0;  // none: no match
    };
    std::vector<Match> matches;  // in the order of the files

private:
    const std::vector<Signs> files_;
    std::unordered_map<std::string_view, std::vector<std::size_t>> by_sign_;
};

}  // namespace packwiz
