#include "tillvane/msa/request.h"

#include "tillvane/download/download.h"

namespace tillvane::msa {

http::Response exchange(http::Request request, std::stop_token stop) {
    request.user_agent = download::user_agent;
    request.connect_limit = std::chrono::seconds(8);  // somebody waits to play, perhaps without network
    try {
        return http::send(request, stop);
    } catch (const http::Error& error) { throw AuthError(AuthError::Kind::internal, error.what()); }
}

http::Response post_form(std::string url, const std::vector<http::Header>& fields, std::stop_token stop) {
    return exchange({.url = std::move(url),
                     .method = "POST",
                     .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                     .body = http::form(fields)},
                    stop);
}

http::Response post_json(std::string url, std::string body, std::stop_token stop) {
    return exchange({.url = std::move(url),
                     .method = "POST",
                     .headers = {{"Content-Type", "application/json"}},
                     .body = std::move(body)},
                    stop);
}

}  // namespace tillvane::msa
