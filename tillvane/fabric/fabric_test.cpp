/*
 * Installs loaders of the Fabric family against a local server and checks the started game, the
 * events, the requests and the error texts. The fixture puts the loader services on the server,
 * and some cases then replace single answers to reach failures and unusual lists. Files and
 * recorded events stay for the length of a case, so its later steps depend on what its earlier
 * installations left.
 */
#include "tillvane/fabric/fabric.h"

#include "base/digest.h"
#include "base/http.h"
#include "testing/loader_services.h"
#include "tillvane/loader_error.h"
#include "tillvane/moj/install_fixture.h"

using namespace tillvane;
using fabric::ApiKind;
using fabric::Choice;
using Kind = fabric::Choice::Kind;

namespace {

struct FabricFixture : InstallFixture {
    FabricFixture() { testing::serve_loaders(server, services); }

    // Installer replaces the version inside the game's installer, so what is passed to installer()
    // does not matter. A default stop token never asks to stop.
    Game install(ApiKind kind, const Choice& game, const Choice& loader) {
        return fabric::Installer{installer(""), kind, game, loader}.install_dyn(handler, {});
    }
    // Only a LoaderError becomes text. An exception of another type passes through and fails the
    // test, which also checks that such types do not get out of install_dyn().
    std::string error(ApiKind kind, const Choice& game, const Choice& loader) {
        try {
            install(kind, game, loader);
        } catch (const LoaderError& error) { return error.what(); }
        return "no error";
    }
};

}  // namespace

TEST_CASE_FIXTURE(FabricFixture, "the loaders of the Fabric family start the game, and again without network") {
    const struct {
        ApiKind kind;
        const char* game;
        Choice loader;
        // The id begins with the service's own prefix, but the jar need not: LegacyFabric and
        // Babric expect a fabric-loader jar.
        const char *id, *jar;
    } cases[] = {
        {ApiKind::Fabric, "1.20.1", {Kind::stable}, "fabric-1.20.1-0.16.9", "fabric-loader-0.16.9.jar"},
        {ApiKind::Fabric, "26.2", {Kind::unstable}, "fabric-26.2-0.17.0-beta.1", "fabric-loader-0.17.0-beta.1.jar"},
        {ApiKind::Fabric, "1.16.5", {Kind::name, "0.15.11"}, "fabric-1.16.5-0.15.11", "fabric-loader-0.15.11.jar"},
        {ApiKind::Quilt, "1.20.1", {Kind::stable}, "quilt-1.20.1-0.26.3", "quilt-loader-0.26.3.jar"},
        {ApiKind::Quilt, "26.2", {Kind::unstable}, "quilt-26.2-0.27.0-beta.10", "quilt-loader-0.27.0-beta.10.jar"},
        {ApiKind::LegacyFabric, "1.12.2", {Kind::stable}, "legacyfabric-1.12.2-0.16.9", "fabric-loader-0.16.9.jar"},
        {ApiKind::Babric, "b1.7.3", {Kind::stable}, "babric-b1.7.3-0.15.6", "fabric-loader-0.15.6.jar"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.id);
        auto printed = start(install(c.kind, {Kind::name, c.game}, c.loader));
        CHECK(printed["loader"] == std::vector<std::string>{c.jar});
        // The value has a space at both ends, so the check fails if the argument is split or
        // trimmed on its way to the game.
        CHECK(contains(printed["property"], "FabricMcEmu= net.minecraft.client.main.Main "));
        // The game's jar comes last on the class path and is named after the loader's version id,
        // not after the game version.
        CHECK(fs::path(printed["class path"].back()).filename() == std::string(c.id) + ".jar");
    }
    go_offline();
    // Drops the requests of the first round, so that the last check sees only those of the second.
    server.forget_requests();
    // Each pair of kind and game stands once in the table, so a stable or unstable choice finds
    // just one installed loader, the one from the first round.
    for (const auto& c : cases) {
        CAPTURE(c.id);
        CHECK(start(install(c.kind, {Kind::name, c.game}, c.loader))["loader"] == std::vector<std::string>{c.jar});
    }
    CHECK(server.requests().empty());
}

TEST_CASE_FIXTURE(FabricFixture, "a loader's version document is fetched once") {
    install(ApiKind::Fabric, {Kind::stable}, {Kind::name, "0.15.11"});  // the newest game version
    REQUIRE(handler.count<event::FetchLoader>() == 1);
    CHECK(handler.count<event::FetchedLoader>() == 1);
    CHECK(read_version_metadata(installer("").versions / "fabric-26.2-0.15.11/fabric-26.2-0.15.11.json")->id ==
          "fabric-26.2-0.15.11");

    // The list of game versions, needed to resolve the stable game, matches the pattern too. The
    // profile is asked for after it, hence back().
    const testing::Request request = server.requests("/fabric/versions/*").back();
    CHECK(request.target == "/fabric/versions/loader/26.2/0.15.11/profile/json");
    CHECK(request.header("accept") == "application/json");
    CHECK(request.header("user-agent") == "tillvane/0.7.0");

    // The first installation resolved to 26.2, so this is the same pair by name. Events add up
    // over both calls, and a count that stays at 1 means that the stored document was used.
    install(ApiKind::Fabric, {Kind::name, "26.2"}, {Kind::name, "0.15.11"});
    CHECK(handler.count<event::FetchLoader>() == 1);
}

