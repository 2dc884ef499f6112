/*
 * Runs the version lists against a local server that plays the game and loader services. The
 * Services fixture redirects the service addresses and the cache folder before each test; a test
 * then replaces single replies to bring about refusals, broken bodies or silence. Results are
 * compared as text, either JSON or the message of the error thrown. Since replies are cached on
 * disk, the order of the steps within a test matters.
 */
#include "Vornick-core/launch/versions.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "base/http.h"
#include "base/services.h"
#include "testing/loader_services.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace Vornick_core;

namespace {

// The order of the members counts: `games` is built on `server`, and `before` has to be read
// before the constructor's body replaces the services. The destructor puts that document back, so
// that other tests find the addresses they had.
struct Services {
    testing::StandIn server;
    testing::GameServices games{server};
    const base::PrivateFolder cache{base::fs::temp_directory_path()};
    const std::string before = base::services_document();

    ~Services() { base::use_services(before); }
    Services() {
        testing::serve_loaders(server, games);
        base::use_services(server.services());
        ::setenv("XDG_CACHE_HOME", cache.path().c_str(), 1);
    }
    // Writes the list as one line, so that a single comparison covers the order, the versions and
    // the stable marks.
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
    // "latest" and "url" are keys the reader does not know; they must not disturb it.
    server.serve(manifest, {.body = R"({"latest":{},"versions":[{"id":"26w1","type":"snapshot"},)"
                                    R"({"id":"1.2","type":"release","url":""},{"id":"b1","type":"old_beta"}]})"});
    CHECK(json::to_text(minecraft_versions(false)) == R"([{"id":"1.2","kind":"release"}])");
    CHECK(json::to_text(minecraft_versions(true)) ==
          R"([{"id":"26w1","kind":"snapshot"},{"id":"1.2","kind":"release"},{"id":"b1","kind":"old_beta"}])");

    std::string_view code;
    // Gives an empty string when nothing is thrown, so a call that wrongly succeeds fails the
    // comparisons below.
    const auto error = [&] {
        try {
            minecraft_versions(true);
        } catch (const RemoteError& failure) {
            code = failure.code();
            return std::string(failure.what());
        }
        return std::string();
    };
    // The only row lacks its type, so nothing is readable and decoding fails. That also deletes
    // the copy on disk, and the refusals that follow have no older list to hide behind.
    server.serve(manifest, {.body = R"({"versions":[{"id":"1.2"}]})"});
    CHECK(error().starts_with("remote request failed: decode " + server.url(manifest) + ": missing field `type`"));
    server.serve(manifest, {.status = 404});
    CHECK(error() == "remote request failed: " + server.url(manifest) + " -> 404 Not Found");
    server.serve(manifest, {.status = 503});
    CHECK(error().ends_with(" -> 503 Service Unavailable"));
    CHECK(code == "busy");

