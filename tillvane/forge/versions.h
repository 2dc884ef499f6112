// Which versions of Forge and NeoForge exist, which game version each is for, and which one is meant.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace tillvane::forge {

// Forge's versions read "1.20.1-47.1.0", NeoForge's "21.1.172", those for game 1.20.1 "1.20.1-47.1.106". Packs and
// players leave the game version out, see short_name().
struct Repo {
    bool neoforge = false;
    std::vector<std::string> versions;  // in the order of the repository's documents

    // Asks the maven repository; throws LoaderError, also when something else answers in its place.
    static Repo request(bool neoforge, std::stop_token = {});
};

// What a caller wants: the latest loader for a game version, or a loader version by its name. Where a game version has
// only previews, the latest of them is "stable".
struct Version {
    enum class Kind { stable, unstable, name };
    Kind kind;
    std::string text;  // the game version, or the name
};

// The version in `repo` that is meant, if there is one.
std::optional<std::string> choose_version(const Repo& repo, const Version& wanted);

// The game version that a loader version belongs to; empty when its text does not tell.
std::string game_version_of(std::string_view version, bool neoforge);

// A version as everybody but the repositories names it: "47.1.106", "10.13.4.1614".
std::string short_name(std::string_view version, std::string_view game_version);

// NeoForge's version as its repository names it, from either name.
std::string neoforge_name(const std::string& version);

// Forge for such a game fetches libraries at its start, from an address that is gone.
bool has_lost_libraries(std::string_view game_version);

struct ListedVersion {
    std::string version;  // its short name
    bool stable;
};
// Newest first by their numbers: the repositories keep no order.
std::vector<ListedVersion> versions_for_game(const Repo& repo, std::string_view game_version);

// "21.1" or "21.1.172" as numbers. Further parts are not looked at.
std::optional<std::array<std::uint16_t, 3>> parse_generic_version(std::string_view text, bool cut_at_hyphen);

// Dotted numbers as a key to compare by; missing parts are 0, parts after the fourth are not looked at.
using VersionKey = std::array<std::uint16_t, 4>;
std::optional<VersionKey> parse_version_key(std::string_view text, std::size_t required_parts = 1);

}  // namespace tillvane::forge
