// The one place that changes what is installed into an instance's game folder. Synchronisation, pack archives and the
// player's own content all go through it.
#pragma once

#include "base/file.h"
#include "base/threads.h"

#include <set>
#include <stop_token>
#include <string>
#include <string_view>

namespace packwiz {

// The right to change an instance's content; others wait for it. Fetch first and hold it briefly: nobody should wait
// for a download. Files come into place by PendingFile::commit_as, and reach the disk before a record names them.
//
// `path` names a file as the records do: relative to the game folder, with "/" between names, without ".disabled".
// Any other path throws base::UnsafePath. A file that is switched off has ".disabled" at the end of its name. Whose it
// is, PackFiles tells.
class ContentFolder {
public:
    explicit ContentFolder(base::fs::path game_folder, const std::stop_token& = {});

    static bool accepts(std::string_view path);

    base::fs::path plain(std::string_view path) const;
    base::fs::path switched_off(std::string_view path) const;
    bool has_file(std::string_view path) const;  // in plain; `path` may have the ending itself

    // Takes a file of the player's out of the way of the pack's: it stays beside it, off, under a free name. `path` may
    // have the ending itself. `needed`: names that are free only as long as others have not arrived.
    void step_aside(std::string_view path, const std::set<std::string>& needed = {}) const;

    // Only files, never folders. False when the file is still there.
    static bool remove(const base::fs::path& file);

    // Never replaces a file that is switched off already. False when it changed nothing.
    bool switch_off(std::string_view path) const;
    // Replaces the one in plain. False when there was nothing to switch on.
    bool switch_on(std::string_view path) const;

private:
    const base::fs::path game_folder_;
    const base::Turn turn_;
};

// The turn to install a pack into a game folder. Held for the whole installation, downloads included.
base::Turn installation_turn(const base::fs::path& game_folder, const std::stop_token&);

}  // namespace packwiz
