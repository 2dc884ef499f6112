#include "desktop/calls/instances.h"
#include "Vornick-core/error.h"
#include "Vornick-core/launch/versions.h"
#include "Vornick-core/packs/featured.h"
#include "Vornick-core/packs/uninstall.h"
#include "desktop/app_state.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"
#include "desktop/commands/removal.h"
#include "desktop/launch.h"

namespace desktop {

namespace {

using Vornick_core::Instance;

Vornick_core::InUse in_use(AppState& state) {
    return [&state](const std::string& id) { return state.operations.any_on(id); };
}

std::vector<Instance> get_instances(AppState& state, const call::GetInstances&) {
    return state.launcher.instances.list().instances;
}

// Why instances are missing from the list, each with its file.
std::vector<std::string> unreadable_instances(AppState& state, const call::UnreadableInstances&) {
    return state.launcher.instances.list().unreadable;
}

Instance get_instance(AppState& state, const call::GetInstance& args) { return state.launcher.instances.get(args.id); }

Instance create_custom_instance(AppState& state, const call::CreateCustomInstance& args) {
    const auto loader = Vornick_core::parse_loader_kind(args.loader);
    const auto version = Vornick_core::choose_versions(loader, args.minecraft_version,
                                                       Vornick_core::parse_loader_version(args.loader_version),
                                                       state.launcher.paths.shared_dir() / "versions");
    return state.launcher.instances.create_custom(args.name, args.minecraft_version, loader, version);
}

void update_instance(AppState& state, const call::UpdateInstance& args) {
    state.launcher.instances.update(args.id, args.changes);
}

void delete_instance(AppState& state, const call::DeleteInstance& args) {
    state.launcher.instances.remove(args.instance_id, in_use(state), removal(args.for_good));
}

void uninstall_game(AppState& state, const call::UninstallGame& args) {
    Vornick_core::uninstall_game(state.launcher, args.instance_id, in_use(state), removal(args.for_good),
                                 [&](const packwiz::Manifest& installed) { remove_loader(state, installed); });
}

std::string import_instance_branding(AppState& state, const call::ImportInstanceBranding& args) {
    return state.launcher.instances.import_branding(args.instance_id, args.kind, args.src_path).string();
}

void set_active_instance(AppState& state, const call::SetActiveInstance& args) {
    state.launcher.change_settings(
        [&](Vornick_core::LauncherSettings& settings) { settings.selected_instance = args.instance_id; });
}

std::vector<Vornick_core::FeaturedPack> featured_packs(AppState&, const call::FeaturedPacks&) {
    return Vornick_core::featured_packs();
}

}  // namespace

Commands instance_commands() {
    return {get_instances,       unreadable_instances, get_instance,   create_custom_instance,
            update_instance,     delete_instance,      uninstall_game, import_instance_branding,
            set_active_instance, featured_packs};
}

}  // namespace desktop
