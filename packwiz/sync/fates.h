// What becomes of each file that a pack brings or has brought: the rules of install.h as one function, fate_of().
// LastInstallation::location() tells whether what arrives is switched on. settlement.cpp has the rules for worlds,
// which come whole, and for mods that the player added.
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
    makes_way,   // for its next version, or since the pack has none any more
    is_players,  // stays, and the pack forgets it
};

// What is known of a file, and the fate that follows from it.
struct FileFate {
    std::string path;
    const ManagedMod* mod = nullptr;  // as the records list it; none for settings and the like

    // What the pack wants in its place: this file or its next version, which has another path; and how far that is.
    const PlannedFile* next = nullptr;
    bool is_planned = false;  // it is this file
    bool is_new = false;      // the pack had no such thing before
    PlannedFile::State state = PlannedFile::State::missing;
    bool is_damaged = false;  // the pack wants it as it was, but it is not so any more, and cannot be had again

    // What the last installation left, and where that lies now: with ".disabled" at its end when it is off.
    const FileRecord* last = nullptr;
    std::optional<std::string> lies = {};
    std::optional<std::string> made_for = {};  // another version of the game than the pack's

    Fate fate = Fate::is_missing;

    // Whether the pack has what it wants here.
    bool is_there() const {
        return is_planned && (state == PlannedFile::State::arrived || state == PlannedFile::State::current);
    }
};

// Of the plan's files, then of those that only the last installation knows. `minecraft`: the game's version from now
// on.
std::vector<FileFate> find_fates(const Installation&, const std::vector<PlannedFile>&, const LastInstallation&,
                                 const std::optional<std::string>& minecraft);

}  // namespace packwiz
