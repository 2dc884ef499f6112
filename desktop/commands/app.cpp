#include "desktop/calls/app.h"
#include "Vornick-core/packs/news.h"
#include "Vornick-core/release.h"
#include "desktop/app_state.h"
#include "desktop/application.h"
#include "desktop/commands/all.h"
#include "desktop/open.h"
#include "desktop/shim.h"

#include <glib.h>

namespace desktop {

namespace {

PendingStartup cli_ready(AppState& state, const call::CliReady&) {
    g_debug("the page is ready");  // shown with G_MESSAGES_DEBUG=all
    // The rest follows as events, after this answer.
    state.in_order.post([&state] { state.startup_input.page_listens(); });
    return state.startup_input.take_first();
}

Vornick_core::remote::NewsItem get_news(AppState& state, const call::GetNews& args) {
    return Vornick_core::remote::fetch_news(state.launcher.instances, args.instance_id, state.background.quitting());
}

// The page asks this before it offers to look for updates, and shows none of that when it gets a text.
std::optional<std::string> update_block_reason(AppState&, const call::UpdateBlockReason&) {
    return Vornick_core::remote::no_releases();
}

Vornick_core::remote::UpdateCheck check_for_update(AppState& state, const call::CheckForUpdate&) {
    return Vornick_core::remote::check_for_update(VORNICK_VERSION, state.background.quitting());
}

// Nothing is installed here: the user gets the new version from its page.
void install_update(AppState& state, const call::InstallUpdate&) {
    open_with_system(Vornick_core::remote::download_page(state.background.quitting()));
}

std::string release_changelog(AppState& state, const call::ReleaseChangelog&) {
    return Vornick_core::remote::fetch_changelog(state.background.quitting());
}

CliStatus cli_status(AppState&, const call::CliStatus&) { return shim_status(); }
std::string install_cli(AppState&, const call::InstallCli&) { return install_shim(program_path()); }
std::string uninstall_cli(AppState&, const call::UninstallCli&) { return remove_shim(); }

void restart_app(AppState&, const call::RestartApp&) { restart(); }

}  // namespace

Commands app_commands() {
    return {cli_ready,         get_news,   update_block_reason, check_for_update, install_update,
            release_changelog, cli_status, install_cli,         uninstall_cli,    restart_app};
}

}  // namespace desktop
