// Installs a game version with everything it needs, and tells how to start it.
#pragma once

#include "tillvane/event.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <variant>
#include <vector>

namespace tillvane {

// The game's process, ready to start.
struct Game {
    std::filesystem::path java;
    std::filesystem::path folder;  // to run it in
    std::string main_class;
    std::vector<std::string> jvm_arguments, game_arguments;
    bool has_quick_play = false;  // whether it can be told to join a server by "--quickPlayMultiplayer"
};

}  // namespace tillvane

namespace tillvane::moj {

// Offline players have neither token, user type nor xuid.
struct Player {
    std::string uuid, name, access_token, user_type, xuid;
};

struct WindowSize {
    std::uint32_t width, height;
};

struct SystemJava {};  // an installed Java that fits the version
struct MojangJava {};  // the runtime made for the version, else the system's
// Asked for a Java of the version's major; without an answer it goes on as with MojangJava.
using FindJava = std::function<std::optional<std::filesystem::path>(std::uint32_t major)>;
using JavaChoice = std::variant<MojangJava, SystemJava, std::filesystem::path, FindJava>;

// Settings of an installation; any number of versions can be installed with them, one after another.
struct Installer {
    explicit Installer(std::string version) : version(std::move(version)) {}

    std::string version;
    std::filesystem::path versions = "versions", libraries = "libraries", assets = "assets", natives = "bin",
                          runtimes = "jvm", game_folder = ".";
    std::string launcher_name, launcher_version;
    JavaChoice java;
    Player player;
    std::optional<WindowSize> window;
    std::vector<std::string> fetch_exclusions;  // versions never looked up in Mojang's manifest
    bool strict_libraries = false;              // existing libraries are compared by SHA-1, not by size alone

    // Downloads what is missing; a version that is whole needs no network. Throws Error and base::Cancelled.
    Game install_dyn(Handler&, std::stop_token);
};

}  // namespace tillvane::moj
