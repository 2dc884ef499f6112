/*
 * Fills in a request for the given address, with a browser's user agent and a stall limit of 15
 * seconds.
 */
#include "Vornick-core/online/remote.h"

namespace Vornick_core {

http::Request remote_request(std::string url) {
    return {.url = std::move(url),
            .user_agent =
                "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) "
                "Chrome/123.0.0.0 Safari/537.36",
            .stall_limit = std::chrono::seconds(15)};
}

}  // namespace Vornick_core