TEST_CASE_FIXTURE(FabricFixture, "what a profile says of its libraries is checked") {
    const std::string profile = "/fabric/versions/loader/1.20.1/0.16.9/profile/json";
    auto document = testing::GameServices::Json::parse(http::send({.url = server.url(profile)}).body);
    // A reference into the document: what install_with writes through it appears in the next
    // dump().
    auto& library = document["libraries"][1];
    const std::string bytes = base::read_file(LOADER_JARS "/loader.jar");
    const auto install_with = [&](std::size_t size, const std::string& sha1) {
        library["size"] = size;
        library["sha1"] = sha1;
        server.serve(profile, {.body = document.dump()});
        // Without this the stored version document could be used again and the changed profile
        // would never be read.
        fs::remove_all(folder.path() / "shared/versions/fabric-1.20.1-0.16.9");
        return error(ApiKind::Fabric, {Kind::name, "1.20.1"}, {Kind::name, "0.16.9"});
    };
    const std::string sha1 = base::hex_digest(base::DigestKind::sha1, bytes);
    // The right length with a wrong digest gets as far as the digest check, whose message names
    // the digest that was found.
    CHECK(install_with(bytes.size(), std::string(40, '0')).find("its SHA-1 is " + sha1) != std::string::npos);
    CHECK(install_with(bytes.size() + 1, sha1).find("bytes instead of") != std::string::npos);
    // Coming after two failures, this also shows that they leave nothing behind that stops a later
    // installation.
    CHECK(install_with(bytes.size(), sha1) == "no error");
}

TEST_CASE_FIXTURE(FabricFixture, "what the service does not offer is named") {
    const Choice game{Kind::name, "1.20.1"}, old{Kind::name, "1.2.5"}, stable{Kind::stable}, unstable{Kind::unstable};
    CHECK(error(ApiKind::Fabric, old, stable) ==
          R"(LatestVersionNotFound { game_version: Some("1.2.5"), stable: true })");
    CHECK(error(ApiKind::Quilt, old, unstable) ==
          R"(LatestVersionNotFound { game_version: Some("1.2.5"), stable: false })");
    // Both services are tried because they refuse an unknown loader with different statuses. The
    // same loader name gives two errors: the game is named if it has no loaders at all, else the
    // pair.
    for (const ApiKind kind : {ApiKind::Fabric, ApiKind::Quilt}) {
        CHECK(error(kind, old, {Kind::name, "0.1"}) == R"(GameVersionNotFound { game_version: "1.2.5" })");
        CHECK(error(kind, game, {Kind::name, "0.1"}) ==
              R"(LoaderVersionNotFound { game_version: "1.20.1", loader_version: "0.1" })");
    }
    CHECK(handler.count<event::FetchedLoader>() == 0);
    // Emptied so that the check below can show that a loader name with an unsafe path is turned
    // down before any event is sent.
    handler.events.clear();
    CHECK(
        error(ApiKind::Fabric, game, {Kind::name, "/../../x"})
            .starts_with(
                R"(Mojang(Base(Internal { error: "path is not relative or contains unsafe components", origin: "fabric-1)"));
    CHECK(handler.events.empty());

    server.serve("/fabric/versions/game", {.body = "[]"});
    CHECK(error(ApiKind::Fabric, stable, stable) == "LatestVersionNotFound { game_version: None, stable: true }");
    // A 503 does not mean "not found", so the error tells which request failed instead of naming a
    // missing version.
    server.serve("/fabric/versions/loader/1.20.1", {.status = 503});
    CHECK(error(ApiKind::Fabric, game, stable).ends_with(R"(origin: "request loader versions for game 1.20.1" })))"));
    // The list of loaders still answers 503 here, so this also shows that a loader given by name
    // does not depend on the list.
    server.serve("/fabric/versions/loader/1.20.1/0.16.9/profile/json", {.body = "{}"});
    CHECK(error(ApiKind::Fabric, game, {Kind::name, "0.16.9"}).find("missing field `id`") != std::string::npos);
}

TEST_CASE_FIXTURE(FabricFixture, "services that do not say which loaders are stable tell it by their names") {
    // One row of the service's answer. `more` is put right after the version, inside the loader
    // object, and so can add a "stable" field.
    const auto entry = [](const std::string& version, const std::string& more = "") {
        return R"({"loader": {"separator": ".", "build": 1, "maven": "g:a:)" + version + R"(", "version": ")" +
               version + '"' + more + "}}";
    };
    // In the first row 0.9.0-pre and 0.8.0-beta.2 are newer but unstable by name, which leaves
    // 0.7.9. The second needs numeric order, where 0.10.0 is above 0.9.0. The third has no stable
    // loader, so the newest of all is taken, beta.10 before beta.9. In the fourth the flags
    // overrule the names, and in the fifth null counts as no flag.
    const struct {
        std::string list;
        const char* chosen;
    } cases[] = {
        {entry("0.8.0-beta.2") + "," + entry("0.9.0-pre") + "," + entry("0.7.9"), "0.7.9"},
        {entry("0.9.0") + "," + entry("0.10.0-beta.1") + "," + entry("0.10.0"), "0.10.0"},
        {entry("0.9.0-beta.9") + "," + entry("0.9.0-beta.10"), "0.9.0-beta.10"},
        {entry("0.9", R"(, "stable": false)") + "," + entry("0.8-beta", R"(, "stable": true)"), "0.8-beta"},
        {entry("0.9-beta", R"(, "stable": null)") + "," + entry("0.8"), "0.8"},
    };
    for (const auto& c : cases) {
        server.serve("/quilt/versions/loader/1.20.1", {.body = "[" + c.list + "]"});
        handler.events.clear();
        // The result is ignored: the event names the chosen loader whether or not its profile can
        // be fetched.
        error(ApiKind::Quilt, {Kind::name, "1.20.1"}, {Kind::stable});
        REQUIRE(handler.count<event::FetchLoader>() == 1);
        for (const Event& event : handler.events)
            if (const auto* fetch = std::get_if<event::FetchLoader>(&event)) CHECK(fetch->loader_version == c.chosen);
    }
}
