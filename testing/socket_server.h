// A TCP server on this machine for protocols other than HTTP.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace testing {

class SocketServer {
public:
    // One client's connection. It is closed when the handler returns; at the end of the server, reads and writes fail.
    class Client {
    public:
        explicit Client(int descriptor) : descriptor_(descriptor) {}
        std::string read(std::size_t count) const;  // fewer at the end
        bool write(std::string_view bytes) const;   // false once the client is gone
        void wait_for_end() const;

    private:
        int descriptor_;
    };
    using Handler = std::function<void(const Client&)>;  // on a thread of its own

    explicit SocketServer(Handler, bool ipv6 = false);
    ~SocketServer();
    int port() const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace testing
