#include "Vornick-core/servers/ping.h"
#include "Vornick-core/servers/player_count.h"
#include "Vornick-core/servers/server_list.h"
#include "desktop/app_state.h"
#include "desktop/calls/worlds.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

std::vector<Vornick_core::saves::ServerEntry> list_servers(AppState& state, const call::ListServers& args) {
    return Vornick_core::saves::list_servers(state.launcher, args.instance_id);
}

void save_servers(AppState& state, const call::SaveServers& args) {
    // Without a word on what the page knew, it knows all.
    Vornick_core::saves::write_servers(state.launcher, args.instance_id, args.servers,
                                       args.known ? *args.known : list_servers(state, {args.instance_id}));
}

Vornick_core::ping::ServerStatus ping_server(AppState& state, const call::PingServer& args) {
    return Vornick_core::ping::ping(args.address, state.background.quitting());
}

Vornick_core::remote::PlayerCount get_playercount(AppState& state, const call::GetPlayercount& args) {
    return Vornick_core::remote::get_playercount(state.launcher.instances, args.instance_id,
                                                 state.background.quitting());
}

}  // namespace

Commands server_commands() { return {list_servers, save_servers, ping_server, get_playercount}; }

}  // namespace desktop