    // The same kind of broken row beside a good one is merely skipped.
    server.serve(manifest, {.body = R"({"versions":[{"id":"odd"},{"id":"1.2","type":"release"}]})"});
    CHECK(minecraft_versions(false).size() == 1);
    // Status 0 stands for a server that gives no answer; the list of the step before must serve.
    server.serve(manifest, {.status = 0});
    CHECK(minecraft_versions(false).size() == 1);  // from the copy on disk
}

TEST_CASE_FIXTURE(Services, "loader versions are listed newest first") {
    CHECK(versions(LoaderKind::fabric, "1.20.1") == "0.17.0-beta.1; 0.16.9 stable; 0.15.11; ");
    // beta.10 stands before beta.2: the numbers are compared as numbers, not as text.
    const std::string quilt = "0.27.0-beta.10; 0.27.0-beta.2; 0.26.3 stable; 0.9.2 stable; ";
    CHECK(versions(LoaderKind::quilt, "1.20.1") == quilt);
    CHECK(versions(LoaderKind::quilt, "26.2") == quilt);
    CHECK(versions(LoaderKind::forge, "1.20.1") == "47.2.0 stable; 47.1.0 stable; ");
    CHECK(versions(LoaderKind::neo_forge, "26.2") == "26.2.0.5-beta; 26.2.0.4 stable; ");
    const std::string list = http::send({.url = server.url("/quilt/versions/loader/1.20.1")}).body;
    // substr(1) drops the opening bracket of the real list, so that a row with a number for its
    // version can be put in front. The result must not change.
    server.serve("/quilt/versions/loader/1.20.1", {.body = R"([{"loader":{"version":7}},)" + list.substr(1)});
    CHECK(versions(LoaderKind::quilt, "1.20.1") == quilt);
    // The log is emptied first, so that the check below proves that neither vanilla nor a blank
    // game version sends a request.
    server.forget_requests();
    CHECK(versions(LoaderKind::vanilla, "1.20.1") == "");
    CHECK(versions(LoaderKind::fabric, "  ") == "");
    CHECK(server.requests().empty());

    // The type actually thrown is private to versions.cpp; callers elsewhere see it as the
    // RemoteError it derives from.
    server.serve("/fabric/versions/loader/none", {.status = 404});
    CHECK_THROWS_WITH_AS(
        loader_versions(LoaderKind::fabric, "none"),
        ("remote request failed: " + server.url("/fabric/versions/loader/none") + " -> 404 Not Found").c_str(),
        RemoteError);
}

TEST_CASE_FIXTURE(Services, "a new instance gets versions that exist, pinned to the newest stable loader") {
    // Returns the chosen version as JSON or else the text of the error, so both outcomes are
    // checked in the same way.
    const auto chosen = [&](LoaderKind loader, const LoaderVersion& wanted = StableLoader{},
                            const std::string& game = "1.20.1") {
        try {
            return json::to_text(choose_versions(loader, game, wanted, cache.path() / "versions"));
        } catch (const CoreError& error) { return std::string(error.what()); }
    };
    const std::string stable = R"({"channel":"stable"})";
    CHECK(chosen(LoaderKind::vanilla) == stable);
    CHECK(chosen(LoaderKind::fabric) == R"({"channel":"exact","value":"0.16.9"})");
    CHECK(chosen(LoaderKind::quilt) == R"({"channel":"exact","value":"0.26.3"})");
    CHECK(chosen(LoaderKind::forge) == R"({"channel":"exact","value":"47.2.0"})");
    CHECK(chosen(LoaderKind::neo_forge) == R"({"channel":"exact","value":"47.1.106"})");
    CHECK(chosen(LoaderKind::fabric, UnstableLoader{}) == R"({"channel":"unstable"})");
    // The version alone and the version with the game in front name the same Forge, and both are
    // stored in the short form.
    for (const char* version : {"47.1.0", "1.20.1-47.1.0"})
        CHECK(chosen(LoaderKind::forge, ExactLoader{version}) == R"({"channel":"exact","value":"47.1.0"})");

    CHECK(chosen(LoaderKind::vanilla, StableLoader{}, "1.20.11") == "there is no Minecraft 1.20.11");
    CHECK(chosen(LoaderKind::quilt, StableLoader{}, "1.16.5") == "there is no Quilt for Minecraft 1.16.5");
    CHECK(chosen(LoaderKind::forge, StableLoader{}, "26.2") == "there is no Forge for Minecraft 26.2");
    CHECK(chosen(LoaderKind::fabric, ExactLoader{"0.1"}) == "there is no Fabric 0.1 for Minecraft 1.20.1");
    // With a file of its own in the folder of installed versions, a game version passes without
    // being looked up in the manifest.
    for (const std::string installed : {"own", "1.5.2"}) {
        base::create_folders(cache.path() / "versions" / installed);
        base::replace_file(cache.path() / "versions" / installed / (installed + ".json"), "{}");
    }
    CHECK(chosen(LoaderKind::vanilla, StableLoader{}, "own") == stable);
    // The game version passes because it is installed, but the ended loader is still reported
    // rather than taken for a service that fails.
    CHECK(chosen(LoaderKind::forge, StableLoader{}, "1.5.2") ==
          "remote request failed: Forge no longer starts with Minecraft 1.5.2");

    // A service that is busy proves nothing about the loader, so the wish comes back as it was,
    // not pinned.
    server.serve("/fabric/versions/loader/1.20.1", {.status = 503});
    CHECK(chosen(LoaderKind::fabric) == stable);
    // The temporary server is gone at the end of the statement, and its addresses lead nowhere.
    // Even 1.20.11, refused above, passes now, since there is no list to refuse it.
    base::use_services(testing::StandIn().services());  // which nobody answers any more
    CHECK(chosen(LoaderKind::fabric, StableLoader{}, "1.20.11") == stable);
}

TEST_CASE_FIXTURE(Services, "a loader is offered unless it has no version for the game") {
    using Names = std::vector<std::string>;
    const Names all = {"vanilla", "fabric", "quilt", "forge", "neoforge"};
    CHECK(supported_loaders("1.20.1") == all);
    CHECK(supported_loaders("26.2") == Names{"vanilla", "fabric", "quilt", "neoforge"});
    // Only vanilla is left when the four loaders answer that they have nothing.
    CHECK(supported_loaders("b1.7.3") == Names{"vanilla"});
    CHECK(supported_loaders("1.5.2") == Names{"vanilla", "forge"});  // it no longer starts, and the list says so
    CHECK_THROWS_WITH_AS(loader_versions(LoaderKind::forge, "1.5.2"),
                         "remote request failed: Forge no longer starts with Minecraft 1.5.2", RemoteError);
    const std::string list = "/forge-maven/net/minecraftforge/forge/maven-metadata.xml";
    const std::string real = http::send({.url = server.url(list)}).body;
    // A page that is not the expected list gives an error, not an empty list, so Forge stays on
    // offer.
    server.serve(list, {.body = "<html>Sign in to this network</html>"});
    CHECK(supported_loaders("1.20.1") == all);
    server.serve(list, {.body = real});
    ::setenv("XDG_CACHE_HOME", (cache.path() / "none").c_str(), 1);
    // With a fresh cache folder and no service no list can be had, and all loaders are offered,
    // even Forge, which has nothing for 26.2 when its service answers.
    base::use_services(testing::StandIn().services());  // which nobody answers any more
    CHECK(supported_loaders("26.2") == all);
}
