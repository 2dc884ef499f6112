#include "desktop/launch.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launch/play.h"
#include "Vornick-core/packs/modpack.h"
#include "desktop/calls/launch.h"
#include "desktop/run_operation.h"

namespace desktop {

json::Fields ExitInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExitInfo::instance_id>("instance_id"),
        json::required<&ExitInfo::code>("code"),
        json::required<&ExitInfo::error>("error"),
        json::sparse<&ExitInfo::error_code>("error_code"),
        json::required<&ExitInfo::needs_relogin>("needs_relogin"),
        json::required<&ExitInfo::cancelled>("cancelled"),
    };
    return {"ExitInfo", fields};
}

namespace {

using Vornick_core::Play;

// `play` is play() or, for a game that runs already, play_on(): all but the last argument.
void start(AppState& state, const std::string& id, bool runs_already,
           std::function<std::optional<int>(const Play&)> play) {
    if (!state.games.lock()->try_emplace(id).second) throw std::runtime_error("'" + id + "' is already running");
    const auto forget = [&state, id] { state.games.lock()->erase(id); };
    const auto work = [=, &state](Operation& operation, ExitInfo& end) {
        const Game ends{std::stop_source(), std::stop_source()};
        Play game;
        game.on_progress = relay(state, event::launch_progress);
        game.on_started = [&](const Vornick_core::Instance& instance) {
            state.games.lock()->insert_or_assign(id, ends);
            operation.let_go();
            if (!runs_already) state.events.emit(event::launch_started, id);
            state.discord.game_started(instance);
        };
        game.on_ended = [&] {
            forget();
            operation.end();  // from here on it can be launched again
            state.discord.game_ended(id);
        };
        game.cancel = operation.stop_token();
        game.stop = ends.stop.get_token();
        game.kill = ends.kill.get_token();
        game.quitting = state.background.quitting();
        end.code = play(game);
    };
    try {
        run_operation<ExitInfo>(state, id, event::launch_exited, work);
    } catch (...) {
        forget();
        throw;
    }
}

}  // namespace

void launch(AppState& state, const std::string& id, std::optional<Vornick_core::QuickPlay> quick_play) {
    start(state, id, false, [=, &state](const Play& game) { return play(state.launcher, id, quick_play, game); });
}

void remove_loader(AppState& state, const packwiz::Manifest& installed) {
    const auto games = state.games.lock();  // so that none begins meanwhile; a loader's folder holds a few files
    if (!games->empty()) throw Vornick_core::ModpackError("the loader may be in use: close all games first");
    Vornick_core::remove_loader(state.launcher, installed);
}

void follow_running_games(AppState& state) {
    for (const auto& [id, process] : Vornick_core::find_games(state.launcher.paths)) {
        const auto play = [&state, id = id, process = process](const Play& game) {
            return play_on(state.launcher, id, process, game);
        };
        try {
            start(state, id, true, play);
        } catch (const std::system_error&) {}  // no further thread: the game goes on by itself
    }
}

}  // namespace desktop
