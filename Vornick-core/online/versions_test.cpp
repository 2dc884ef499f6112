#include "Vornick-core/online/versions.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "base/services.h"
#include "testing/loader_services.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace Vornick_core;

namespace {

// The members are built in this order: `games` needs the server, and the constructor's body needs
// all three. The service addresses and the cache variable hold for the whole process, so each test
// sets them anew through its own fixture.
struct Services {
    testing::StandIn server;
    testing::GameServices games{server};
    const base::PrivateFolder cache{base::fs::temp_directory_path()};

    Services() {
        testing::serve_loaders(server, games);
        base::use_services(server.services());
        ::setenv("XDG_CACHE_HOME", cache.path().c_str(), 1);
    }
    // Flattens the list into one line, so that a single comparison covers order, versions and
    // stable marks.
    std::string versions(LoaderKind loader, const std::string& game) {
        std::string out;
        for (const auto& [version, stable] : loader_versions(loader, game))
            out += version + (stable ? " stable; " : "; ");
        return out;
    }
};

}  // namespace

TEST_CASE_FIXTURE(Services, "game versions are listed as the game's makers order them") {
    const std::string manifest = "/mojang-meta/mc/game/version_manifest_v2.json";
    // Holds one version of each of three types, and fields such as "latest" and "url" that the
    // decoder has to pass over.
    server.serve(manifest, {.body = R"({"latest":{},"versions":[{"id":"26w1","type":"snapshot"},)"
                                    R"({"id":"1.2","type":"release","url":""},{"id":"b1","type":"old_beta"}]})"});
    CHECK(json::to_text(minecraft_versions(false)) == R"([{"id":"1.2","kind":"release"}])");
    CHECK(json::to_text(minecraft_versions(true)) ==
          R"([{"id":"26w1","kind":"snapshot"},{"id":"1.2","kind":"release"},{"id":"b1","kind":"old_beta"}])");

    // Gives the message of the RemoteError, or an empty text when none is thrown, which fails the
    // comparisons below.
    const auto error = [] {
        try {
            minecraft_versions(true);
        } catch (const RemoteError& failure) { return std::string(failure.what()); }
        return std::string();
    };
    // Valid JSON without the required type, so the request succeeds and the error comes from
    // decoding.
    server.serve(manifest, {.body = R"({"versions":[{"id":"1.2"}]})"});
    CHECK(error().starts_with("remote request failed: decode " + server.url(manifest) + ": missing field `type`"));
    server.serve(manifest, {.status = 404});
    CHECK(error() == "remote request failed: " + server.url(manifest) + " -> 404 Not Found");
}

TEST_CASE_FIXTURE(Services, "loader versions are listed newest first") {
    CHECK(versions(LoaderKind::fabric, "1.20.1") == "0.17.0-beta.1; 0.16.9 stable; 0.15.11; ");
    CHECK(versions(LoaderKind::quilt, "1.20.1") == "0.27.0-beta.2; 0.26.3 stable; ");
    CHECK(versions(LoaderKind::forge, "1.20.1") == "47.2.0 stable; 47.1.0 stable; ");
    CHECK(versions(LoaderKind::neo_forge, "26.2") == "26.2.0.5-beta; 26.2.0.4 stable; ");
    // Drops the requests made so far, so that the empty record below speaks for the vanilla and
    // blank lookups alone.
    server.forget_requests();
    CHECK(versions(LoaderKind::vanilla, "1.20.1") == "");
    CHECK(versions(LoaderKind::fabric, "  ") == "");
    CHECK(server.requests().empty());

    server.serve("/fabric/versions/loader/none", {.status = 404});
    CHECK_THROWS_WITH_AS(
        loader_versions(LoaderKind::fabric, "none"),
        ("remote request failed: " + server.url("/fabric/versions/loader/none") + " -> 404 Not Found").c_str(),
        RemoteError);
}

TEST_CASE_FIXTURE(Services, "a new instance is pinned to the newest stable loader") {
    const auto pinned = [](LoaderKind loader, const LoaderVersion& wanted = StableLoader{}) {
        return json::to_text(pin_stable(loader, "1.20.1", wanted));
    };
    const std::string stable = R"({"channel":"stable"})";
    // The newest entry, 0.17.0-beta.1, is not stable and is passed over for the one behind it.
    CHECK(pinned(LoaderKind::fabric) == R"({"channel":"exact","value":"0.16.9"})");
    CHECK(pinned(LoaderKind::quilt) == R"({"channel":"exact","value":"0.26.3"})");
    CHECK(pinned(LoaderKind::forge) == R"({"channel":"exact","value":"47.2.0"})");
    CHECK(pinned(LoaderKind::neo_forge) == R"({"channel":"exact","value":"1.20.1-47.1.106"})");

    // Vanilla and a wish other than stable come back unchanged, before any service is asked.
    server.forget_requests();
    CHECK(pinned(LoaderKind::vanilla) == stable);
    CHECK(pinned(LoaderKind::fabric, UnstableLoader{}) == R"({"channel":"unstable"})");
    CHECK(server.requests().empty());
    // A failing service is no error here: the wish for a stable version stays as it was.
    server.serve("/fabric/versions/loader/1.20.1", {.status = 503});
    CHECK(pinned(LoaderKind::fabric) == stable);
}

TEST_CASE_FIXTURE(Services, "a loader is offered when it has a version for the game") {
    using Names = std::vector<std::string>;
    const std::string services = base::services_document();
    // The temporary server is gone at the end of this statement, while its addresses stay in use.
    // All four lookups then fail, and vanilla, which needs none, is left.
    base::use_services(testing::StandIn().services());  // which nobody answers any more
    CHECK(supported_loaders("1.20.1") == Names{"vanilla"});
    base::use_services(services);
    CHECK(supported_loaders("1.20.1") == Names{"vanilla", "fabric", "quilt", "forge", "neoforge"});
    CHECK(supported_loaders("26.2") == Names{"vanilla", "fabric", "neoforge"});
}
