// Brings a game folder to what a pack wants: the part that all kinds of packs share, and the one place that decides
// what belongs to the pack and what to the player.
//
// - A world comes once, whole, and is the player's from then on: nothing writes or deletes it again.
// - What the player changed, and the game's own settings, are never deleted; nor are files that the pack preserves.
//   What the pack has to write over goes to the trash or, where there is none, steps aside. What differs from the bytes
//   as they were installed, or cannot be told, is the player's.
// - A mod that the player switched off stays off in its next version, whatever that is called.
// - A mod is there once. One that the player added makes way when the pack brings it; files that cannot be had again
//   stay beside it, switched off.
// - The game folder changes only once everything has arrived, and then at one go (transaction.h). Where the disk
//   refuses, all stays as it was.
// - Only what is gone may be missing: its server says so (404, 410), has another whole file than the pack's digest
//   tells, or was never named. It is on record, leaves its last version where it is, and is tried again each time.
// - All else may come back: servers that cannot be reached, fail or refuse, and pages or parts in place of the file.
//   Then an installed pack stays whole in its version, and a first installation unfinished; late_files.h tells what
//   they wait for.
// - So that one dead server locks nobody out, a file counts as gone once it has failed for a day while most of the
//   pack's mods could be had. A missing CurseForge key never counts so, and no update takes a mod away like that: the
//   installed version can be played.
// - An installed pack does not move on either while most of its new version's mods are gone, since its author may still
//   be uploading them, nor while its server has documents of two versions.
#pragma once

#include "base/download.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/progress.h"
#include "packwiz/sync/transaction.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace packwiz {

// A file that the pack wants in the game folder.
struct Planned {
    std::string path;  // one that ContentFolder accepts
    std::string url;
    std::string hash, hash_format;
    bool preserve = false;              // a file that is there already stays as it is
    bool unchanged = false;             // nothing says that it is another one than last time; it may have no digest
    std::optional<ManagedMod> content;  // how the record lists it
};

struct Installation {
    InstallPlace place;
    std::size_t workers = 16;
    bool force = false;            // fetch again what seems to be right
    bool replace_players = false;  // also what is the player's by now, except for worlds and what they added
    bool check_mods = false;       // by their bytes, not by the record

    // Gets a file for `target` without putting it there. On several threads at once. What it throws is the file's
    // reason to fail.
    std::function<http::IncomingFile::Finished(const Planned&, const base::fs::path& target, const std::stop_token&)>
        fetch;
    // Whether the pack's source still answers. Asked when files have failed: without a connection, what is installed
    // stays as it is.
    std::function<bool()> source_answers;
    OnInstalled on_installed;
};

// What the last installation recorded, after finishing it if it was killed. A damaged record is set aside and counts as
// none: what lies in the folder is then compared with the pack. Needs the installation_turn.
Manifest last_installation(const InstallPlace&, const OnInstalled&, const std::stop_token&);

// Of mods that the pack names, but its source does not have: what is installed of them stays, and on the new record,
// unless the plan has their successors.
void keep_installed(const std::vector<const ManagedMod*>& mods, const std::vector<Planned>& plan, const Manifest& old,
                    const InstallPlace&, Manifest& record, const std::stop_token&);

// Installs the plan over the `old` record and answers the new one. That begins as `record`: what it names already is
// left alone, and what has failed already is what the pack's source lacks. Of two files with one path the later counts.
// Throws base::Cancelled, NetworkError when files are missing that may come back, and Error when the disk refuses what
// arrives; nothing has changed then, and what has arrived is kept for the next time. Also throws IoError. Needs the
// installation_turn.
Manifest install(const Installation&, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress&, const std::stop_token&);

}  // namespace packwiz
