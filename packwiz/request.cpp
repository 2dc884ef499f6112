/*
 * Builds the requests of this layer and judges refusals by CurseForge. request() attaches the key
 * only if the address has the origin of one of three CurseForge services. refusal_code() and
 * lacks_curseforge_key() both take 401 and 403 as a refusal, the latter by sending a request of
 * its own.
 */
#include "packwiz/request.h"

#include "base/services.h"
#include "base/text.h"

#include <algorithm>
#include <array>

namespace packwiz {

http::Request request(std::string url, std::string_view curseforge_key) {
    http::Request request{.url = std::move(url), .user_agent = "VornickLauncher/0.1"};
    if (const std::string page = base::service("project-page"); !page.empty()) request.user_agent += " (+" + page + ")";
    if (base::trim(curseforge_key).empty()) return request;
    // The second sends its visitors on to the third.
    std::vector<std::string> own = {base::service("curseforge"), base::service("curseforge-cdn"),
                                    base::service("curseforge-files")};
    // The list is moved only after the check, and it names the hosts that the key is entrusted to.
    if (std::ranges::any_of(own, [&](const std::string& host) { return http::same_origin(request.url, host); })) {
        request.secret_headers = {{"x-api-key", std::string(curseforge_key)}};
        request.entrusted = std::move(own);
    }
    return request;
}

bool is_of_curseforge(const std::string& url) {
    constexpr std::array services = {"curseforge", "curseforge-proxy", "curseforge-cdn", "curseforge-files"};
    // The added slash ends the host name, so a longer host with the same beginning does not match.
    return std::ranges::any_of(services,
                               [&](const char* service) { return url.starts_with(base::service(service) + '/'); });
}

std::string_view refusal_code(const std::string& url, int status) {
    const bool is_forbidden = status == 401 || status == 403;
    return is_forbidden && is_of_curseforge(url) ? "curseforge-key" : http::refusal_code(status);
}

bool lacks_curseforge_key(const std::string& key, const std::stop_token& stop) {
    if (base::trim(key).empty()) return true;
    http::Request question = request(base::service("curseforge") + "/games", key);
    question.total_limit = players_patience;
    try {
        const int status = http::send(question, stop).status;
        // Another status, or a failed request, says nothing about the key, so the answer is false.
        return status == 401 || status == 403;
    } catch (const http::Error&) { return false; }
}

std::string curseforge_cdn_url(std::int64_t file_id, std::string_view filename) {
    // File 4567890 lies under "4567/890", and 1005 under "1/5": the remainder gets no leading
    // zeros.
    return base::service("curseforge-cdn") + "/files/" + std::to_string(file_id / 1000) + "/" +
           std::to_string(file_id % 1000) + "/" + http::percent_encode(filename);
}

}  // namespace packwiz
