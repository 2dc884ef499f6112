#pragma once

#include "Vornick-core/servers/ping.h"

namespace Vornick_core::ping {

// The status of a server that speaks the protocol from before Minecraft 1.7; nothing when it does not answer it.
std::optional<ServerStatus> old_ping(const std::string& host, std::uint16_t port, const Limits&, std::stop_token = {});

}  // namespace Vornick_core::ping
