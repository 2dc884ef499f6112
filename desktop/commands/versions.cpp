#include "Vornick-core/launch/versions.h"
#include "desktop/app_state.h"
#include "desktop/calls/app.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

std::vector<Vornick_core::McVersion> minecraft_versions(AppState&, const call::MinecraftVersions& args) {
    return Vornick_core::minecraft_versions(args.include_snapshots);
}

std::vector<Vornick_core::LoaderVersionInfo> loader_versions(AppState&, const call::LoaderVersions& args) {
    return Vornick_core::loader_versions(Vornick_core::parse_loader_kind(args.loader), args.minecraft_version);
}

std::vector<std::string> supported_loaders(AppState&, const call::SupportedLoaders& args) {
    return Vornick_core::supported_loaders(args.minecraft_version);
}

}  // namespace

Commands version_commands() { return {minecraft_versions, loader_versions, supported_loaders}; }

}  // namespace desktop
