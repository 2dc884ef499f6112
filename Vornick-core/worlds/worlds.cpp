/*
 * Finds the worlds in a saves folder, describes each from its "level.dat" and its files, and
 * deletes them. A folder name from outside has to pass valid_world_folder before it becomes part
 * of a path. Listing leaves out what it cannot read, while check_world and delete_world throw on a
 * bad name.
 */
#include "Vornick-core/worlds/worlds.h"

#include "Vornick-core/error.h"
#include "Vornick-core/removal.h"
#include "Vornick-core/worlds/level.h"
#include "base/text.h"
#include "base/trash.h"

#include <algorithm>

namespace Vornick_core::saves {
namespace {

// Counts by the same rule as list_datapacks but reads no index and no sizes. A missing folder
// counts as 0.
std::uint64_t count_datapacks(const fs::path& world) {
    std::uint64_t count = 0;
    std::error_code error;
    for (fs::directory_iterator entry(world / "datapacks", error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        count += !name.starts_with('.') && base::is_utf8(name);
    }
    return count;
}

WorldInfo describe(const fs::path& world) {
    const LevelData level = read_level(world);
    WorldInfo info;
    info.folder = world.filename().string();
    // A name that is missing or empty gives way to the folder's name.
    info.name = level.name.value_or("").empty() ? info.folder : *level.name;
    std::error_code ignored;
    info.icon = fs::exists(world / "icon.png", ignored);
    info.last_played = level.last_played.value_or(0);
    // -1 stands for not known, since 0 is a real mode; the same holds for the difficulty below.
    info.game_mode = level.game_mode.value_or(-1);
    info.hardcore = level.hardcore;
    info.difficulty = level.difficulty.value_or(-1);
    info.version_name = level.version_name;
    info.size_bytes = dir_size(world);
    info.datapack_count = count_datapacks(world);
    info.seed = level.seed;
    // A seed can lie beyond 2^53, where a reader that keeps JSON numbers as doubles loses digits.
    // The text keeps them all.
    if (level.seed) info.seed_text = std::to_string(*level.seed);
    return info;
}

}  // namespace

json::Fields WorldInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&WorldInfo::folder>("folder"),
        json::required<&WorldInfo::name>("name"),
        json::required<&WorldInfo::icon>("icon"),
        json::required<&WorldInfo::last_played>("last_played"),
        json::required<&WorldInfo::game_mode>("game_mode"),
        json::required<&WorldInfo::hardcore>("hardcore"),
        json::required<&WorldInfo::difficulty>("difficulty"),
        json::required<&WorldInfo::version_name>("version_name"),
        json::required<&WorldInfo::size_bytes>("size_bytes"),
        json::required<&WorldInfo::datapack_count>("datapack_count"),
        json::required<&WorldInfo::seed>("seed"),
        json::required<&WorldInfo::starred>("starred"),
        json::required<&WorldInfo::seed_text>("seed_text"),
    };
    return {"WorldInfo", fields};
}

bool valid_world_folder(std::string_view name) {
    // The length is given because the last character is a NUL, at which a view made from the bare
    // literal would end.
    constexpr std::string_view separators_and_nul("/\\\0", 3);
    // ".." is refused anywhere, so "a..b" is no valid name either, though it would not lead out of
    // the folder.
    return !name.empty() && name != "." && name.find("..") == name.npos &&
           name.find_first_of(separators_and_nul) == name.npos;
}

void check_world(const fs::path& saves, const std::string& folder) {
    if (!valid_world_folder(folder)) throw ModpackError("invalid world folder");
    std::error_code error;
    // A folder that cannot be looked at counts as not found too.
    if (!fs::is_directory(saves / folder, error)) throw ModpackError("world not found");
}

std::vector<WorldInfo> list_worlds(const fs::path& saves) {
    std::vector<WorldInfo> worlds;
    std::error_code error;
    for (fs::directory_iterator entry(saves, error), end; !error && entry != end; entry.increment(error)) {
        // Kept apart from `error`, which ends the loop: trouble with one entry must not hide the
        // worlds after it.
        std::error_code gone;
        const fs::path& world = entry->path();
        if (entry->is_directory(gone) && fs::exists(world / "level.dat", gone) &&
            base::is_utf8(world.filename().string()))
            worlds.push_back(describe(world));
    }
    // The last played comes first. Worlds without a known time have 0 and sink to the end, and
    // equal times keep the order of the folder.
    std::ranges::stable_sort(worlds, std::greater(), &WorldInfo::last_played);
    return worlds;
}

// A bad name and a missing icon give the same empty answer, so callers need no handler for a bad
// name.
std::optional<fs::path> world_icon(const fs::path& saves, std::string_view folder) {
    if (!valid_world_folder(folder)) return std::nullopt;
    fs::path icon = saves / folder / "icon.png";
    std::error_code ignored;
    if (!fs::exists(icon, ignored)) return std::nullopt;
    return icon;
}

void delete_world(const Paths& paths, const std::string& instance_id, const std::string& folder, base::Removal how) {
    if (!valid_world_folder(folder)) throw ModpackError("invalid world folder");
    const fs::path world = paths.instance_saves_dir(instance_id) / folder;
    std::error_code error;
    // A world that is not there is passed over without an error. The folder is deleted for good
    // when it did not go to the trash.
    if (fs::is_directory(world, error) && !base::move_to_trash(world, how)) delete_folder(paths, world);
}

}  // namespace Vornick_core::saves
