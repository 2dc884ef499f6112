// A game from the click to its end, with all that happens around it: the user's own commands before and after, and the
// time played.
#pragma once

#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/launch/quick_play.h"
#include "Vornick-core/launcher.h"
#include "base/process.h"

#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

// Who is told about a game, and who may end it. All functions are called on the thread that plays.
struct Play {
    OnProgress on_progress;
    std::function<void(const Instance&)> on_started;
    std::function<void()> on_ended;  // or has not started; the user's last command is still to come

    std::stop_token cancel;    // before the game runs
    std::stop_token stop;      // while it runs: it may save first, for as long as `time_to_save`
    std::stop_token kill;      // once it was stopped: it may save no more
    std::stop_token quitting;  // the launcher ends: the game goes on, and nothing more is done about it

    std::chrono::milliseconds time_to_save = std::chrono::minutes(1);  // a world with many mods takes long
};

// The game's exit code; 1 when it was stopped, none when it outlives the launcher. Throws like launch_instance().
std::optional<int> play(Launcher&, const std::string& instance_id, const std::optional<QuickPlay>&, const Play&);

// The games that an earlier launcher has left running, by instance id.
std::map<std::string, pid_t> find_games(const Paths&);
// Goes on where that launcher has ended. The exit code of a game that is not its own child remains unknown: none.
std::optional<int> play_on(Launcher&, const std::string& instance_id, pid_t game, const Play&);

}  // namespace Vornick_core
