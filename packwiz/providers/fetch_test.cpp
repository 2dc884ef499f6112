#include "packwiz/providers/fetch.h"

#include "packwiz/providers/provider_fixture.h"

#include <doctest/doctest.h>

using namespace packwiz;

TEST_CASE_FIXTURE(Providers, "a version's file is checked before it is in place") {
    const auto lamps =
        content.publish("curseforge", {.title = "Lamps", .files = {{.name = "l.jar", .bytes = "light"}}});
    const auto version = curseforge().resolve_version({lamps.id, lamps.files[0].version_id}).value();
    const auto target = folder.path() / "mods/l.jar";
    const auto fetch = [&](const ResolvedVersion& wanted) {
        fetch_file(wanted, target, "key", {}).commit(base::Flush::no);
    };

    ResolvedVersion other = version;
    other.sha1 = std::string(40, '0');
    CHECK(failure([&] { fetch(other); }) == "hash mismatch (corrupt download)");
    other.sha512 = lamps.files[0].sha512;  // the stronger one counts
    CHECK(!is_file_of(version, target));
    CHECK(failure([&] { fetch(other); }) == "none");
    CHECK(is_file_of(version, target));
    CHECK(base::read_file(target) == "light");
    CHECK(server.requests("/curseforge-cdn/*").back().header("x-api-key") == "key");

    other.manual_only = true;
    CHECK(failure([&] { fetch(other); }).find("l.jar") != std::string::npos);
    other = version;
    other.url += "x";
    CHECK(failure([&] { fetch(other); }) == "network error: download -> 404 Not Found");
    other = version;
    other.sha1 = "";
    CHECK(failure([&] { fetch(other); }) == "none");
    CHECK(!is_file_of(other, target));
}
