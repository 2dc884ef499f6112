/*
 * Checks which addresses get the CurseForge key and how file addresses are spelled. Each case
 * builds a request without sending it and compares the secret header's value.
 */
#include "packwiz/request.h"

#include "base/services.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;

TEST_CASE("the CurseForge key goes to CurseForge alone") {
    const std::string cdn = curseforge_cdn_url(1000, "My Mod+(é).jar");
    // 1000 splits into 1 and 0, and "é" becomes its two UTF-8 bytes, C3 and A9.
    CHECK(cdn == base::service("curseforge-cdn") + "/files/1/0/My%20Mod%2B%28%C3%A9%29.jar");
    // A blank key counts as none, but " key" is sent untrimmed. substr(5) cuts off "https", which
    // leaves the same address under plain http.
    const struct {
        std::string url;
        const char* key;
        const char* sent;
    } cases[] = {
        {cdn, " key", " key"},
        {cdn, " ", ""},
        {base::service("curseforge") + "/mods/1", "key", "key"},
        {base::service("curseforge-files") + "/files/1/0/a.jar", "key", "key"},
        {"https://cdn.example/files/1/0/a.jar", "key", ""},
        {"http" + cdn.substr(5), "key", ""},
        {"https://edge.forgecdn.net@evil.example/a.jar", "key", ""},
        {"https://edge.forgecdn.net.evil.example/a.jar", "key", ""},
    };
    for (const auto& c : cases) {
        CAPTURE(c.url);
        const http::Request request = packwiz::request(c.url, c.key);
        CHECK(request.headers.empty());
        CHECK((request.secret_headers.empty() ? "" : request.secret_headers[0].second) == c.sent);
        CHECK(request.user_agent.starts_with("VornickLauncher/0.1"));
    }
}

}  // namespace
