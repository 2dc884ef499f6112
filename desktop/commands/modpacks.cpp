#include "desktop/calls/modpacks.h"
#include "Vornick-core/error.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/branches.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"
#include "desktop/launch.h"
#include "desktop/run_operation.h"

namespace desktop {
namespace {

using Vornick_core::Instance;
using Vornick_core::SyncMode;

Vornick_core::PackwizShare resolve_packwiz_share(AppState&, const call::ResolvePackwizShare& args) {
    return Vornick_core::resolve_share(args.input);
}

std::vector<Vornick_core::PackBranch> list_packwiz_branches(AppState&, const call::ListPackwizBranches& args) {
    return Vornick_core::pack_branches(args.repo);
}

std::string extract_packwiz_pack(AppState& state, const call::ExtractPackwizPack& args) {
    return Vornick_core::extract_packwiz_pack(state.launcher.paths, args.path);
}

std::vector<Vornick_core::OptionalComponent> inspect_packwiz(AppState& state, const call::InspectPackwiz& args) {
    return Vornick_core::optional_components(state.launcher.pack_installer(), args.url);
}

std::vector<packwiz::unsup::FlavorGroup> inspect_packwiz_flavors(AppState& state,
                                                                 const call::InspectPackwizFlavors& args) {
    const packwiz::Installer installer = state.launcher.pack_installer();
    if (!args.instance_id) return Vornick_core::flavor_groups(installer, args.url);
    const Instance instance = state.launcher.instances.get(*args.instance_id);
    return Vornick_core::flavor_groups(installer, Vornick_core::sync_options(state.launcher, instance));
}

std::vector<std::string> inspect_packwiz_jvm_args(AppState& state, const call::InspectPackwizJvmArgs& args) {
    return Vornick_core::suggested_jvm_args(state.launcher.pack_installer(), args.url);
}

Instance create_packwiz_instance(AppState& state, const call::CreatePackwizInstance& args) {
    return Vornick_core::create_packwiz_instance(state.launcher,
                                                 {args.name, args.url, args.optional, args.unsup.value_or(false),
                                                  args.flavors.value_or(std::vector<std::string>()), args.public_key,
                                                  args.meta.value_or(Vornick_core::PackInstallMeta())});
}

Instance switch_packwiz_branch(AppState& state, const call::SwitchPackwizBranch& args) {
    const Operation operation = state.operations.begin(args.id);  // not while its game runs
    return Vornick_core::switch_packwiz_pack(state.launcher, args.id, args.url);
}

Instance set_packwiz_flavors(AppState& state, const call::SetPackwizFlavors& args) {
    return Vornick_core::set_packwiz_flavors(state.launcher, args.id, args.flavors);
}

Vornick_core::ModpackStatus modpack_status(AppState& state, const call::ModpackStatus& args) {
    return Vornick_core::modpack_status(state.launcher, args.instance_id, {});
}

void start_sync(AppState& state, const std::string& instance_id, SyncMode mode) {
    run_operation<ModpackDone>(
        state, instance_id, event::modpack_done, [&state, mode](Operation& operation, ModpackDone&) {
            Vornick_core::sync_modpack(state.launcher, operation.key(), mode, relay(state, event::modpack_progress),
                                       operation.stop_token());
        });
}

void sync_modpack(AppState& state, const call::SyncModpack& args) {
    start_sync(state, args.instance_id, args.go_on.value_or(false) ? SyncMode::go_on : SyncMode::update);
}

void repair_modpack(AppState& state, const call::RepairModpack& args) {
    start_sync(state, args.instance_id, SyncMode::repair);
}

void reinstall_modpack(AppState& state, const call::ReinstallModpack& args) {
    start_sync(state, args.instance_id, SyncMode::reinstall);
}

void reinstall_loader(AppState& state, const call::ReinstallLoader& args) {
    remove_loader(state, Vornick_core::installed_pack(state.launcher, args.instance_id));
}

}  // namespace

Commands modpack_commands() {
    return {resolve_packwiz_share,
            list_packwiz_branches,
            extract_packwiz_pack,
            inspect_packwiz,
            inspect_packwiz_flavors,
            inspect_packwiz_jvm_args,
            create_packwiz_instance,
            switch_packwiz_branch,
            set_packwiz_flavors,
            modpack_status,
            sync_modpack,
            repair_modpack,
            reinstall_modpack,
            reinstall_loader};
}

}  // namespace desktop
