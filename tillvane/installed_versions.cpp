/*
 * Orders loader versions, lists the ones found on disk, and gives a service a chance to name a
 * better one. The list comes out newest first because it is sorted with is_newer, and an entry
 * picked from it can go to ask_or_use as the installed version to fall back on.
 */
#include "tillvane/installed_versions.h"

#include "base/cancelled.h"
#include "base/threads.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace tillvane {

namespace fs = std::filesystem;

bool is_newer(const std::string& a, const std::string& b) {
    // The part before the first hyphen decides; only a tie there looks at the rest.
    // "0.15.0-beta.2" against "0.15.0" ties on "0.15.0", and the one without a hyphen is newer.
    const std::size_t end_a = a.find('-'), end_b = b.find('-');
    if (const int order = strverscmp(a.substr(0, end_a).c_str(), b.substr(0, end_b).c_str())) return order > 0;
    if (end_a == a.npos || end_b == b.npos) return end_b != end_a && end_a == a.npos;
    return strverscmp(a.c_str() + end_a, b.c_str() + end_b) > 0;
}

std::vector<std::string> installed_versions(const fs::path& versions, std::string_view prefix) {
    std::vector<std::string> found;
    std::error_code ignored;
    for (const auto& entry : fs::directory_iterator(versions, ignored)) {
        const std::string id = entry.path().filename();
        // Loader versions begin with a digit: "fabric-1.20-" must not find "fabric-1.20-pre1-0.14.21".
        if (id.size() <= prefix.size() || !id.starts_with(prefix) || !std::isdigit(id[prefix.size()] & 0xff)) continue;
        if (fs::is_regular_file(entry.path() / (id + ".json"), ignored)) found.push_back(id.substr(prefix.size()));
    }
    std::ranges::sort(found, is_newer);
    return found;
}

std::optional<std::string> ask_or_use(const std::optional<std::string>& installed, std::stop_token stop,
                                      const std::function<std::optional<std::string>(std::stop_token)>& ask) {
    if (!installed) return ask(stop);
    // The limit's own token goes to `ask`, while the handler below checks the caller's `stop`. So
    // running out of time ends with the installed version, and a cancelled caller still gets its
    // exception.
    const base::TimeLimit limit(std::chrono::seconds(4), stop);
    try {
        if (auto version = ask(limit.token())) return version;
    } catch (const std::exception&) { base::throw_if_cancelled(stop); }
    return installed;
}

}  // namespace tillvane
