#include "desktop/calls/app.h"
#include "Vornick-core/online/news.h"
#include "desktop/app_state.h"
#include "desktop/application.h"
#include "desktop/commands/all.h"

#include <glib.h>

namespace desktop {

namespace {

PendingStartup cli_ready(AppState& state, const call::CliReady&) {
    g_debug("the page is ready");  // shown with G_MESSAGES_DEBUG=all
    // The rest follows as events, after this answer.
    state.in_order.post([&state] { state.startup_input.page_listens(); });
    return state.startup_input.take_first();
}

void set_menu_commands(AppState&, const call::SetMenuCommands&) {}  // there is no native menu to show them in

Vornick_core::remote::NewsItem get_news(AppState& state, const call::GetNews& args) {
    return Vornick_core::remote::fetch_news(state.launcher.instances, args.instance_id, state.background.quitting());
}

void restart_app(AppState&, const call::RestartApp&) { restart(); }

}  // namespace

Commands app_commands() { return {cli_ready, set_menu_commands, get_news, restart_app}; }

}  // namespace desktop
