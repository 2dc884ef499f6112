/*
 * Runs the CurseForge provider against a local server and checks both sides: the exact requests it
 * sends and the records or errors it makes of the replies. Some tests publish projects through
 * `content` and read them back, others serve handwritten JSON to reach nulls, wrong types and
 * failures. asked() returns the requests recorded so far and clears them, so where it is called
 * decides which requests a check sees. One test parses JSON without any server.
 */
#include "packwiz/providers/provider_fixture.h"

#include <doctest/doctest.h>

using namespace packwiz;

using Requests = std::vector<std::string>;

TEST_CASE_FIXTURE(Providers, "CurseForge is asked as it documents") {
    using curseforge::Curseforge;
    // Each case pairs a call with the one request it must cause, with parameters in the order in
    // which the code adds them. An id such as a/b must arrive as a%2Fb, so that it stays one part
    // of the path.
    struct {
        std::function<void(Curseforge&)> ask;
        std::string request;
    } cases[] = {
        {[](Curseforge& c) {
             // The blank becomes a plus, the offset goes out as index, and Fabric as 4. No sort is
             // given, so the field is 2.
             c.search({.query = "la mps",
                       .project_type = "mod",
                       .offset = 40,
                       .game_version = "1.20.1",
                       .loader = "fabric"});
         },
         "GET /curseforge/mods/search?gameId=432&classId=6&searchFilter=la+mps&sortField=2&sortOrder=desc&index=40&"
         "pageSize=20&gameVersion=1.20.1&modLoaderType=4"},
        {[](Curseforge& c) {
             // Of two versions and two loaders only the first is sent, the loader whatever its
             // letter case. "abc" is no number and drops out of the categories, which leaves
             // [12,7] in escaped form.
             c.search({.project_type = "modpack",
                       .filters = {.categories = {"12", "abc", "7"},
                                   .sort = "newest",
                                   .game_versions = {"1.21", "1.20"},
                                   .loaders = {"NeoForge", "fabric"}}});
         },
         "GET /curseforge/mods/search?gameId=432&classId=4471&searchFilter=&sortField=3&sortOrder=desc&index=0&"
         "pageSize=20&gameVersion=1.21&modLoaderType=6&categoryIds=%5B12%2C7%5D"},
        {[](Curseforge& c) {
             // Allowing any version drops gameVersion although the search has one. "datapack" has
             // no loader number, so modLoaderType is absent without any filter asking for that.
             c.search({.project_type = "datapack",
                       .filters = {.sort = "downloads", .allow_any_version = true},
                       .game_version = "1.20.1",
                       .loader = "datapack"});
         },
         "GET /curseforge/mods/search?gameId=432&classId=6945&searchFilter=&sortField=6&sortOrder=desc&index=0&"
         "pageSize=20"},
        {[](Curseforge& c) { c.list_versions("5"); }, "GET /curseforge/mods/5/files?pageSize=50"},
        {[](Curseforge& c) { c.list_versions("a/b", "1.20.1", "datapack"); },
         "GET /curseforge/mods/a%2Fb/files?gameVersion=1.20.1&pageSize=50"},
        {[](Curseforge& c) {
             // Only the file id is sent; project 5 matters to the cache key alone.
             c.resolve_version({"5", "7"});
         },
         R"(POST /curseforge/mods/files {"fileIds":[7]})"},
        {[](Curseforge& c) { c.project("5"); }, R"(POST /curseforge/mods {"modIds":[5]})"},
        {[](Curseforge& c) {
             c.changelog({"5", "7"});
         },
         "GET /curseforge/mods/5/files/7/changelog"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.request);
        // A new client for each case. The count of one below holds because asked() cleared the
        // previous round's request.
        auto client = curseforge();
        // Nothing is published here, so a call may well fail. failure() takes the exception, as
        // only the request counts.
        failure([&] { c.ask(client); });
        REQUIRE(server.requests().size() == 1);
        CHECK(server.requests()[0].header("x-api-key") == "key");
        CHECK(asked() == Requests{c.request});
    }
}

