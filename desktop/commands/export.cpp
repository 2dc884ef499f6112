#include "desktop/calls/export.h"
#include "Vornick-core/export/export.h"
#include "Vornick-core/export/export_file.h"
#include "Vornick-core/export/export_tree.h"
#include "Vornick-core/export/signing_key.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"

namespace desktop {
namespace {

using packwiz::unsup::public_key_text, packwiz::unsup::sign_format;

std::string unsup_public_key(AppState& state, const call::UnsupPublicKey& args) {
    return public_key_text(Vornick_core::signing_key(state.launcher.paths, args.instance_id), sign_format(args.format));
}

std::string regenerate_unsup_key(AppState& state, const call::RegenerateUnsupKey& args) {
    return public_key_text(Vornick_core::replace_signing_key(state.launcher.paths, args.instance_id),
                           sign_format(args.format));
}

std::vector<Vornick_core::ExportConfig> list_export_configs(AppState& state, const call::ListExportConfigs& args) {
    return Vornick_core::export_configs(state.launcher.paths, args.instance_id);
}

Vornick_core::ExportConfig save_export_config(AppState& state, const call::SaveExportConfig& args) {
    return Vornick_core::save_export_config(state.launcher, args.instance_id, args.config);
}

void delete_export_config(AppState& state, const call::DeleteExportConfig& args) {
    Vornick_core::forget_export_config(state.launcher, args.instance_id, args.config_id);
}

Vornick_core::ExportTree export_tree(AppState& state, const call::ExportTree& args) {
    return Vornick_core::export_tree(state.launcher, args.instance_id, args.config_id.value_or(""));
}

Vornick_core::ExportTree change_setup(AppState& state, const call::ChangeSetup& args) {
    return Vornick_core::change_setup(state.launcher, args.instance_id, args.setup, args.changes);
}

Vornick_core::ExportTree change_shared_setup(AppState& state, const call::ChangeSharedSetup& args) {
    const std::string id = shared_setup(state.launcher.instances.get(args.instance_id));
    return change_saved_setup(state.launcher, args.instance_id, id, args.changes);
}

// One pack of an instance at a time. It goes on while the instance is played.
std::string run_export(AppState& state, Vornick_core::PackRequest request,
                       const std::optional<Vornick_core::Signing>& signing) try {
    Operation operation = state.operations.begin("export:" + request.instance_id);
    const std::stop_callback on_quit(state.background.quitting(), [&] { operation.quit(); });
    const auto report = [&](const Vornick_core::ExportProgress& progress) {
        state.events.emit(event::export_progress, progress);
    };
    return export_pack(state.launcher, std::move(request), signing, report, operation.stop_token()).string();
} catch (const Busy&) { throw std::runtime_error("this instance is being exported already"); }

std::string export_modpack(AppState& state, const call::ExportModpack& args) {
    return run_export(state,
                      {.instance_id = args.instance_id,
                       .format = Vornick_core::parse_export_format(args.format),
                       .selection = Vornick_core::default_selection(state.launcher, args.instance_id)},
                      {});
}

std::string export_modpack_selected(AppState& state, const call::ExportModpackSelected& args) {
    const bool sign = args.sign.value_or(false);
    std::optional<Vornick_core::PathSet> shown;
    if (args.shown) shown.emplace(args.shown->begin(), args.shown->end());
    return run_export(state,
                      {.instance_id = args.instance_id,
                       .format = Vornick_core::parse_export_format(args.format),
                       .selection = args.selection,
                       .meta = args.meta,
                       .unsup = args.unsup.value_or(false),
                       .shown = std::move(shown)},
                      sign ? std::optional(Vornick_core::Signing{args.sign_format.value_or("")}) : std::nullopt);
}

std::string run_export_config(AppState& state, const call::RunExportConfig& args) {
    auto [request, signing] = Vornick_core::configured_export(state.launcher, args.instance_id, args.config_id);
    return run_export(state, std::move(request), signing);
}

std::string write_export_file(AppState& state, const call::WriteExportFile& args) {
    return Vornick_core::write_export_file(state.launcher.paths, args.name, args.ext, args.contents).string();
}

}  // namespace

Commands export_commands() {
    return {unsup_public_key,  regenerate_unsup_key, list_export_configs, save_export_config, delete_export_config,
            export_tree,       change_setup,         change_shared_setup, export_modpack,     export_modpack_selected,
            run_export_config, write_export_file};
}

}  // namespace desktop
