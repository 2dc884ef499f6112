// What becomes of each file that a pack brings or has brought: the rules of install.h as one function, fate_of().
// Worlds come whole: settlement.cpp.
#pragma once

#include "packwiz/sync/last_installation.h"
#include "packwiz/sync/planned_files.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace packwiz {

enum class Fate : std::uint8_t {
    is_missing,  // nothing is there, nor can it be had
    arrives,
    stays,       // as it lies, on or off
    rests,       // stays, but is switched off until its next version comes: the game would not start with it
    returns,     // from such a rest
    makes_way,   // for its next version, or leaves with the pack's last one
    is_players,  // stays, and the pack forgets it
};

struct FileFate {
    std::string path;

    // What the pack wants in its place: this file or its next version, which has another path. Its number in the plan,
    // and how far it is.
    std::optional<std::size_t> next = {};
    bool is_planned = false;  // it is this file
    bool is_new = false;      // the pack had no such thing before
    PlannedFile::State state = PlannedFile::State::missing;

    // What the last installation left, and where that lies now: with ".disabled" at its end when it is off.
    const FileRecord* last = nullptr;
    const ManagedMod* mod = nullptr;           // of a file that is not planned
    std::optional<std::string> made_for = {};  // a version of the game that is not the pack's one any more
    std::optional<std::string> lies = {};

    Fate fate = Fate::is_missing;

    bool is_there() const { return state == PlannedFile::State::arrived || state == PlannedFile::State::current; }
};

// Of the plan's files, then of those that only the last installation knows. `minecraft`: the game's version from now
// on.
std::vector<FileFate> find_fates(const Installation&, const std::vector<Planned>&, const std::vector<PlannedFile>&,
                                 const LastInstallation&, const std::optional<std::string>& minecraft);

}  // namespace packwiz