TEST_CASE_FIXTURE(Providers, "CurseForge's answers in the common form") {
    // Published first because the second file of Lamps depends on its id.
    const auto library = content.publish("curseforge", {.title = "Library", .files = {{.name = "library.jar"}}});
    // The first file may only be downloaded by hand. The second has a version, loader, dependency
    // and changelog to follow through the conversion.
    const auto lamps = content.publish("curseforge", {.title = "Lamps",
                                                      .files = {{.name = "lamps 1.jar", .manual_only = true},
                                                                {.name = "lamps-2.jar",
                                                                 .version = "2",
                                                                 .loaders = {"neoforge"},
                                                                 .dependencies = {library.id},
                                                                 .changelog = "Brighter."}},
                                                      .description = "Light.",
                                                      .author = "lampwright",
                                                      .categories = {"Decoration"},
                                                      .downloads = 5});
    const testing::PublishedFile &blocked = lamps.files[0], &file = lamps.files[1];
    auto client = curseforge();

    const auto found = client.search({.query = "lamp", .project_type = "mod"});
    REQUIRE(found.size() == 1);
    CHECK(found[0].categories == std::vector<std::string>{"Decoration"});
    CHECK(found[0].source == "curseforge");
    CHECK(found[0].banner_url == server.url("/content/pictures/large/lamps.bmp"));

    // "Client" comes among the game versions and stays there, as it is no known loader, while
    // "neoforge" moves to the loaders. The true in the dependency means that it is required.
    const ResolvedVersion version{file.version_id,
                                  "Lamps 2",
                                  "lamps-2.jar",
                                  file.url,
                                  std::nullopt,
                                  file.sha1,
                                  {"1.20.1", "Client"},
                                  {"neoforge"},
                                  {{library.id, std::nullopt, true}}};
    // The list and the look-up by id must give equal records for one file.
    CHECK(client.list_versions(lamps.id, "1.20.1", "neoforge") == std::vector{version});
    CHECK(client.resolve_version({lamps.id, file.version_id}) == version);
    const auto by_hand = client.resolve_version({lamps.id, blocked.version_id});
    REQUIRE(by_hand);
    CHECK(by_hand->manual_only);
    CHECK(by_hand->url == blocked.url);  // where the file servers would have it
    CHECK(client.changelog({lamps.id, file.version_id}) == "Brighter.");

    const std::string id = lamps.id;
    // Makes the cache remember the project without its body, which projects() doesn't ask for.
    CHECK(client.projects({&id, 1})[0]->title == "Lamps");
    // Discards the requests so far, so that the next check sees only what project() sends.
    asked();
    const auto project = client.project(id);
    REQUIRE(project);
    CHECK(project->body == "<p>Light.</p>");
    CHECK(project->author == "lampwright");
    CHECK(project->url == "https://www.curseforge.com/minecraft/mc-mods/lamps");
    CHECK(asked() == Requests{"GET /curseforge/mods/" + id + "/description"});  // the rest was known
    // Now the body is remembered as well, and the file since its first look-up, so neither call
    // may send anything.
    CHECK(client.project(id) == project);
    CHECK(client.resolve_version({lamps.id, file.version_id}) == version);
    CHECK(asked().empty());
}

TEST_CASE_FIXTURE(Providers, "files of early years need not name Forge, and server packs are no versions") {
    // Publishes one file for Forge, one that names no loader, one for LiteLoader and a server
    // pack, all for the same game version.
    const auto publish = [&](const std::string& title, const std::string& game_version) {
        return content.publish(
            "curseforge",
            {.title = title,
             .files = {{.name = "1.jar", .game_versions = {game_version}, .loaders = {"forge"}},
                       {.name = "2.jar", .game_versions = {game_version}, .loaders = {}},
                       {.name = "3.jar", .game_versions = {game_version}, .loaders = {"liteloader"}},
                       {.name = "server.zip", .game_versions = {game_version}, .loaders = {}, .server_pack = true}}});
    };
    auto client = curseforge();
    // Joins the names in the order listed, so the checks cover the order too, newest first.
    const auto files = [&](const std::string& id, const std::string& game_version, const std::string& loader) {
        std::string names;
        for (const auto& version : client.list_versions(id, game_version, loader)) names += version.filename + " ";
        return names;
    };
    const auto old = publish("Old lamps", "1.7.10"), present = publish("Lamps", "1.20.1");
    // No loader is sent for 1.7.10, so the whole list comes back. files() drops the server pack
    // and list_versions the LiteLoader file, which leaves the Forge file and the one without a
    // loader.
    CHECK(files(old.id, "1.7.10", "forge") == "2.jar 1.jar ");
    // Here the loader is sent. list_versions itself would keep 2.jar, which names none, so the
    // empty result shows that the query had the filter.
    CHECK(files(old.id, "1.7.10", "fabric") == "");
    // 1.20.1 isn't older than 1.14, so Forge is asked for and 2.jar no longer counts as a Forge
    // file.
    CHECK(files(present.id, "1.20.1", "forge") == "1.jar ");

    // With no file that names Forge, a search or update check that insisted on the loader would
    // find nothing.
    const auto unnamed =
        content.publish("curseforge", {.title = "Older lamps",
                                       .files = {{.name = "1.jar", .game_versions = {"1.7.10"}, .loaders = {}},
                                                 {.name = "2.jar", .game_versions = {"1.7.10"}, .loaders = {}}}});
    CHECK(
        client.search({.query = "older", .project_type = "mod", .game_version = "1.7.10", .loader = "forge"}).size() ==
        1);
    // Only the project id of an installed version is used to look for the newest one. Both files
    // fit, and the higher id wins.
    const VersionRef installed{unnamed.id, unnamed.files[0].version_id};
    CHECK(client.newest_versions({&installed, 1}, "1.7.10", "forge").at(unnamed.id).value().filename == "2.jar");
}

