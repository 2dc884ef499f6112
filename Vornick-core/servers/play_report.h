// Tells Modrinth that somebody plays a featured pack, for the statistics of the server it belongs to.
#pragma once

#include <stop_token>
#include <string>

namespace Vornick_core::modrinth_plays {

// The server's project at Modrinth; empty when plays of the instance are not reported.
std::string reported_server(const std::string& instance_id);

// Proves to the session server that the player is who they say, then reports. Every failure ends it silently.
void report_server_play(const std::string& access_token, const std::string& uuid, const std::string& username,
                        const std::string& project_id, std::stop_token = {});

}  // namespace Vornick_core::modrinth_plays
