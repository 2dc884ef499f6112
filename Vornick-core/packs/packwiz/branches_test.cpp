/*
 * Runs pack_branches against a local server in place of GitHub and checks address forms, paging,
 * folders and errors. Each case makes its own GitHub, which points the base services at that
 * server. The case then puts up branch lists and pack files with serve, and compares what found
 * returns. What has not been served is answered with 404, which is how a branch without the pack
 * is played.
 */
#include "Vornick-core/packs/packwiz/branches.h"

#include "Vornick-core/error.h"
#include "base/services.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

// A repository ann/pack on a stand-in of GitHub.
struct GitHub {
    // Has to be declared before `web` and `raw`, whose initialisers ask it for addresses.
    testing::StandIn server;
    std::string web = server.url("/github-web"), raw = server.url("/github-raw") + "/ann/pack/";

    // Must come before any call of pack_branches, which looks up its hosts through base::service.
    GitHub() { base::use_services(server.services()); }

    void serve(const std::string& branches, const std::vector<std::string>& packs, int page = 1) {
        server.serve("/github-api/repos/ann/pack/branches?per_page=100&page=" + std::to_string(page),
                     {.body = branches});
        for (const std::string& pack : packs) server.serve("/github-raw/ann/pack/" + pack, {.body = "name = 'a'"});
    }
    std::vector<std::string> found(const std::string& address) const {
        std::vector<std::string> list;
        for (const PackBranch& branch : pack_branches(address)) {
            // Also guards the substr below, which would throw on an address shorter than `raw`.
            REQUIRE(branch.pack_url.starts_with(raw));
            list.push_back(branch.name + ' ' + branch.pack_url.substr(raw.size()));
        }
        return list;
    }
};
using List = std::vector<std::string>;

}  // namespace

TEST_CASE("every branch that has the pack is listed, in GitHub's order") {
    GitHub github;
    // "old" has no pack.toml and must drop out. The "#" has to be sent as %23, or the rest of the
    // address would count as a fragment.
    github.serve(R"([{"name":"main"},{"name":"old"},{"name":"fix#12"}])", {"main/pack.toml", "fix%2312/pack.toml"});
    for (const std::string& address :
         {github.web + "/ann/pack", github.web + "/ann/pack.git", ' ' + github.web + "/ann/pack/?tab=readme",
          github.web.substr(7) + "/ann/pack/", github.raw + "main/pack.toml", github.web + "/ann/pack/tree/main"}) {
        CAPTURE(address);
        CHECK(github.found(address) == List{"main main/pack.toml", "fix#12 fix%2312/pack.toml"});
    }
}

TEST_CASE("the branches behind the first hundred are listed, too") {
    GitHub github;
    std::string updates = "[";
    // Exactly a full page, from "bot/0" to "bot/99", so the second page has to be asked for. None
    // of these has a pack, which leaves "main".
    for (int i = 0; i < 100; ++i) updates += (i ? "," : "") + (R"({"name":"bot/)" + std::to_string(i) + R"("})");
    github.serve(updates + "]", {});
    github.serve(R"([{"name":"main"}])", {"main/pack.toml"}, 2);
    CHECK(github.found(github.web + "/ann/pack") == List{"main main/pack.toml"});
}

TEST_CASE("a pack in a folder is looked for in that folder on every branch") {
    GitHub github;
    // One branch name begins the other, so the longer match must win. The pack at the top of
    // "feature" would be found only if the folder got lost.
    github.serve(R"([{"name":"feature"},{"name":"feature/x"}])",
                 {"feature/a%20b/c/pack.toml", "feature/x/a%20b/c/pack.toml", "feature/pack.toml"});
    // All of these must come down to the folder "a b/c/". "a-tag" is no listed branch, so its
    // first segment is cut off instead.
    for (const std::string path :
         {"tree/feature/x/a%20b/c", "blob/feature/x/a%20b/c/pack.toml", "raw/refs/heads/feature/a%20b/c/pack.toml",
          "tree/a-tag/a%20b/c", "feature/x/a%20b/c/pack.toml"}) {
        CAPTURE(path);
        CHECK(github.found(github.web + "/ann/pack/" + path) ==
              List{"feature feature/a%20b/c/pack.toml", "feature/x feature/x/a%20b/c/pack.toml"});
    }
}

TEST_CASE("what is no repository, or cannot be listed, is an error") {
    GitHub github;
    // Another host, an owner without a repository, a name that is empty without its ".git", and no
    // host at all.
    for (const std::string& address : {std::string("https://elsewhere.org/ann/pack"), github.web + "/ann",
                                       github.web + "/ann/.git", std::string("ann/pack")})
        CHECK_THROWS_WITH(pack_branches(address),
                          ("modpack error: network error: not a GitHub repo URL: " + address).c_str());
    // No list has been served yet, so this first page is answered with 404.
    const std::string api = github.server.url("/github-api/repos/ann/pack/branches?per_page=100&page=1");
    CHECK_THROWS_WITH(pack_branches(github.web + "/ann/pack"),
                      ("modpack error: network error: GitHub branches " + api + " -> 404 Not Found").c_str());
    // The same refusal without this header would get its code from the status 403.
    github.server.serve("/github-api/*", {.status = 403, .headers = {{"X-RateLimit-Remaining", "0"}}});
    std::string_view code;
    try {
        pack_branches(github.web + "/ann/pack");
    } catch (const ModpackError& error) { code = error.code(); }
    CHECK(code == "busy");
    // A repository without branches gives an empty list and no error.
    github.serve("[]", {});
    CHECK(github.found(github.web + "/ann/pack").empty());
}
