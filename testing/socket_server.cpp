/*
 * Runs a TCP server on the loopback interface that hands each connection to a handler on a thread
 * of its own. One thread accepts, and client descriptors stay open until the destructor, which
 * stops accepting, ends the connections, waits for the handlers and only then closes.
 */
#include "testing/socket_server.h"

#include <stdexcept>
#include <thread>
#include <vector>

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace testing {

std::string SocketServer::Client::read(std::size_t count) const {
    std::string bytes(count, '\0');
    // Waits for the full count; the result is shorter only if the connection ends or fails, and
    // empty if nothing came.
    const ssize_t got = ::recv(descriptor_, bytes.data(), count, MSG_WAITALL);
    bytes.resize(got > 0 ? static_cast<std::size_t>(got) : 0);
    return bytes;
}

bool SocketServer::Client::write(std::string_view bytes) const {
    while (!bytes.empty()) {
        // One call may send only a part, hence the loop. The flag turns a closed peer into an
        // error instead of a SIGPIPE that would end the process.
        const ssize_t count = ::send(descriptor_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count <= 0) return false;
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
    return true;
}

void SocketServer::Client::wait_for_end() const {
    // Whatever still arrives is dropped.
    while (!read(1).empty()) {}
}

struct SocketServer::State {
    Handler handler;
    int listener = -1;
    // Written only by the accepting thread, so it may be read elsewhere once that thread is
    // joined.
    std::vector<int> clients;
    std::vector<std::jthread> threads;  // one for each
    std::jthread acceptor;

    void accept_all() {
        for (int client; (client = ::accept(listener, nullptr, nullptr)) >= 0;) {
            clients.push_back(client);
            threads.emplace_back([this, client] {
                // Handlers of several connections can run at the same time on this one object, so
                // what they share needs its own locking.
                handler(Client(client));
                ::shutdown(client, SHUT_RDWR);
            });
        }
    }
};

SocketServer::SocketServer(Handler handler, bool ipv6) : state_(std::make_unique<State>()) {
    state_->handler = std::move(handler);
    state_->listener = ::socket(ipv6 ? AF_INET6 : AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // The port stays 0, which lets the system choose a free one; port() asks for it.
    sockaddr_in address4 = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    sockaddr_in6 address6 = {.sin6_family = AF_INET6, .sin6_addr = IN6ADDR_LOOPBACK_INIT};
    auto* const address = ipv6 ? reinterpret_cast<sockaddr*>(&address6) : reinterpret_cast<sockaddr*>(&address4);
    const socklen_t size = ipv6 ? sizeof address6 : sizeof address4;
    if (::bind(state_->listener, address, size) != 0 || ::listen(state_->listener, 128) != 0)
        throw std::runtime_error("no port for a test server");
    state_->acceptor = std::jthread([state = state_.get()] { state->accept_all(); });
}

SocketServer::~SocketServer() {
    ::shutdown(state_->listener, SHUT_RDWR);
    // The order is needed: after this join no client can be added, the shutdowns wake handlers
    // blocked in a read, and clearing the threads joins them. Closing earlier could let a
    // descriptor's number be reused while a handler still works with it.
    state_->acceptor.join();
    for (const int client : state_->clients) ::shutdown(client, SHUT_RDWR);
    state_->threads.clear();
    for (const int client : state_->clients) ::close(client);
    ::close(state_->listener);
}

int SocketServer::port() const {
    // The IPv6 structure is the larger one, so either family's address fits.
    sockaddr_in6 address = {};
    socklen_t size = sizeof address;
    ::getsockname(state_->listener, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin6_port);  // both families have it in the same place
}

}  // namespace testing
