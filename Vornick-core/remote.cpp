#include "Vornick-core/remote.h"

namespace Vornick_core {

http::Request remote_request(std::string url) {
    return {.url = std::move(url),
            .user_agent =
                "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) "
                "Chrome/123.0.0.0 Safari/537.36",
            .stall_limit = std::chrono::seconds(15)};
}

std::string fetch_document(const std::string& url, const std::stop_token& stop, const char* accept) {
    http::Request request = remote_request(url);
    request.headers = {{"Accept", accept}};
    request.total_limit = std::chrono::seconds(15);
    request.max_body = 1 << 20;
    try {
        http::Response reply = http::send(request, stop);
        if (!reply.ok()) throw RemoteError(url + " -> " + http::reason(reply.status), http::refusal_code(reply.status));
        return std::move(reply.body);
    } catch (const http::Error& error) { throw RemoteError(error.what()); }
}

}  // namespace Vornick_core
