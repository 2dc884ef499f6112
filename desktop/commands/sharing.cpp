#include "desktop/calls/sharing.h"
#include "Vornick-core/export/export_file.h"
#include "Vornick-core/export/export_config.h"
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
    return Vornick_core::save_export_config(state.launcher.paths, args.instance_id, args.config);
}

void delete_export_config(AppState& state, const call::DeleteExportConfig& args) {
    Vornick_core::delete_export_config(state.launcher.paths, args.instance_id, args.config_id);
}

std::string write_export_file(AppState& state, const call::WriteExportFile& args) {
    return Vornick_core::write_export_file(state.launcher.paths, args.name, args.ext, args.contents).string();
}

}  // namespace

Commands sharing_commands() {
    return {unsup_public_key,   regenerate_unsup_key, list_export_configs,
            save_export_config, delete_export_config, write_export_file};
}

}  // namespace desktop
