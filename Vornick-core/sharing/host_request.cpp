#include "Vornick-core/sharing/host_request.h"

#include "base/text.h"

#include <algorithm>

namespace Vornick_core {

std::optional<std::string> ask_host(HostRequest wanted, const std::stop_token& stop) {
    http::Request& request = wanted.request;
    request.user_agent = "VornickLauncher";
    request.connect_limit = std::chrono::seconds(15);
    request.total_limit = std::chrono::seconds(60);
    request.max_body = 4 << 20;
    http::Response reply;
    try {
        reply = http::send(request, stop);
    } catch (const http::Error& error) { throw RemoteError(error.what()); }
    if (reply.ok()) return std::move(reply.body);
    std::string message = reply.body;
    if (reply.status == 404) {
        if (request.method == "GET") return std::nullopt;
        message = "the access token does not allow it";  // hosts hide what a token may not do
    } else {
        try {
            message = wanted.message(reply.body);
        } catch (const json::Error&) {}
    }
    throw HostRefused(std::string(wanted.label) + ' ' + http::reason(reply.status) + ": " +
                          std::string(base::first_bytes(base::as_utf8(message), 1000)),
                      reply.status == 404 ? "" : http::refusal_code(reply.status));
}

std::string without_scheme(const std::string& address) {
    const std::size_t end = address.find("://");
    return end == address.npos ? address : address.substr(end + 3);
}

std::vector<std::string> path_behind(std::string_view text, const std::vector<std::string>& hosts) {
    text = base::trim(text);
    for (const std::string& host : hosts) {
        const std::size_t start = text.find(host), end = start + host.size();
        if (start == text.npos || end >= text.size() || (text[end] != '/' && text[end] != ':')) continue;
        text.remove_prefix(end + 1);
        break;
    }
    text = text.substr(0, text.find_first_of("?#"));
    std::vector<std::string> out;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('/'), text.size());
        if (end > 0) out.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return out;
}

bool names_host(std::string_view text, const std::vector<std::string>& hosts) {
    return std::ranges::any_of(hosts, [&](const std::string& host) { return text.find(host) != text.npos; });
}

}  // namespace Vornick_core
