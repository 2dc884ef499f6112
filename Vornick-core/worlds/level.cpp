#include "Vornick-core/worlds/level.h"

#include "Vornick-core/nbt.h"
#include "base/file.h"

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
std::optional<Value> member(const std::optional<Value>& compound, const char* name) {
    return compound ? compound->members({name})[0] : std::nullopt;
}

LevelData read(const Value& data) {
    const auto [name, version, last_played, world_mode, player, hardcore, difficulty, generation, old_seed] =
        data.members({"LevelName", "Version", "LastPlayed", "GameType", "Player", "hardcore", "Difficulty",
                      "WorldGenSettings", "RandomSeed"});
    LevelData level;
    level.name = text(name);
    level.version_name = text(member(version, "Name"));
    level.last_played = integer<std::int64_t>(last_played);
    const auto player_mode = integer<std::int32_t>(member(player, "playerGameType"));
    const auto mode = integer<std::int32_t>(world_mode);
    level.game_mode = player_mode ? player_mode : mode;
    level.difficulty = integer<std::int8_t>(difficulty);
    level.hardcore = integer<std::int8_t>(hardcore).value_or(0) != 0;
    const auto seed = integer<std::int64_t>(member(generation, "seed"));
    const auto random_seed = integer<std::int64_t>(old_seed);
    level.seed = seed ? seed : random_seed;
    return level;
}

// Newer games keep the seed in a file of its own, below "data" and the name of who made it.
std::optional<std::int64_t> separate_seed(const std::filesystem::path& world) {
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

template <class Read>
auto unless_damaged(Read read) -> decltype(read()) {
    try {
        return read();
    } catch (const nbt::Error&) {
    } catch (const base::FileError&) {}
    return {};
}

}  // namespace

LevelData read_level(const std::filesystem::path& world) {
    LevelData level = unless_damaged([&] {
        const std::string document = nbt::unpack(base::read_file(world / "level.dat"));
        const auto data = member(nbt::parse(document), "Data");
        return data ? read(*data) : LevelData();
    });
    if (!level.seed) level.seed = unless_damaged([&] { return separate_seed(world); });
    return level;
}

}  // namespace Vornick_core::saves
