#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>

namespace Vornick_core {

struct ServerAddress {
    std::string host;  // IPv6 without brackets
    std::uint16_t port;
};

// Where the server is that the user calls `address`: a host, "host:port" or "[IPv6]:port". Without a port the owner of
// the name is asked for its place. Throws only base::Cancelled. Takes four seconds at most.
ServerAddress find_server(std::string_view address, const std::stop_token&);

}  // namespace Vornick_core
