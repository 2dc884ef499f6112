/*
 * Carries out the page's calls on an instance's worlds, their backups, datapacks and stars. The
 * functions resolve paths from the launcher's state and leave the work on disk to Vornick_core.
 * Deleting, backing up and exporting a world begin an operation under that world's key, so they
 * exclude one another, while installing a datapack holds the content key of the whole instance. An
 * exception thrown on the way ends up as the error text that the page gets. The functions reach
 * the dispatcher through the list in world_commands.
 */
#include "Vornick-core/worlds/worlds.h"
#include "Vornick-core/error.h"
#include "Vornick-core/worlds/backups.h"
#include "Vornick-core/worlds/datapack_install.h"
#include "Vornick-core/worlds/datapacks.h"
#include "Vornick-core/worlds/stars.h"
#include "desktop/app_state.h"
#include "desktop/calls/worlds.h"
#include "desktop/commands/all.h"
#include "desktop/commands/removal.h"

#include <algorithm>

namespace desktop {

namespace saves = Vornick_core::saves;

namespace {

std::filesystem::path saves_dir(const AppState& state, const std::string& instance_id) {
    return state.launcher.paths.instance_saves_dir(instance_id);
}

std::vector<saves::WorldInfo> list_worlds(AppState& state, const call::ListWorlds& args) {
    const auto starred = Vornick_core::stars::load(state.launcher.paths, args.instance_id).worlds;
    auto worlds = saves::list_worlds(saves_dir(state, args.instance_id));
    // Stars are kept apart from the worlds and are matched by folder name, not by the name the
    // world displays.
    for (saves::WorldInfo& world : worlds) world.starred = std::ranges::count(starred, world.folder) > 0;
    return worlds;
}

std::optional<std::string> world_icon(AppState& state, const call::WorldIcon& args) {
    return saves::world_icon(saves_dir(state, args.instance_id), args.folder);
}

// A world has one at a time: what is deleted while it is packed would be missing in the archive.
Operation work_on_world(AppState& state, const std::string& instance_id, const std::string& world) {
    // Only Busy is put into words for the user; anything else that begin throws passes through as
    // it is.
    try {
        return state.operations.begin(world_key(instance_id, world));
    } catch (const Busy&) { throw std::runtime_error("this world is being backed up or exported"); }
}

void delete_world(AppState& state, const call::DeleteWorld& args) {
    // Held until the function returns, so no backup or export of this world can begin halfway. The
    // instance's id is a separate key: while a game runs under "a", this line succeeds and the
    // next one throws InstanceInUse.
    const Operation deletion = work_on_world(state, args.instance_id, args.folder);
    if (state.operations.under_way(args.instance_id)) throw Vornick_core::InstanceInUse(args.instance_id);
    saves::delete_world(state.launcher.paths, args.instance_id, args.folder, removal(args.for_good));
}

// Packing a large world takes minutes: cancel_op ends it by the world's own key.
template <class Pack>
auto pack(AppState& state, const std::string& instance_id, const std::string& world, Pack pack_world) {
    Operation operation = work_on_world(state, instance_id, world);
    // If quitting was requested before, the callback runs right here. It is declared after the
    // operation that it refers to, so it is destroyed first, and its destructor waits for a
    // callback still running on another thread.
    const std::stop_callback on_quit(state.background.quitting(), [&] { operation.quit(); });
    return pack_world(state.launcher.paths, instance_id, world, operation.stop_token());
}

std::string backup_world(AppState& state, const call::BackupWorld& args) {
    return pack(state, args.instance_id, args.world, saves::backup_world);
}

std::string export_world(AppState& state, const call::ExportWorld& args) {
    return pack(state, args.instance_id, args.world, saves::export_world);
}

std::vector<saves::WorldBackup> list_world_backups(AppState& state, const call::ListWorldBackups& args) {
    return saves::list_backups(state.launcher.paths, args.instance_id);
}

std::vector<saves::DatapackInfo> list_datapacks(AppState& state, const call::ListDatapacks& args) {
    return saves::list_datapacks(saves_dir(state, args.instance_id),
                                 state.launcher.paths.datapacks_index(args.instance_id), args.world);
}

std::string install_datapack(AppState& state, const call::InstallDatapack& args) {
    // One installation at a time for each instance, whichever world it is for. Busy is not
    // reworded here as it is for worlds.
    const Operation operation = state.operations.begin(content_key(args.instance_id));
    return saves::install_datapack(state.launcher, args.instance_id, args.world, args.source, args.project_id,
                                   args.version_id, state.background.quitting());
}

void set_datapack_enabled(AppState& state, const call::SetDatapackEnabled& args) {
    saves::set_datapack_enabled(saves_dir(state, args.instance_id), args.world, args.filename, args.enabled);
}

void remove_datapack(AppState& state, const call::RemoveDatapack& args) {
    saves::remove_datapack(saves_dir(state, args.instance_id), args.world, args.filename,
                           state.launcher.paths.datapacks_index(args.instance_id), removal(args.for_good));
}

bool toggle_star(AppState& state, const call::ToggleStar& args) {
    return Vornick_core::stars::toggle(state.launcher.paths, args.instance_id, args.kind, args.key);
}

}  // namespace

// Each function turns into a Command that takes its name and mode from the type of the second
// argument. The order is free, as the dispatcher sorts by name, but a function left out is
// answered with "not found".
Commands world_commands() {
    return {list_worlds,    world_icon,       delete_world,         backup_world,    export_world, list_world_backups,
            list_datapacks, install_datapack, set_datapack_enabled, remove_datapack, toggle_star};
}

}  // namespace desktop
