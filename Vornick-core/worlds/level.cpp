/*
 * Reads a world's name, version, times, modes and seed from "level.dat", and from the separate
 * files that take over some of them. Missing values travel as empty optionals through the small
 * helpers, so read can ask for old and new places alike and choose afterwards. Damage is caught
 * around each file, so one unreadable file does not cost what the others hold.
 */
#include "Vornick-core/worlds/level.h"

#include "Vornick-core/nbt.h"
#include "base/file.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace Vornick_core::saves {
namespace {

using nbt::Value;

template <class T>
std::optional<T> integer(const std::optional<Value>& value) {
    return value ? std::optional(value->integer<T>()) : std::nullopt;
}
std::optional<std::string> text(const std::optional<Value>& value) {
    return value ? std::optional(value->text()) : std::nullopt;
}
// Passes an empty compound on as an empty result, so lookups can be nested without a check at each
// level.
std::optional<Value> member(const std::optional<Value>& compound, const char* name) {
    return compound ? compound->members({name})[0] : std::nullopt;
}

// Turns a damaged or unreadable file into an empty result of the type that `read` returns. Other
// exceptions pass through.
template <class Read>
auto unless_damaged(Read read) -> decltype(read()) {
    try {
        return read();
    } catch (const nbt::Error&) {
    } catch (const base::FileError&) {}
    return {};
}

// The place in the list is the number the older field holds, so the order matters: "hard" gives 3.
// A missing or unknown name gives none.
std::optional<std::int8_t> difficulty_called(const std::optional<std::string>& name) {
    constexpr std::array<std::string_view, 4> names = {"peaceful", "easy", "normal", "hard"};
    const auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? std::nullopt : std::optional(static_cast<std::int8_t>(found - names.begin()));
}

// Newer games keep each player in a file of their own.
std::optional<std::int32_t> separate_player_mode(const std::filesystem::path& world, const std::string& uuid) {
    const std::string document = nbt::unpack(base::read_file(world / "players/data" / (uuid + ".dat")));
    return integer<std::int32_t>(member(nbt::parse(document), "playerGameType"));
}

LevelData read(const Value& data, const std::filesystem::path& world) {
    const auto [name, version, last_played, world_mode, player, player_id, old_hardcore, old_difficulty, settings,
                generation, old_seed] =
        data.members({"LevelName", "Version", "LastPlayed", "GameType", "Player", "singleplayer_uuid", "hardcore",
                      "Difficulty", "difficulty_settings", "WorldGenSettings", "RandomSeed"});
    LevelData level;
    level.name = text(name);
    level.version_name = text(member(version, "Name"));
    level.last_played = integer<std::int64_t>(last_played);
    auto player_mode = integer<std::int32_t>(member(player, "playerGameType"));
    // The player's file is looked for when the level itself holds no player. It has a guard of its
    // own, or a missing file would throw away the whole level.
    if (!player && player_id)
        player_mode = unless_damaged([&] { return separate_player_mode(world, player_id->uuid()); });
    const auto mode = integer<std::int32_t>(world_mode);
    level.game_mode = player_mode ? player_mode : mode;
    // Once the newer settings are there, the older fields are not asked, even if a value is
    // missing in them. Hardcore below follows the same choice.
    level.difficulty =
        settings ? difficulty_called(text(member(settings, "difficulty"))) : integer<std::int8_t>(old_difficulty);
    const auto hardcore = settings ? member(settings, "hardcore") : old_hardcore;
    level.hardcore = integer<std::int8_t>(hardcore).value_or(0) != 0;
    const auto seed = integer<std::int64_t>(member(generation, "seed"));
    const auto random_seed = integer<std::int64_t>(old_seed);
    // Tests whether a seed is there, not its value, so a seed of 0 counts.
    level.seed = seed ? seed : random_seed;
    return level;
}

// Newer games keep the seed in a file of its own, below "data" and the name of who made it.
std::optional<std::int64_t> separate_seed(const std::filesystem::path& world) {
    // The first file found decides, even when it holds no seed. The empty name stands for the
    // world's own folder.
    for (const char* folder : {"data/minecraft", "data", ""}) {
        const auto bytes = base::read_file_if_present(world / folder / "world_gen_settings.dat");
        if (!bytes) continue;
        const std::string document = nbt::unpack(*bytes);
        const Value root = nbt::parse(document);
        const auto [data, seed] = root.members({"data", "seed"});
        return integer<std::int64_t>(data ? member(data, "seed") : seed);
    }
    return std::nullopt;
}

}  // namespace

LevelData read_level(const std::filesystem::path& world) {
    LevelData level = unless_damaged([&] {
        const std::string document = nbt::unpack(base::read_file(world / "level.dat"));
        const auto data = member(nbt::parse(document), "Data");
        return data ? read(*data, world) : LevelData();
    });
    // Also tried when "level.dat" could not be read, so such a world can still have a seed.
    if (!level.seed) level.seed = unless_damaged([&] { return separate_seed(world); });
    return level;
}

}  // namespace Vornick_core::saves
