// The mods, resource packs and shader packs of an instance. What the providers offer stands in providers.cpp.
#include "desktop/calls/content.h"
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/content/installed.h"
#include "desktop/app_state.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"
#include "desktop/commands/removal.h"

namespace desktop {

namespace {

// Tells the page that an instance has other content now, however the change ended.
struct ChangeOfContent {
    AppState& state;
    const std::string& instance_id;
    const Operation operation = state.operations.begin(content_key(instance_id));

    ~ChangeOfContent() { state.events.emit(event::content_changed, instance_id); }
};

std::vector<Vornick_core::InstalledMod> list_mods(AppState& state, const call::ListMods& args) {
    return Vornick_core::list_mods(state.launcher, args.instance_id);
}

std::vector<Vornick_core::BlockedMod> blocked_content(AppState& state, const call::BlockedContent& args) {
    return Vornick_core::blocked_content(state.launcher, args.instance_id,
                                         {args.project_id, args.project_type, args.source, args.version_id},
                                         state.background.quitting());
}

Vornick_core::ContentUpdates content_updates(AppState& state, const call::ContentUpdates& args) {
    return Vornick_core::content_updates(state.launcher, args.instance_id, state.background.quitting());
}

Vornick_core::InstallResult install_content(AppState& state, const call::InstallContent& args) {
    const ChangeOfContent change{state, args.instance_id};
    return Vornick_core::install_content(state.launcher, args.instance_id,
                                         {.project_id = args.project_id,
                                          .project_type = args.project_type,
                                          .source = args.source,
                                          .manual_files = as_map(args.manual_mods)},
                                         state.background.quitting());
}

Vornick_core::InstallResult install_content_version(AppState& state, const call::InstallContentVersion& args) {
    const ChangeOfContent change{state, args.instance_id};
    return Vornick_core::install_content(
        state.launcher, args.instance_id,
        {args.project_id, args.project_type, args.source, args.version_id, as_map(args.manual_mods)},
        state.background.quitting());
}

Vornick_core::UpdateResult update_all_content(AppState& state, const call::UpdateAllContent& args) {
    const ChangeOfContent change{state, args.instance_id};
    return Vornick_core::update_content(state.launcher, args.instance_id, {}, {}, state.background.quitting());
}

Vornick_core::UpdateResult update_selected_content(AppState& state, const call::UpdateSelectedContent& args) {
    const ChangeOfContent change{state, args.instance_id};
    return Vornick_core::update_content(state.launcher, args.instance_id, std::set(args.keys.begin(), args.keys.end()),
                                        as_map(args.manual_mods), state.background.quitting());
}

void set_content_enabled(AppState& state, const call::SetContentEnabled& args) {
    const ChangeOfContent change{state, args.instance_id};
    Vornick_core::set_content_enabled(state.launcher, args.instance_id, args.path, args.enabled);
}

void remove_content(AppState& state, const call::RemoveContent& args) {
    const ChangeOfContent change{state, args.instance_id};
    Vornick_core::remove_content(state.launcher, args.instance_id, args.path, removal(args.for_good));
}

void set_modpack_locked(AppState& state, const call::SetModpackLocked& args) {
    const ChangeOfContent change{state, args.instance_id};
    Vornick_core::set_modpack_locked(state.launcher, args.instance_id, args.locked);
}

}  // namespace

Commands content_commands() {
    return {blocked_content,    content_updates,         list_mods,           install_content, install_content_version,
            update_all_content, update_selected_content, set_content_enabled, remove_content,  set_modpack_locked};
}

}  // namespace desktop
