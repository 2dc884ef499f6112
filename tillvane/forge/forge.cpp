#include "tillvane/forge/forge.h"

#include "base/threads.h"
#include "tillvane/error.h"
#include "tillvane/files.h"
#include "tillvane/forge/error.h"
#include "tillvane/forge/install.h"
#include "tillvane/installed_versions.h"

#include <fmt/format.h>

#include <algorithm>
#include <variant>

namespace tillvane::forge {

namespace fs = std::filesystem;
using event::InstallReason;

static bool is_there(const fs::path& file) { return file_matches(file, {}, {}); }

// The version of the game's mappings, which the loader is told on its command line.
static std::optional<std::string> mapping_version(const std::vector<std::string>& arguments) {
    std::optional<std::string> found;
    for (std::size_t i = 0; i + 1 < arguments.size(); ++i)
        if (arguments[i] == "--fml.mcpVersion" || arguments[i] == "--fml.neoFormVersion") found = arguments[++i];
    return found;
}

// Why an installation that could be started has to be made again, if so: what an installer's programs made is in no
// list of libraries.
static std::optional<InstallReason> missing_part(const Game& game, const InstallConfig& config,
                                                 const fs::path& libraries) {
    if (config.installed_check == InstalledCheck::Skip) return std::nullopt;
    const auto has = [&](const char* classifier) {
        const auto gav = config.gav.with_classifier(classifier);
        return !gav || is_there(libraries / gav->file());
    };
    const bool patched = config.installed_check == InstalledCheck::PatchedClient;
    if (!patched && !has("client")) return InstallReason::patched_client_missing;
    if (!has("universal")) return InstallReason::universal_missing;
    if (patched) {
        const auto client = maven::Gav::make("net.neoforged", "minecraft-client-patched", config.gav.version());
        if (!is_there(libraries / client->file())) return InstallReason::patched_client_missing;
        return std::nullopt;
    }

    const auto mappings = mapping_version(game.game_arguments);
    if (!mappings) return std::nullopt;
    const auto client = [&](const std::string& version, const char* part) {
        return is_there(libraries / "net/minecraft/client" / version / fmt::format("client-{}-{}.jar", version, part));
    };
    const std::string mapped = config.game_version + "-" + *mappings;
    if (!client(mapped, "srg")) return InstallReason::srg_client_missing;
    const bool has_extra = config.installed_check == InstalledCheck::SrgAndMcpExtra
                               ? client(mapped, "extra")
                               : client(config.game_version, "extra") || client(config.game_version, "extra-stable");
    if (!has_extra) return InstallReason::extra_client_missing;
    return std::nullopt;
}

// `installed` answers what it can: a name always, the latest version only while the repository is out of reach.
static std::string choose(const Version& wanted, const Repo& installed, std::stop_token stop) {
    const bool by_name = wanted.kind == Version::Kind::name;
    if (by_name && installed.neoforge) return neoforge_name(wanted.text);
    const auto at_hand = choose_version(installed, wanted);
    if (by_name && at_hand) return *at_hand;
    const auto ask = [&](std::stop_token in_time) {
        return choose_version(Repo::request(installed.neoforge, in_time), wanted);
    };
    try {
        if (auto version = ask_or_use(at_hand, stop, ask)) return *std::move(version);
    } catch (const LoaderError&) {
        if (!by_name || !install_config(wanted.text, false)) throw;
    }
    if (!by_name) throw LatestVersionNotFound(wanted.text, wanted.kind == Version::Kind::stable);
    return wanted.text;
}

// The game, when its loader is whole; else why it is not.
static std::variant<Game, InstallReason> find_installed(moj::Installer& mojang, const InstallConfig& config,
                                                        const std::string& id, Handler& handler, std::stop_token stop) {
    mojang.version = id;
    try {
        Game game = mojang.install_dyn(handler, stop);
        if (const auto reason = missing_part(game, config, mojang.libraries)) return *reason;
        return game;
    } catch (const VersionNotFound& error) {
        if (error.version != id) throw;
        return InstallReason::version_missing;
    } catch (const DamagedDocument& error) {
        if (error.file.stem() != id) throw;
        return InstallReason::version_missing;
    } catch (const LibraryNotFound&) {
        return InstallReason::loader_library_missing;  // only the installer jar has or makes it
    }
}

static Game install(moj::Installer& mojang, const std::string& version, bool neoforge, Handler& handler,
                    std::stop_token stop) {
    const auto config = install_config(version, neoforge);
    if (!config) throw InstallerNotFound(version);
    std::error_code unknown;
    const bool has_libraries = fs::exists(mojang.game_folder / "lib", unknown);  // from better days
    if (!neoforge && has_lost_libraries(config->game_version) && !has_libraries)
        throw LibrariesLost(config->game_version);
    const std::string id = (neoforge ? "neoforge-" : "forge-") + version;
    if (!std::ranges::count(mojang.fetch_exclusions, id)) mojang.fetch_exclusions.push_back(id);

    auto found = find_installed(mojang, *config, id, handler, stop);
    if (const auto* game = std::get_if<Game>(&found)) return *game;
    // Installer jars run one at a time: they share files, and two launches may need the same loader.
    const base::Turn turn("installer jars", stop);
    found = find_installed(mojang, *config, id, handler, stop);  // another launch may have done it by now
    if (const auto* game = std::get_if<Game>(&found)) return *game;

    try_install(handler, mojang, *config, id, std::get<InstallReason>(found), stop);
    mojang.version = id;
    return mojang.install_dyn(handler, stop);
}

Game Installer::install_dyn(Handler& handler, std::stop_token stop) try {
    const Repo installed{neoforge, installed_versions(mojang.versions, neoforge ? "neoforge-" : "forge-")};
    const std::string chosen = choose(version, installed, stop);
    try {
        return install(mojang, chosen, neoforge, handler, stop);
    } catch (const InstallerUnreachable&) {
        // The list of versions may come from the cache and know a newer one than was ever installed.
        const auto fallback = choose_version(installed, version);
        if (!fallback || *fallback == chosen) throw;
        return install(mojang, *fallback, neoforge, handler, stop);
    }
} catch (...) { rethrow_as_loader_error(); }

}  // namespace tillvane::forge
