#include "Vornick-core/launch/launch.h"

#include "Vornick-core/accounts/player.h"
#include "Vornick-core/content/arriving.h"
#include "Vornick-core/error.h"
#include "Vornick-core/launch/game.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/servers/address.h"
#include "base/cancelled.h"

#include <algorithm>
#include <cstdlib>

#include <unistd.h>

namespace Vornick_core {
namespace {

// The game inherits the user's environment, not what steers the launcher.
std::map<std::string, std::optional<std::string>> hidden_variables() {
    std::map<std::string, std::optional<std::string>> out = {{"VORNICK_SERVICES", std::nullopt}};
    for (char** variable = environ; *variable; ++variable)
        if (const std::string_view text = *variable; text.starts_with("DYLD_"))
            out[std::string(text.substr(0, text.find('=')))] = std::nullopt;
    return out;
}

void append(std::vector<std::string>& to, const std::vector<std::string>& from) {
    to.insert(to.end(), from.begin(), from.end());
}

// Games from before 1.20 join a server by its place alone, and do not look that up themselves.
std::vector<std::string> arguments_to_join(const std::optional<QuickPlay>& quick_play, const tillvane::Game& game,
                                           const std::stop_token& stop) {
    if (!quick_play) return {};
    if (const auto* world = std::get_if<QuickPlayWorld>(&*quick_play))
        return {"--quickPlaySingleplayer", world->folder};
    const std::string& address = std::get<QuickPlayServer>(*quick_play).ip;
    if (game.has_quick_play) return {"--quickPlayMultiplayer", address};
    const ServerAddress server = find_server(address, stop);
    return {"--server", server.host, "--port", std::to_string(server.port)};
}

// Since version 9 Java reads arguments from a file, too. A script in its place gets them itself: nobody knows what it
// does with them.
bool reads_argument_files(const fs::path& java_libraries) {
    std::error_code error;
    return fs::is_regular_file(java_libraries / "modules", error);
}

std::string argument_file(const std::vector<std::string>& arguments) {
    std::string out;
    for (const std::string& argument : arguments) {
        out += '"';
        for (const char c : argument) {
            if (c == '\\' || c == '"' || c == '\n' || c == '\r') out += '\\';
            out += c == '\n' ? 'n' : c == '\r' ? 'r' : c;
        }
        out += "\"\n";
    }
    return out;
}

base::Command command_line(const Instance& instance, const LauncherSettings& settings, const tillvane::Game& game,
                           const std::vector<std::string>& joining) {
    const auto megabytes = [](std::uint32_t count) { return std::to_string(count) + "M"; };
    const std::uint32_t most = instance.max_memory_mb.value_or(settings.default_max_memory_mb);
    const std::uint32_t least = instance.min_memory_mb.value_or(settings.default_min_memory_mb);
    std::vector<std::string> line = {
        game.java.string(),
        "-Xmx" + megabytes(most),
        "-Xms" + megabytes(std::min(least, most)),  // Java refuses to start with more
        "-Dambrelupdater.skip=true",
        "-Djdk.attach.allowAttachSelf=true",
    };
    append(line, instance.extra_jvm_args);
    append(line, game.jvm_arguments);
    base::Command command{std::move(line), game.folder, hidden_variables()};

    std::vector<std::string> rest = {game.main_class};
    append(rest, game.game_arguments);
    append(rest, joining);
    std::error_code unknown;
    const fs::path libraries = fs::canonical(game.java, unknown).parent_path().parent_path() / "lib";
    if (reads_argument_files(libraries)) {  // the session's token is among them, and other users can read command lines
        std::erase(command.arguments, "--disable-@files");  // of the player's own; this one is read all the same
        command.private_file = argument_file(rest);
        command.arguments.push_back("@/proc/self/fd/0");
        // Where these name another Java first, it starts itself anew, with all that it has read on its command line.
        if (const char* others = std::getenv("LD_LIBRARY_PATH"); others && *others)
            command.environment["LD_LIBRARY_PATH"] = (libraries / "server").string() + ':' + others;
    } else append(command.arguments, rest);
    return command;
}

// The last log stays until the game has started. A log that cannot be written keeps nobody from playing.
base::Process start(const base::Command& command) {
    const fs::path file = command.folder / "logs" / "game_output.log";
    std::optional<base::PendingFile> log;
    try {
        base::create_folders(file.parent_path());
        log.emplace(file);
    } catch (const base::FileError&) {}
    try {
        if (!log) return base::Process(command, base::Process::Output::drop);
        base::Process game(command, log->descriptor());
        try {
            log->commit(base::Flush::no);
        } catch (const base::FileError&) {}
        return game;
    } catch (const std::system_error& error) {
        throw LaunchError("failed to spawn game process: " + error.code().message(), "no-java");
    }
}

}  // namespace

StartedGame launch_instance(Launcher& launcher, const std::string& instance_id,
                            const std::optional<QuickPlay>& quick_play, const OnProgress& progress,
                            std::stop_token stop) {
    const tillvane::moj::Player player = find_player(launcher.accounts, launcher.instances.get(instance_id), stop);
    const LauncherSettings settings = launcher.settings();
    launcher.paths.ensure_base();

    wait_for_content(launcher, instance_id, progress, stop);
    update_before_launch(launcher, instance_id, progress, stop);
    const Instance instance = launcher.instances.get(instance_id);
    const tillvane::Game game = install_game(launcher.paths, instance, settings, player, progress, stop);
    const std::vector<std::string> joining = arguments_to_join(quick_play, game, stop);
    wait_for_content(launcher, instance_id, progress, stop);  // the player may have gone on adding some
    progress({instance.id, LaunchStage::launching, "Starting Minecraft"});
    base::throw_if_cancelled(stop);
    const base::Instant now = base::now();
    StartedGame started{start(command_line(instance, settings, game, joining)), now, player};
    progress({instance.id, LaunchStage::running, "Minecraft is running"});
    return started;
}

}  // namespace Vornick_core
