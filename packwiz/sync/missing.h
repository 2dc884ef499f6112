// Decides what becomes of an installation that cannot have all that its pack names, documents and files alike. The last
// version of a missing mod stays in its place. Where the game's version changes, it is off until its next one comes:
// the game would not start with it.
//
// The installation stops where
// - it would switch off a mod that the player plays with, whatever the reason;
// - most of the pack's mods are gone at once, or its documents are of different versions;
// - something else may come back, and the installed version is not played without it already.
//
// Nothing changes then, what has arrived is kept, and the player decides: they try again, or go on without what they
// were told of. Not while most of the mods are merely out of reach: after an outage that would leave a game without
// any.
//
// All else that is missing is left out and told. Gone is what its server says so of (404, 410) or has as another whole
// file than the pack's digest tells, and what was never named.
#pragma once

#include "packwiz/sync/fates.h"

#include <stop_token>
#include <string>
#include <vector>

namespace packwiz {

// "stopped.json": why the last installation has stopped. There is none after a successful one.
struct Stopped {
    std::string version, index_hash;    // of the pack, as the manifest has them
    std::vector<FileFailure> failures;  // what the player is told of
    bool can_go_on = false;             // without it
    // What it was, and is again when the player goes on: see Installation and Manifest.
    bool force = false, replace_players = false, shared_copy = false;

    static json::Fields json_fields();

    static Stopped load(const InstallPlace&);  // one that cannot be read counts as none
};

// How the player and the record are told of it.
FileFailure failure_of(const PlannedFile&);  // that is missing

// Rewords why CurseForge has refused files. Asks it once whether it wants a key. Throws base::Cancelled.
void find_out_about_key(std::vector<PlannedFile>&, const std::string& curseforge_key, const std::stop_token&);

// Returns when the installation can go on. Else puts on record why not, and throws NetworkError. `record`: of the new
// version.
void check_missing(const Installation&, const std::vector<PlannedFile>&, const std::vector<FileFate>&,
                   const Manifest& old, const Manifest& record);

// Whether another attempt may bring these. Asks each server once, for a few seconds: somebody waits to play.
bool may_be_back(const std::vector<FileFailure>&, const std::string& curseforge_key, const std::stop_token&);

}  // namespace packwiz