TEST_CASE_FIXTURE(Providers, "a description that could not be had is asked for again") {
    const std::string id = content.publish("curseforge", {.title = "Lamps", .description = "Light."}).id;
    const std::string path = "/curseforge/mods/" + id + "/description";
    // The first request for the description fails, the second succeeds.
    server.serve_in_turn(path, {{.status = 500}, {.body = R"({"data":"<b>Light.</b>"})"}});
    // The failure gives an empty body and no exception. Had it been remembered as an empty body,
    // the next client would not ask again and the last check would fail.
    CHECK(curseforge().project(id)->body.empty());
    CHECK(curseforge().project(id)->body == "<b>Light.</b>");
}

TEST_CASE_FIXTURE(Providers, "files are listed by their number, the newest first") {
    const auto file = [](const char* id) { return std::string(R"({"id":)") + id + R"(,"fileName":"f"})"; };
    // The ids come in neither rising nor falling order, and one has fewer digits. Sorting them as
    // text would put 999999 first, and keeping the order of the reply would fail as well.
    server.serve("/curseforge/mods/5/files", {.body = R"({"data":[)" + file("999999") + "," + file("5000000") + "," +
                                                      file("4000000") + R"(],"pagination":{}})"});
    std::vector<std::string> ids;
    for (const ResolvedVersion& version : curseforge().list_versions("5")) ids.push_back(version.version_id);
    CHECK(ids == std::vector<std::string>{"5000000", "4000000", "999999"});
}

TEST_CASE("what CurseForge says of a file and a project") {
    const auto file = json::from_text<curseforge::ApiFile>(
        R"({"id":1000,"fileName":"My Mod+.jar","displayName":"","downloadUrl":"","gameVersions":["1.20.1","NeoForge",)"
        R"("FABRIC"," Forge"],"hashes":[{"value":"m","algo":2},{"value":"X","algo":1},{"value":"Y","algo":1}],)"
        R"("dependencies":[{"modId":0,"relationType":3},{"modId":5,"relationType":1},{"modId":7,"relationType":2},)"
        R"({"modId":9,"relationType":3}]})");
    // resolve() consumes its file, so it works on a copy.
    const ResolvedVersion version = curseforge::ApiFile(file).resolve();
    // An empty display name gives way to the file name.
    CHECK(version.version_number == "My Mod+.jar");
    // An empty address counts as none, and one is built from the id: 1000 splits into 1000 / 1000
    // = 1 and 1000 % 1000 = 0. The blank and the plus in the name are escaped.
    CHECK(version.url.ends_with("/files/1/0/My%20Mod%2B.jar"));
    // "m" has another algorithm; of the two SHA-1 values the first is taken.
    CHECK(version.sha1 == "X");
    // " Forge" with its leading blank matches no loader and so stays a game version.
    CHECK(version.game_versions == std::vector<std::string>{"1.20.1", " Forge"});
    CHECK(version.loaders == std::vector<std::string>{"neoforge", "fabric"});
    // Project 0 and relation 1 are dropped. Relation 2 becomes optional, 3 required.
    CHECK(version.dependencies == std::vector<VersionDep>{{"7", std::nullopt, false}, {"9", std::nullopt, true}});

    // The count arrives as a floating-point number. Fractions are cut off, negative numbers become
    // 0, and 1e300 becomes the largest 64-bit value, since converting a double out of range is
    // undefined.
    struct {
        const char* count;
        std::uint64_t downloads;
    } counts[] = {{"12.9", 12}, {"-1", 0}, {"1e300", 18446744073709551615u}, {"7", 7}};
    for (const auto& c : counts) {
        CAPTURE(c.count);
        const std::string text = R"({"id":1,"name":"a","logo":{"url":null},"links":{"websiteUrl":""},"downloadCount":)";
        const auto mod = json::from_text<curseforge::ApiMod>(text + c.count + "}");
        // Both into_hit() and project() consume the mod, so each gets its own copy. The empty
        // website address must come out as none.
        CHECK(curseforge::ApiMod(mod).into_hit("mod").downloads == c.downloads);
        CHECK(!curseforge::ApiMod(mod).project().url);
    }
}

