#include "desktop/app_state.h"
#include "desktop/calls/app.h"
#include "desktop/commands/all.h"
#include "desktop/window/backdrop.h"
#include "desktop/window/main_thread.h"

namespace desktop {

namespace {

using Vornick_core::LauncherSettings;

LauncherSettings get_settings(AppState& state, const call::GetSettings&) { return state.launcher.settings_for_page(); }

void save_settings(AppState& state, const call::SaveSettings& args) {
    const LauncherSettings settings = state.launcher.save_settings(args.changes);
    state.discord.allow(settings.discord_rpc);
    on_main_thread([theme = settings.theme] { paint_backdrop(theme); });
}

LauncherSettings default_settings(AppState&, const call::DefaultSettings&) { return {}; }

std::uint64_t cache_size(AppState& state, const call::CacheSize&) { return state.launcher.cache_size(); }

std::uint64_t clear_cache(AppState& state, const call::ClearCache&) { return state.launcher.clear_cache(); }

}  // namespace

Commands settings_commands() {
    return {get_settings, save_settings, default_settings, cache_size, clear_cache};
}

}  // namespace desktop
