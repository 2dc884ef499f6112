#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>

namespace Vornick_core::ping {

struct ConnectionError : std::runtime_error {
    using runtime_error::runtime_error;
};

struct Limits {
    std::chrono::milliseconds silence = std::chrono::seconds(5);  // also for the connection itself
    std::chrono::milliseconds total = std::chrono::seconds(15);
    std::chrono::milliseconds apart = std::chrono::milliseconds(5200);  // between two connections, for old servers
};

// The other side is silent, or too slow.
struct TimeOut : ConnectionError {
    TimeOut();
};

// A TCP connection to a game server, made with whichever of the host's addresses answers first. Everything throws
// ConnectionError; TimeOut beyond its limits.
class Connection {
public:
    Connection(const std::string& host, std::uint16_t port, const Limits&, std::stop_token = {});
    ~Connection();

    void write(std::string_view bytes);
    std::string read(std::size_t count);  // exactly so many

    std::chrono::milliseconds age() const;  // without the time for finding the addresses

private:
    void wait_for(short events) const;

    struct Free {
        void operator()(void* curl) const;
    };
    const std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
    const Limits limits_;
    const std::stop_token stop_;
    std::unique_ptr<void, Free> curl_;
    std::chrono::microseconds look_up_{};
    int socket_ = -1;
    std::string received_;  // and not read yet
};

}  // namespace Vornick_core::ping
