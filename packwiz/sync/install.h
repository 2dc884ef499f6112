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
// - missing.h decides what becomes of an installation that lacks something.
//
// fates.h applies these rules to each file, settlement.h makes moves and a record of the fates.
#pragma once

#include "base/download.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/progress.h"
#include "packwiz/sync/transaction.h"

#include <cstddef>
#include <exception>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace packwiz {

// Why something that the pack names cannot be had.
struct Missing {
    explicit Missing(std::string why, std::string_view error_code = {}) : reason(std::move(why)), code(error_code) {}
    explicit Missing(const std::exception&);

    std::string reason;
    std::string_view code = {};
    bool is_gone = true;  // else it may come back
    std::string old_etag = {};
};

// A file that the pack wants in the game folder.
struct Planned {
    std::string path;  // one that ContentFolder accepts
    std::string url;
    std::string hash, hash_format;
    bool preserve = false;              // a file that is there already stays as it is
    bool unchanged = false;             // nothing says that it is another one than last time; it may have no digest
    std::optional<ManagedMod> content;  // how the record lists it
    std::optional<Missing> missing;     // known before: the pack does not even tell which file it is
};

struct Installation {
    InstallPlace place;
    std::size_t workers = 16;
    std::string curseforge_key = {};
    bool force = false;            // fetch again what seems to be right
    bool replace_players = false;  // also what is the player's by now, except for worlds and what they added
    bool check_mods = false;       // by their bytes, not by the record
    bool goes_on = false;          // without what the player was told of when the last attempt stopped
    std::string doubt = {};        // why the pack may not be whole on its server, or empty

    // Gets a file for `target` without putting it there. On several threads at once. What it throws is the file's
    // reason to fail.
    std::function<http::IncomingFile::Finished(const Planned&, const base::fs::path& target, const std::stop_token&)>
        fetch;
    OnInstalled on_installed;
};

// What the last installation recorded, after finishing it if it was killed. A damaged record is set aside and counts as
// none: what lies in the folder is then compared with the pack. Needs the installation_turn.
Manifest last_installation(const InstallPlace&, const OnInstalled&, const std::stop_token&);

// Installs the plan over the `old` record and answers the new one, which begins as `record`. Of two files with one path
// the later counts. Throws base::Cancelled, NetworkError when something is missing that may come back, and Error when
// the disk refuses what arrives; nothing has changed then, and what has arrived is kept for the next time. Also throws
// IoError. Needs the installation_turn.
Manifest install(const Installation&, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress&, const std::stop_token&);

}  // namespace packwiz
