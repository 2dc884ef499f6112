/*
 * Builds download addresses on the file CDN and decides by origin whether a request may carry the
 * API key.
 */
#include "packwiz/providers/curseforge/files.h"

#include "base/services.h"
#include "base/text.h"

namespace packwiz::curseforge {

// The id is split at the thousands without padding, so 4567089 gives /files/4567/89/ before the
// encoded name.
std::string cdn_url(std::int64_t file_id, std::string_view file_name) {
    return base::service("curseforge-cdn") + "/files/" + std::to_string(file_id / 1000) + '/' +
           std::to_string(file_id % 1000) + '/' + http::percent_encode(file_name);
}

std::vector<http::Header> key_headers(const std::string& url, const std::string& key) {
    // A key of blanks alone counts as none.
    if (base::trim(key).empty()) return {};
    const std::string to = http::origin(url);
    for (const char* service : {"curseforge", "curseforge-cdn"})
        if (to == http::origin(base::service(service))) return {{"x-api-key", key}};
    return {};
}

}  // namespace packwiz::curseforge
