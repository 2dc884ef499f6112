// Brings a game folder to what a pack wants, however often it is interrupted: the part that all kinds of packs share.
#pragma once

#include "base/download.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/progress.h"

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
    std::optional<ManagedMod> content;  // how the record lists it
};

struct Installation {
    base::fs::path game_folder, manifest_path;
    std::size_t workers = 16;
    bool force = false;  // fetch again what seems to be right
    // Gets a file for `target` without putting it there. On several threads at once. What it throws is the file's
    // reason to fail.
    std::function<http::IncomingFile::Finished(const Planned&, const base::fs::path& target, const std::stop_token&)>
        fetch;
};

// Fetches what is missing or has another digest than in the `old` record, removes what left the pack, and writes the
// new record, which begins as `record`: files that it names already are left alone. A file that could not be fetched fails nothing: the record names it, and the
// next installation tries again. Of two files with one path the later counts. Throws base::Cancelled, with the record
// telling how far it came, and IoError. Needs the installation_turn.
Manifest install(const Installation&, const std::vector<Planned>& plan, const Manifest& old, Manifest record,
                 const OnSyncProgress&, const std::stop_token&);

}  // namespace packwiz
