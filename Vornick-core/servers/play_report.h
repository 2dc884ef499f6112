// Tells Modrinth that somebody plays a featured pack, for the statistics of the server it belongs to.
#pragma once

#include "Vornick-core/instance.h"
#include "tillvane/moj/installer.h"

#include <stop_token>
#include <string>
#include <thread>

namespace Vornick_core::modrinth_plays {

// Reports on a thread of its own, which does nothing unless the instance stands for a featured pack with a server at
// Modrinth and the player has signed in with Microsoft. Ending the thread ends the report.
std::jthread report_modrinth_server_play(const Instance&, const tillvane::moj::Player&);

// Proves to the session server that the player is who they say, then reports. Every failure ends it silently.
void report_server_play(const tillvane::moj::Player&, const std::string& project_id, std::stop_token = {});

}  // namespace Vornick_core::modrinth_plays
