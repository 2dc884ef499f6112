#include "base/http_connections.h"

#include <utility>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

namespace http {
namespace {

void set_option(int socket, int level, int option, int value) {
    ::setsockopt(socket, level, option, &value, sizeof value);
}

// Child processes must not inherit connections. A silent one is asked whether somebody is there.
curl_socket_t open_socket(void* sockets, curlsocktype, curl_sockaddr* address) {
    const int socket = ::socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
    if (socket < 0) return CURL_SOCKET_BAD;
    set_option(socket, SOL_SOCKET, SO_KEEPALIVE, 1);
    for (const int seconds_between : {TCP_KEEPIDLE, TCP_KEEPINTVL})
        set_option(socket, IPPROTO_TCP, seconds_between, 10);
    static_cast<std::set<curl_socket_t>*>(sockets)->insert(socket);
    return socket;
}

int close_socket(void* sockets, curl_socket_t socket) {
    static_cast<std::set<curl_socket_t>*>(sockets)->erase(socket);
    return ::close(socket);
}

}  // namespace

void Connections::serve(CURL* easy) {
    if (!current_) {
        current_ = curl_share_init();
        curl_share_setopt(current_, CURLSHOPT_SHARE, CURL_LOCK_DATA_CONNECT);
    }
    curl_easy_setopt(easy, CURLOPT_SHARE, current_);
    curl_easy_setopt(easy, CURLOPT_PRIVATE, current_);
    curl_easy_setopt(easy, CURLOPT_OPENSOCKETFUNCTION, open_socket);
    curl_easy_setopt(easy, CURLOPT_OPENSOCKETDATA, &sockets_);
    curl_easy_setopt(easy, CURLOPT_CLOSESOCKETFUNCTION, close_socket);
    curl_easy_setopt(easy, CURLOPT_CLOSESOCKETDATA, &sockets_);
}

void Connections::leave(CURL* failed) {
    CURLSH* used = nullptr;
    curl_easy_getinfo(failed, CURLINFO_PRIVATE, &used);
    if (current_ && used == current_) left_.push_back(std::exchange(current_, nullptr));  // else they are left already
}

void Connections::release(CURL* easy) {
    curl_easy_setopt(easy, CURLOPT_SHARE, nullptr);
    std::erase_if(left_, [](CURLSH* unused) { return curl_share_cleanup(unused) == CURLSHE_OK; });
}

void Connections::end_dead() const {
    for (const curl_socket_t socket : sockets_) {
        tcp_info line = {};
        socklen_t size = sizeof line;
        ::getsockopt(socket, IPPROTO_TCP, TCP_INFO, &line, &size);
        const bool is_dead = line.tcpi_last_ack_recv >= 20'000 && line.tcpi_retransmits + line.tcpi_probes > 1;
        if (is_dead && line.tcpi_state == TCP_ESTABLISHED) ::shutdown(socket, SHUT_RDWR);  // libcurl sees that
    }
}

}  // namespace http
