#include "desktop/app_state.h"
#include "desktop/calls/running.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

void cancel_op(AppState& state, const call::CancelOp& args) { state.operations.cancel(args.instance_id); }

std::vector<std::string> get_running(AppState& state, const call::GetRunning&) {
    const auto running = state.running.lock();
    return {running->begin(), running->end()};
}

}  // namespace

Commands running_commands() { return {cancel_op, get_running}; }

}  // namespace desktop
