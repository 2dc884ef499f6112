/*
 * Runs fetch_file() and is_file_of() against a test server. The cases settle which digest counts,
 * what is accepted when there is none, and which error code a refused download ends in.
 */
#include "packwiz/providers/fetch.h"

#include "packwiz/providers/provider_fixture.h"
#include "testing/zip.h"

#include <functional>

#include <doctest/doctest.h>

using namespace packwiz;

namespace {

// Gives "none" when nothing is thrown. An exception that is no Error passes through and fails the
// test.
std::string code_of(const std::function<void()>& action) {
    try {
        action();
    } catch (const Error& error) { return std::string(error.code()); }
    return "none";
}

}  // namespace

TEST_CASE_FIXTURE(Providers, "a version's file is checked before it is in place") {
    const auto lamps = content.publish("curseforge", {.title = "Lamps", .files = {{.name = "l.jar"}}});
    const auto version = curseforge().resolve_version({lamps.id, lamps.files[0].version_id}).value();
    const auto target = folder.path() / "mods/l.jar";
    // Commits at once, so that a successful fetch leaves the file at target for is_file_of() to
    // find.
    const auto fetch = [&](const ResolvedVersion& wanted) {
        fetch_file(wanted, target, "key", {}).commit(base::Flush::no);
    };

    ResolvedVersion other = version;
    // Has the length of a SHA-1 but is not the file's, so the fetch throws before the commit and
    // target stays absent, as the first is_file_of() check below expects.
    other.sha1 = std::string(40, '0');
    CHECK(failure([&] { fetch(other); }) == "hash mismatch (corrupt download)");
    other.sha512 = lamps.files[0].sha512;  // the stronger one counts
    CHECK(!is_file_of(version, target));
    CHECK(failure([&] { fetch(other); }) == "none");
    CHECK(is_file_of(version, target));
    CHECK(server.requests("/curseforge-cdn/*").back().header("x-api-key") == "key");

    // The same version was fetched just above, so only this flag can make it fail now.
    other.manual_only = true;
    CHECK(failure([&] { fetch(other); }).find("l.jar") != std::string::npos);
    other = version;
    other.url += "x";
    CHECK(failure([&] { fetch(other); }) == "network error: download -> 404 Not Found");
    other = version;
    // An empty digest counts as none: the whole jar is accepted, yet is_file_of() says no although
    // the file is in place.
    other.sha1 = "";
    CHECK(failure([&] { fetch(other); }) == "none");
    CHECK(!is_file_of(other, target));
}

TEST_CASE_FIXTURE(Providers, "without a digest, too, neither a page nor half a file is taken for a mod") {
    // A zip keeps its central directory at the end, so the first half of this one lacks it.
    const std::string jar = testing::make_zip({{"lamps", std::string(2000, 'l')}});
    const ResolvedVersion version{.filename = "l.jar", .url = server.url("/l.jar")};
    const struct {
        std::string body, code;
    } cases[] = {
        {jar.substr(0, jar.size() / 2), "download"},
        {"<!-- portal 2.1 -->\n<html><body>Welcome</body></html>", "web-page"},
        {jar, "none"},
    };
    for (const auto& [body, code] : cases) {
        server.serve("/l.jar", {.body = body});
        CHECK(code_of([&] { fetch_file(version, folder.path() / "l.jar", "key", {}); }) == code);
    }
}

TEST_CASE_FIXTURE(Providers,
                  "a file that CurseForge refuses says nothing about the key, unless the service refuses it") {
    const std::string path = "/curseforge-cdn/l.jar";
    server.serve(path, {.status = 403});
    // The service accepts only the key "right", while the file itself is refused with 403 whatever
    // the key.
    server.answer("/curseforge/games", [](const testing::Request& request) -> testing::Reply {
        return {.body = "{}", .status = request.header("x-api-key") == "right" ? 200 : 403};
    });
    const auto code = [&](const std::string& key) {
        return code_of([&] { fetch_file({.url = server.url(path)}, folder.path() / "l.jar", key, {}); });
    };
    // The refusal of the file is the same in all three; only the service's verdict on the key
    // changes the code.
    CHECK(code("right") == "download");
    CHECK(code("wrong") == "curseforge-key");
    CHECK(code("") == "curseforge-key");
}
