// The end of an installation. Everything lies on the disk by then and only has to move into place. The moves are
// written down before the first one, so that whoever finds them after a kill can finish them without any network: a
// game folder holds one version of a pack or the other, never a mixture.
#pragma once

#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/manifest.h"

#include <functional>
#include <set>
#include <stop_token>
#include <string>
#include <vector>

namespace packwiz {

// What a pack's installation works on.
struct InstallPlace {
    base::fs::path game_folder;
    base::fs::path record;  // "packwiz.json"

    base::fs::path user_content() const { return record.parent_path() / "user_content.json"; }
    base::fs::path staging() const { return record.parent_path() / "installing"; }  // for what is not in place yet
    base::fs::path stopped() const { return record.parent_path() / "stopped.json"; }
};

// Brings whatever else depends on the installed versions up to date. Called before the installation counts as finished,
// and perhaps again after a kill.
using OnInstalled = std::function<void(const Manifest& before, const Manifest& installed)>;

// Locations are paths in the game folder, with ".disabled" where the file is off.
struct Arrival {
    std::string path, location;
    std::string staged;        // where it waits, as seen from the staging folder
    bool takes_place = false;  // of a file of the player's, which steps aside
    bool overwrites = false;   // what the player made of a file, which goes to the trash

    static json::Fields json_fields();
};

struct Departure {
    std::string path, location;
    std::string successor;    // stays without it; a path, or empty
    bool is_changed = false;  // by the player: it is only switched off

    static json::Fields json_fields();
};

struct ArrivingWorld {
    std::string folder;  // "saves/Hut"
    std::vector<Arrival> files;

    static json::Fields json_fields();
};

// Of a file that stays.
struct Switch {
    std::string path;
    bool on = false;

    static json::Fields json_fields();
};

struct Transaction {
    Manifest before, after;
    std::vector<Arrival> arriving;
    std::vector<Departure> leaving;
    std::vector<Switch> switched;
    std::vector<ArrivingWorld> worlds;
    std::vector<std::string> disowned;  // paths in the record of the player's content that are the pack's from now on

    static json::Fields json_fields();
};

// Writes the moves down and makes them; answers the record of what is installed then, which also tells what could not
// have its name. Throws base::FileError where folders cannot be changed, before anything has: so the last version stays
// as it is. Throws it and what `on_installed` throws later, too: then finish_interrupted() has to go on.
Manifest carry_out(Transaction, const InstallPlace&, const ContentFolder&, const OnInstalled&);

// Finishes an installation that was killed among its moves. Does nothing when there is none. Needs the
// installation_turn.
void finish_interrupted(const InstallPlace&, const OnInstalled&, const std::stop_token& = {});
bool is_interrupted(const InstallPlace&);  // without a turn

}  // namespace packwiz
