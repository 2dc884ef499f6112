#include "desktop/calls/running.h"
#include "desktop/app_state.h"
#include "desktop/calls/launch.h"
#include "desktop/commands/all.h"
#include "desktop/launch.h"

namespace desktop {

namespace {

void launch(AppState& state, const call::Launch& args) { launch(state, args.instance_id, args.quick_play); }

// Has no effect on a game that has not started yet. The second time it no longer waits for the game to save.
void stop(AppState& state, const call::Stop& args) {
    Game game;
    {
        auto games = state.games.lock();
        if (const auto found = games->find(args.instance_id); found != games->end()) game = found->second;
    }
    if (!game.stop.request_stop()) game.kill.request_stop();
}

// The pack of an instance may be exported or published beside what else is done with it.
void cancel_op(AppState& state, const call::CancelOp& args) {
    for (const char* work : {"", "export:", "publish:"})
        if (const std::string key = work + args.instance_id; state.operations.under_way(key))
            return state.operations.cancel(key);
}

std::vector<std::string> get_running(AppState& state, const call::GetRunning&) {
    std::vector<std::string> out;
    const auto games = state.games.lock();
    for (const auto& [id, game] : *games) out.push_back(id);
    return out;
}

}  // namespace

Commands running_commands() { return {launch, stop, cancel_op, get_running}; }

}  // namespace desktop
