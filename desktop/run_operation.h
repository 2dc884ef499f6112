// What every long operation that a command starts has in common.
#pragma once

#include "Vornick-core/error.h"
#include "Vornick-core/launch/launch_progress.h"
#include "base/cancelled.h"
#include "desktop/app_state.h"

#include <functional>
#include <memory>
#include <string>
#include <utility>

namespace desktop {

// Starts `work` on a thread of its own and returns. `key` is an instance id or a key of its own, such as "__install__";
// throws Busy when a launch or another operation has it. cancel_op cancels the operation, and so does the launcher's
// end.
//
// The page hears `done` exactly once, last of all and when the key is free again. Its payload, a record with `error`,
// `error_code` and `cancelled`, tells how the work ended; `work` fills in the rest, such as the instance that it has
// made.
//
//     run_operation<ModpackDone>(
//         state, args.instance_id, event::modpack_done, [&state](Operation& operation, ModpackDone&) {
//             Vornick_core::sync_from_shared(state.launcher, operation.key(), relay(state, event::modpack_progress),
//                                            operation.stop_token());
//         });
template <class Done>
void run_operation(AppState& state, const std::string& key, const Event<Done>& done,
                   std::function<void(Operation&, Done&)> work) {
    struct Begun {
        Operation operation;
    };
    const std::shared_ptr<Begun> begun(new Begun{state.operations.begin(key)});
    state.background.start([&state, begun, done, work = std::move(work)](std::stop_token quitting) {
        Operation& operation = begun->operation;
        const std::stop_callback on_quit(quitting, [&] { operation.quit(); });
        Done end;
        if constexpr (requires { end.instance_id; }) end.instance_id = operation.key();
        try {
            work(operation, end);
        } catch (const base::Cancelled&) { end.cancelled = true; } catch (const std::exception& error) {
            end.error = error.what();
            if (const auto code = base::error_code(error); !code.empty()) end.error_code = code;
            if constexpr (requires { end.needs_relogin; })
                end.needs_relogin = dynamic_cast<const Vornick_core::SignInNeeded*>(&error);
        }
        operation.end();
        state.events.emit(done, end);
    });
}

// Passes progress on to the page.
inline Vornick_core::OnProgress relay(AppState& state, const Event<Vornick_core::LaunchProgress>& event) {
    return [&state, event](const Vornick_core::LaunchProgress& report) { state.events.emit(event, report); };
}

}  // namespace desktop