// A list can't be served from the cache, so every round really meets its new reply. The cases are
// an id that is no whole number, a reply without data, one that is no JSON, and a failing status.
TEST_CASE_FIXTURE(Providers, "replies that CurseForge should not send are errors") {
    struct {
        testing::Reply reply;
        std::string error;
    } cases[] = {
        {{.body = R"({"data":[{"id":1.5,"fileName":"a"}]})"}, "data[0].id: invalid type: floating point"},
        {{.body = R"({"pagination":{}})"}, "missing field `data`"},
        {{.body = "<html>"}, "unreadable reply: expected value"},
        {{.status = 503}, " -> 503 Service Unavailable"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.error);
        server.serve("/curseforge/mods/5/files", c.reply);
        const std::string error = failure([&] { curseforge().list_versions("5"); });
        CAPTURE(error);
        // The message names the path without the query, although pageSize was sent, because ask
        // builds the source from the path alone.
        CHECK(error.starts_with("network error: curseforge " + server.url("/curseforge/mods/5/files -> ")));
        CHECK(error.find(c.error) != std::string::npos);
    }
}

TEST_CASE_FIXTURE(Providers, "what CurseForge leaves open or has odd takes nothing else along") {
    // The first file has no usable id and is dropped by itself. In the second, null stands for a
    // field left out, and nulls within lists are skipped.
    server.serve(
        "/curseforge/mods/5/files",
        {.body =
             R"({"data":[{"id":null,"fileName":"b.jar"},{"id":1,"modId":null,"displayName":null,"fileName":"a.jar",)"
             R"("downloadUrl":null,"gameVersions":[null,"1.20.1"],"hashes":[null,{"value":"X","algo":1}],)"
             R"("dependencies":null,"isServerPack":null}]})"});
    // Without an address the file has to be fetched by hand, but still gets the address built from
    // its id: 1 / 1000 = 0 and 1 % 1000 = 1.
    const ResolvedVersion version{.version_id = "1",
                                  .version_number = "a.jar",
                                  .filename = "a.jar",
                                  .url = server.url("/curseforge-cdn/files/0/1/a.jar"),
                                  .sha1 = "X",
                                  .game_versions = {"1.20.1"},
                                  .manual_only = true};
    CHECK(curseforge().list_versions("5") == std::vector{version});

    // A logo with a number for its address and a negative thumbs-up count must not cost the first
    // project its place. The second has its id as text and is dropped, so one hit remains.
    server.serve("/curseforge/mods/search",
                 {.body = R"({"data":[{"id":1,"name":"a","slug":null,"summary":null,"logo":{"url":5},"authors":null,)"
                          R"("downloadCount":null,"links":null,"categories":[null,{"name":"Food"}],"classId":null,)"
                          R"("dateModified":null,"thumbsUpCount":-1,"screenshots":null},{"id":"3","name":"c"}]})"});
    const auto hits = curseforge().search({});
    REQUIRE(hits.size() == 1);
    CHECK(hits[0].categories == std::vector<std::string>{"Food"});
}

TEST_CASE_FIXTURE(Providers, "the key goes to CurseForge and to nobody else") {
    // A second server that the first redirects to. Its own record shows which headers arrived
    // there.
    testing::StandIn elsewhere;
    elsewhere.serve("*", {.body = R"({"data":[]})"});
    server.serve("/curseforge/mods/search", testing::redirect(elsewhere.url("/search")));
    CHECK(curseforge().search({}).empty());
    CHECK(server.requests("/curseforge/mods/search").at(0).header("x-api-key") == "key");
    CHECK(elsewhere.requests().at(0).header("x-api-key").empty());

    // Without a key the proxy serves, if there is one.
    CHECK(failure([&] { curseforge(" ").search({}); }) ==
          "Add a CurseForge API key in Settings to browse CurseForge content");
    // The options must fail as the search does, though their requests go through ask_kindly,
    // because address() is called first.
    CHECK(failure([&] { curseforge("").filter_options("mod"); }).starts_with("Add a CurseForge API key"));
    std::string services = server.services();
    const std::string none = R"("curseforge-proxy": "")";
    // Puts the second server in place of the empty proxy entry. The search text must match the
    // services file to the letter, or replace() throws.
    services.replace(services.find(none), none.size(),
                     R"("curseforge-proxy": ")" + elsewhere.url("/v1/flame") + R"(")");
    base::use_services(services);
    CHECK(curseforge(" ").search({}).empty());
    // The request's path is added to the proxy's own, which gives /v1/flame/mods/search.
    CHECK(elsewhere.requests("/v1/flame/mods/search").size() == 1);
}
