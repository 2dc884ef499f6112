#include "desktop/launch.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launch/launch.h"
#include "base/cancelled.h"
#include "desktop/app_state.h"
#include "desktop/calls/launch.h"

#include <chrono>
#include <limits>
#include <memory>

namespace desktop {

namespace {

using namespace std::chrono_literals;
using namespace Vornick_core;
using Clock = std::chrono::steady_clock;

constexpr auto time_to_save = 10s;         // that a stopped game gets
constexpr auto time_after_the_game = 10s;  // in which the user's last command holds up the end of the launch

class Launch {
public:
    Launch(AppState& state, std::string id, std::optional<QuickPlay> quick_play)
        : state_(state), id_(std::move(id)), quick_play_(std::move(quick_play)),
          preparation_(state.operations.begin(id_)) {}

    void run(std::stop_token quitting) {
        quitting_ = quitting;
        read_settings();
        const ExitInfo end = prepare_and_play();
        state_.games.lock()->erase(id_);
        state_.running.lock()->erase(id_);
        preparation_.reset();
        if (quitting.stop_requested()) return;  // the game may still run

        state_.discord.game_ended(id_);
        run_last_command();
        state_.events.emit(event::launch_exited, end);
    }

private:
    void read_settings() {
        try {
            settings_ = state_.launcher.settings();
        } catch (const std::exception&) {}  // should they stay unreadable, the launch ends with the reason
        try {
            const Instance instance = state_.launcher.instances.get(id_);
            if (is_set(instance.pre_launch_command)) settings_.pre_launch_command = instance.pre_launch_command;
            if (is_set(instance.post_exit_command)) settings_.post_exit_command = instance.post_exit_command;
        } catch (const std::exception&) {}  // likewise
    }

    ExitInfo prepare_and_play() {
        const std::stop_callback on_quit(quitting_, [this] {
            preparation_->cancel();
            stop_.request_stop();
        });
        ExitInfo end{.instance_id = id_};
        try {
            run_first_command();
            end.code = play();
        } catch (const base::Cancelled&) { end.cancelled = true; } catch (const SignInNeeded& error) {
            end.error = error.what();
            end.needs_relogin = true;
        } catch (const std::exception& error) { end.error = error.what(); }
        return end;
    }

    void run_first_command() {
        if (!is_set(settings_.pre_launch_command)) return;
        base::Process command(base::shell_command(*settings_.pre_launch_command));
        if (command.wait(preparation_->stop_token())) return;
        command.kill();
        throw base::Cancelled();
    }

    void run_last_command() {
        if (!is_set(settings_.post_exit_command)) return;
        try {
            base::Process(base::shell_command(*settings_.post_exit_command)).wait_for(time_after_the_game, quitting_);
        } catch (const std::system_error&) {}  // the launch has ended all the same
    }

    std::optional<int> play() {
        const auto tell = [this](const LaunchProgress& report) { state_.events.emit(event::launch_progress, report); };
        base::Process game = launch_instance(state_.launcher, id_, quick_play_, tell, preparation_->stop_token());
        const Clock::time_point start = Clock::now();
        state_.games.lock()->insert_or_assign(id_, stop_);
        const Instance instance = change_instance([](Instance& i) { i.last_played = base::now(); });
        state_.events.emit(event::launch_started, id_);
        state_.discord.game_started(instance);

        const std::optional<int> code = wait_for_end(game);
        const auto seconds = std::chrono::floor<std::chrono::seconds>(Clock::now() - start).count();
        if (settings_.record_playtime && seconds > 0)
            change_instance([&](Instance& i) { i.playtime_seconds += static_cast<std::uint64_t>(seconds); });
        return code;
    }

    std::optional<int> wait_for_end(base::Process& game) {
        if (const auto code = game.wait(stop_.get_token())) return code;
        if (quitting_.stop_requested()) return std::nullopt;
        game.terminate();
        if (!game.wait_for(time_to_save, quitting_) && !quitting_.stop_requested()) {
            game.kill();
            game.wait();
        }
        return 1;
    }

    // The user may have edited or deleted the instance meanwhile, and plays on in either case.
    Instance change_instance(const std::function<void(Instance&)>& edit) {
        try {
            return state_.launcher.instances.change(id_, edit);
        } catch (const std::exception&) { return {.id = id_, .name = "Minecraft"}; }
    }

    AppState& state_;
    const std::string id_;
    const std::optional<QuickPlay> quick_play_;
    std::optional<Operation> preparation_;
    std::stop_source stop_;  // for the running game
    std::stop_token quitting_;
    LauncherSettings settings_;  // as they were at the start, with the instance's own commands
};

}  // namespace

json::Fields ExitInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExitInfo::instance_id>("instance_id"),
        json::required<&ExitInfo::code>("code"),
        json::required<&ExitInfo::error>("error"),
        json::required<&ExitInfo::needs_relogin>("needs_relogin"),
        json::required<&ExitInfo::cancelled>("cancelled"),
    };
    return {"ExitInfo", fields};
}

static std::runtime_error already_running(const std::string& instance_id) {
    return std::runtime_error("'" + instance_id + "' is already running");
}

void launch(AppState& state, const std::string& instance_id, std::optional<QuickPlay> quick_play) {
    if (!state.running.lock()->insert(instance_id).second) throw already_running(instance_id);
    try {
        if (state.outlived_launcher(instance_id)) throw already_running(instance_id);
        const auto launch = std::make_shared<Launch>(state, instance_id, std::move(quick_play));
        state.background.start([launch](std::stop_token quitting) { launch->run(quitting); });
    } catch (...) {
        state.running.lock()->erase(instance_id);
        throw;
    }
}

}  // namespace desktop
