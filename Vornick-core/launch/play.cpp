#include "Vornick-core/launch/play.h"

#include "Vornick-core/launch/crash_reports.h"
#include "Vornick-core/launch/launch.h"
#include "Vornick-core/servers/play_report.h"
#include "base/cancelled.h"

#include <chrono>

#include <signal.h>

namespace Vornick_core {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto time_after_the_game = 10s;  // in which the user's last command holds up the end

// As they are before the first command runs, with the instance's own commands in place of the general ones.
LauncherSettings settings_for(const Launcher& launcher, const std::string& instance_id) {
    LauncherSettings settings;
    try {
        settings = launcher.settings();
    } catch (const std::exception&) {}  // should they stay unreadable, the launch ends with the reason
    try {
        const Instance instance = launcher.instances.get(instance_id);
        if (is_set(instance.pre_launch_command)) settings.pre_launch_command = instance.pre_launch_command;
        if (is_set(instance.post_exit_command)) settings.post_exit_command = instance.post_exit_command;
    } catch (const std::exception&) {}  // likewise
    return settings;
}

void run_first_command(const std::optional<std::string>& text, const std::stop_token& cancel) {
    if (!is_set(text)) return;
    base::Process command(base::shell_command(*text));
    if (command.wait(cancel)) return;
    command.kill();
    throw base::Cancelled();
}

void run_last_command(const std::optional<std::string>& text, const std::stop_token& quitting) {
    if (!is_set(text)) return;
    try {
        base::Process(base::shell_command(*text)).wait_for(time_after_the_game, quitting);
    } catch (const std::system_error&) {}  // the game has ended all the same
}

// Signals the game's Java alone: a browser that the player has opened from the game goes on. False when there is none.
bool signal_java(const fs::path& folder, int signal) {
    std::error_code error;
    const fs::path real = fs::canonical(folder, error);
    bool found = false;
    for (const base::Running& java : base::find_running("java"))
        if (java.folder == real && ::kill(java.id, signal) == 0) found = true;
    return found;
}

std::optional<int> wait_for_end(const fs::path& folder, base::Process& game, const Play& play) {
    std::stop_source stopped, given_up;
    const std::stop_callback on_stop(play.stop, [&] { stopped.request_stop(); });
    const std::stop_callback on_kill(play.kill, [&] { given_up.request_stop(); });
    const std::stop_callback on_quit(play.quitting, [&] {
        stopped.request_stop();
        given_up.request_stop();
    });
    if (const auto code = game.wait(stopped.get_token())) return code;
    if (play.quitting.stop_requested()) return std::nullopt;
    if (!signal_java(folder, SIGTERM)) game.terminate();
    if (!game.wait_for(play.time_to_save, given_up.get_token()) && !play.quitting.stop_requested()) {
        // A script around it may go on.
        if (!signal_java(folder, SIGKILL) || !game.wait_for(1s)) game.kill();
        game.wait();
    }
    return 1;
}

// The user may have edited or deleted the instance meanwhile, and plays on in either case.
Instance change_instance(Launcher& launcher, const std::string& id, const std::function<void(Instance&)>& edit) {
    try {
        return launcher.instances.change(id, edit);
    } catch (const std::exception&) { return {.id = id, .name = "Minecraft"}; }
}

std::optional<int> follow(Launcher& launcher, const Instance& instance, base::Process& game, bool record_playtime,
                          const Play& play) {
    const Clock::time_point start = Clock::now();
    const std::optional<int> code = wait_for_end(launcher.paths.instance_game_dir(instance.id), game, play);
    const auto seconds = std::chrono::floor<std::chrono::seconds>(Clock::now() - start).count();
    if (record_playtime && seconds > 0)
        change_instance(launcher, instance.id,
                        [&](Instance& i) { i.playtime_seconds += static_cast<std::uint64_t>(seconds); });
    if (code) hide_tokens_in_reports(launcher.paths, instance);
    return code;
}

// Runs `game`, then tells of its end, however that came.
template <class Game>
std::optional<int> and_after(const LauncherSettings& settings, const Play& play, Game game) {
    const auto end = [&] {
        if (play.quitting.stop_requested()) return;  // the game may still run
        play.on_ended();
        run_last_command(settings.post_exit_command, play.quitting);
    };
    std::optional<int> code;
    try {
        code = game();
    } catch (...) {
        end();
        throw;
    }
    end();
    return code;
}

}  // namespace

std::optional<int> play(Launcher& launcher, const std::string& id, const std::optional<QuickPlay>& quick_play,
                        const Play& play) {
    const LauncherSettings settings = settings_for(launcher, id);
    return and_after(settings, play, [&] {
        run_first_command(settings.pre_launch_command, play.cancel);
        StartedGame game = launch_instance(launcher, id, quick_play, play.on_progress, play.cancel);
        const Instance instance = change_instance(launcher, id, [&](Instance& i) { i.last_played = game.at; });
        play.on_started(instance);
        const std::jthread report = modrinth_plays::report_modrinth_server_play(instance, game.player);
        return follow(launcher, instance, game.process, settings.record_playtime, play);
    });
}

std::map<std::string, pid_t> find_games(const Paths& paths) {
    std::map<std::string, pid_t> out;
    std::error_code error;
    const fs::path instances = fs::canonical(paths.instances_dir(), error);
    if (error) return out;
    for (const base::Running& java : base::find_running("java")) {
        const std::string id = java.folder.parent_path().filename();
        if (java.folder == instances / id / "minecraft") out.emplace(id, java.id);
    }
    return out;
}

std::optional<int> play_on(Launcher& launcher, const std::string& id, pid_t pid, const Play& play) {
    const LauncherSettings settings = settings_for(launcher, id);
    return and_after(settings, play, [&]() -> std::optional<int> {
        base::Process game(pid);
        const Instance instance = change_instance(launcher, id, [](Instance&) {});
        play.on_started(instance);
        const std::optional<int> code = follow(launcher, instance, game, settings.record_playtime, play);
        return code == -1 ? std::nullopt : code;
    });
}

}  // namespace Vornick_core
