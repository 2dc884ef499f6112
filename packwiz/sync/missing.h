// Decides what becomes of an installation that cannot have all that its pack names, documents and files alike:
//
// - What is gone is left out and told: its server says so (404, 410), has another whole file than the pack's digest
//   tells, or was never named. The last version of a mod stays in its place. Where the game's version changes, it is
//   switched off until its next one comes: the game would not start with it.
// - All else stops the installation, and so does a pack most of whose mods are gone at once. Nothing changes, what has
//   arrived is kept, and the player decides: they try again, or go on without what they were told of. Not while most
//   of the mods are merely out of reach: after an outage that would leave a game without any.
// - What the installed version is played without holds up no later one.
#pragma once

#include "packwiz/sync/settlement.h"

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
FileFailure failure_of(const Planned&, const Missing&);

// Returns when the installation can go on. Else puts on record why not, and throws NetworkError. `files`: how far each
// of the plan is. `record`: of the new version. Throws base::Cancelled, too.
void check_missing(const Installation&, const std::vector<Planned>& plan, std::vector<PlannedFile>& files,
                   const Manifest& old, const Manifest& record, const std::stop_token&);

// Whether another attempt may bring these. Asks each server once, for a few seconds: somebody waits to play.
bool may_be_back(const std::vector<FileFailure>&, const std::string& curseforge_key, const std::stop_token&);

}  // namespace packwiz
