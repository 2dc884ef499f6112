#include "packwiz/providers/provider_fixture.h"

#include <doctest/doctest.h>

using namespace packwiz;

using Requests = std::vector<std::string>;

TEST_CASE("a search becomes Modrinth's conditions") {
    // The whole text is compared, so the order of the conditions counts too: created comes before
    // modified, though the row sets them the other way round. Chosen versions and loaders replace
    // those of the instance, here 1.16.5 and fabric, and do so even with allow_any_version set. An
    // environment of "both" adds no condition.
    struct {
        const char* what;
        Search search;
        std::string facets;
    } cases[] = {
        {"the instance's version and loader",
         {.project_type = "mod", .game_version = "1.20.1", .loader = "fabric"},
         R"([["project_type:mod"],["versions:1.20.1"],["categories:fabric"]])"},
        {"chosen ones in their place",
         {.project_type = "mod",
          .filters = {.game_versions = {"1.21", "1.20.1"}, .loaders = {"forge", "quilt"}, .allow_any_version = true},
          .game_version = "1.16.5",
          .loader = "fabric"},
         R"([["project_type:mod"],["versions:1.21","versions:1.20.1"],["categories:forge","categories:quilt"]])"},
        {"any",
         {.project_type = "mod",
          .filters = {.allow_any_version = true, .allow_any_loader = true},
          .game_version = "1.20.1",
          .loader = "fabric"},
         R"([["project_type:mod"]])"},
        {"everything else",
         {.project_type = "modpack",
          .filters = {.categories = {"magic", "a\"b"},
                      .environment = "server",
                      .open_source = true,
                      .license = "MIT",
                      .updated_after = -5,
                      .created_after = 7}},
         R"([["project_type:modpack"],["categories:magic"],["categories:a\"b"],["server_side:required"],)"
         R"(["open_source:true"],["license:MIT"],["created_timestamp>=7"],["modified_timestamp>=-5"]])"},
        {"an unknown side", {.project_type = "mod", .filters = {.environment = "both"}}, R"([["project_type:mod"]])"},
    };
    for (const auto& c : cases) {
        // Printed when a check fails; otherwise nothing would tell which row it was.
        CAPTURE(c.what);
        CHECK(modrinth::build_search_facets(c.search) == c.facets);
    }
}

TEST_CASE_FIXTURE(Providers, "Modrinth is asked as it documents") {
    using modrinth::Modrinth;
    // Each row is one call and the one request it must cause, with the body after a space for a
    // POST. A space becomes + in a query but %20 in a path, and %5B%22CD%22%5D is ["CD"].
    struct {
        std::function<void(Modrinth&)> ask;
        std::string request;
    } cases[] = {
        {[](Modrinth& m) {
             // An offset of 40 skips two pages, as the limit is fixed at 20.
             m.search({.query = "la mps", .project_type = "mod", .filters = {.sort = "newest"}, .offset = 40});
         },
         "GET /modrinth/search?query=la+mps&limit=20&offset=40&index=newest&facets="
         "%5B%5B%22project_type%3Amod%22%5D%5D"},
        {[](Modrinth& m) { m.search({.project_type = "mod", .filters = {.sort = "Newest"}}); },
         "GET /modrinth/search?query=&limit=20&offset=0&index=relevance&facets=%5B%5B%22project_type%3Amod%22%5D%5D"},
        {[](Modrinth& m) { m.list_versions("AB"); }, "GET /modrinth/project/AB/version"},
        {[](Modrinth& m) { m.list_versions("a/b?", "1.20.1", "fabric"); },
         "GET /modrinth/project/a%2Fb%3F/version?game_versions=%5B%221.20.1%22%5D&loaders=%5B%22fabric%22%5D"},
        {[](Modrinth& m) {
             // "CD" has the form of an id. One that has not would cause no request, and the row
             // would fail.
             m.resolve_version({"AB", "CD"});
         },
         "GET /modrinth/versions?ids=%5B%22CD%22%5D"},
        {[](Modrinth& m) { m.project("lamps"); }, "GET /modrinth/projects?ids=%5B%22lamps%22%5D"},
        {[](Modrinth& m) {
             // The space shows that changelog() encodes an id instead of refusing it, unlike
             // resolve_versions().
             m.changelog({"AB", "C D"});
         },
         "GET /modrinth/version/C%20D"},
        {[](Modrinth& m) { m.find_files({"0a"}); },
         R"(POST /modrinth/version_files {"algorithm":"sha512","hashes":["0a"]})"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.request);
        auto client = modrinth();
        // Nothing is published, so a call may well end in an error. failure() catches it, because
        // only the request matters here.
        failure([&] { c.ask(client); });
        // Comparing the whole list also proves that no second request followed: project() must not
        // look for the author of a project that was not found. Reading the list empties it for the
        // next row.
        CHECK(asked() == Requests{c.request});
    }
}

TEST_CASE_FIXTURE(Providers, "Modrinth's answers in the common form") {
    // Published first because Lamps needs its id for the dependency.
    const auto library = content.publish("modrinth", {.title = "Library", .files = {{.name = "library.jar"}}});
    // Only the second file is for 1.20.1 and fabric, so the filtered list below must hold exactly
    // one version and the full list two.
    const auto lamps = content.publish("modrinth", {.title = "Lamps",
                                                    .files = {{.name = "lamps-1.jar", .loaders = {"forge"}},
                                                              {.name = "lamps-2.jar",
                                                               .version = "2",
                                                               .game_versions = {"1.20.1", "26.2"},
                                                               .dependencies = {library.id},
                                                               .changelog = "Brighter."}},
                                                    .description = "Light.",
                                                    .author = "lampwright",
                                                    .downloads = 5});
    const testing::PublishedFile& file = lamps.files[1];
    auto client = modrinth();

    const auto found = client.search({.query = "lamp", .project_type = "mod"});
    REQUIRE(found.size() == 1);
    CHECK(found[0].title == "Lamps");
    CHECK(found[0].source == "modrinth");
    // The hit's banner is the large picture, not the icon.
    CHECK(found[0].banner_url == server.url("/content/pictures/large/lamps.bmp"));

    // The dependency names a project but no version, and is required.
    const ResolvedVersion version{file.version_id,    "2",         "lamps-2.jar",
                                  file.url,           file.sha512, file.sha1,
                                  {"1.20.1", "26.2"}, {"fabric"},  {{library.id, std::nullopt, true}}};
    CHECK(client.list_versions(lamps.id, "1.20.1", "fabric") == std::vector{version});
    CHECK(client.list_versions(lamps.id).size() == 2);
    CHECK(client.resolve_version({lamps.id, file.version_id}) == version);
    CHECK(client.changelog({lamps.id, file.version_id}) == "Brighter.");
    // "00" belongs to no file; it must not disturb the answer for the known digest.
    CHECK(client.find_files({file.sha512, "00"}).at(file.sha512).project_id == lamps.id);

    const Project project{lamps.id,
                          "Lamps",
                          "Light.",
                          "# Lamps\n\nLight.",
                          server.url("/content/pictures/lamps.bmp"),
                          server.url("/modrinth-web/project/lamps"),
                          5,
                          "lampwright",
                          {{server.url("/content/pictures/large/lamps.bmp"), "Evening"}}};
    CHECK(client.project(lamps.id) == project);
    // Drops the requests made so far, so that the check for none covers just the two calls that
    // follow.
    asked();
    CHECK(client.project(lamps.id) == project);
    CHECK(client.resolve_version({lamps.id, file.version_id}) == version);
    CHECK(asked().empty());  // remembered
    // Finds the project by its slug in another case. It stands after the check for no requests
    // because this spelling has not been asked for before.
    CHECK(client.project("LAMPS") == project);
    // A project that does not exist is nothing, not an error.
    CHECK(!client.project("lanterns"));

    // With an organization, its name is the author, and the members are not asked for.
    const auto team = content.publish("modrinth", {.title = "Lanterns", .organization = "Light Works"});
    CHECK(client.project(team.id).value().author == "Light Works");
    // The same outage has two outcomes: project() throws, projects() leaves a gap. "candles" has
    // not been asked for before, so the cache cannot answer for it.
    server.serve("/modrinth/projects", {.status = 503});
    CHECK(failure([&] { client.project("candles"); }) == "network error: projects -> 503 Service Unavailable");
    CHECK(!client.projects(std::vector<std::string>{"candles"}).front());
}

TEST_CASE_FIXTURE(Providers, "many versions and projects cost few requests, and none the next time") {
    std::vector<VersionRef> refs;
    std::vector<std::string> ids;
    // 250 is more than the 200 ids that fit in one request, so versions and projects need two
    // requests each.
    for (int i = 0; i < 250; ++i) {
        const auto made =
            content.publish("modrinth", {.title = "Mod " + std::to_string(i), .files = {{.name = "a.jar"}}});
        refs.push_back({made.id, made.files[0].version_id});
        ids.push_back(made.id);
    }
    // After both insertions the unknown id is at 7 and the malformed one at 9. What was at 7 is
    // now at 8, and the last, once 249, is at 251; the checks below use these places.
    refs.insert(refs.begin() + 7, {ids[0], "unknown0"});
    refs.insert(refs.begin() + 9, {ids[0], "../x"});
    // The second round has a new client but the same folder. Only "unknown0" causes a request
    // then: it was never found, so it is not remembered, and "../x" is not sent at all.
    for (const std::size_t requests : {4, 1}) {  // the unknown one is looked for again
        auto client = modrinth();
        const auto versions = client.resolve_versions(refs);
        const auto projects = client.projects(ids);
        CHECK(asked().size() == requests);
        REQUIRE(versions.size() == 252);
        CHECK(!versions[7]);
        CHECK(!versions[9]);
        // A neighbour of both gaps and the very last entry: an answer that slipped by one place
        // would show here.
        CHECK(versions[8]->version_id == refs[8].version_id);
        CHECK(versions[251]->version_id == refs[251].version_id);
        CHECK(projects[249]->title == "Mod 249");
    }
}

TEST_CASE_FIXTURE(Providers, "the newest versions of many projects cost a few requests at either provider") {
    for (const std::string name : {"modrinth", "curseforge"}) {
        CAPTURE(name);
        std::vector<VersionRef> installed;
        std::vector<std::string> newest;
        for (int i = 0; i < 250; ++i) {
            // The first file is the installed one and the second is the right answer. The third
            // and fourth are published later but are for another loader and another game version,
            // so picking simply the last would fail.
            const auto made = content.publish(name, {.title = name + std::to_string(i),
                                                     .files = {{.name = "1.jar"},
                                                               {.name = "2.jar"},
                                                               {.name = "3.jar", .loaders = {"forge"}},
                                                               {.name = "4.jar", .game_versions = {"1.21"}}}});
            installed.push_back({made.id, made.files[0].version_id});
            newest.push_back(made.files[1].version_id);
        }
        // Its only file is for 1.7.10, so nothing fits 1.20.1: the project must be in the result,
        // with an empty value.
        const auto old =
            content.publish(name, {.title = "Old", .files = {{.name = "o.jar", .game_versions = {"1.7.10"}}}});
        installed.push_back({old.id, old.files[0].version_id});
        installed.push_back({"999999", "999999"});  // gone
        // Clears the list so that only what newest_versions() asks is counted.
        asked();
        const std::unique_ptr<Provider> provider =
            name == "modrinth" ? std::unique_ptr<Provider>(std::make_unique<modrinth::Modrinth>(modrinth()))
                               : std::make_unique<curseforge::Curseforge>(curseforge());
        const auto found = provider->newest_versions(installed, "1.20.1", "fabric");
        // For Modrinth: 252 versions are resolved in two requests, and their 251 digests, fewer
        // than 500, fit in a third.
        CHECK(asked().size() <= 3);
        // 250 updated projects and the old one. The one that is gone has no digest to ask with and
        // is missing.
        REQUIRE(found.size() == 251);
        for (std::size_t i = 0; i < newest.size(); ++i)
            CHECK(found.at(installed[i].project_id)->version_id == newest[i]);
        // at() throws for a missing key, so this also proves that the entry exists.
        CHECK(!found.at(old.id));
    }
}

TEST_CASE_FIXTURE(Providers, "a file that two projects have is not updated to the other one's") {
    // Both projects get a first file with the same bytes and so the same digest, while their
    // second files have different names.
    const auto publish = [&](const std::string& title) {
        return content.publish(
            "modrinth", {.title = title, .files = {{.name = "1.jar", .bytes = "same"}, {.name = title + "-2.jar"}}});
    };
    // Both are published before the loop starts, so the server knows two owners of the file in
    // either round.
    for (const auto& made : {publish("Lamps"), publish("Copy of Lamps")}) {
        const VersionRef installed{made.id, made.files[0].version_id};
        const auto found = modrinth().newest_versions({&installed, 1}, "1.20.1", "fabric");
        // The reply may name the other project, and the result then lacks this one, which is
        // allowed. If it is there, it must be the project's own second file.
        if (found.contains(made.id)) CHECK(found.at(made.id)->version_id == made.files[1].version_id);
    }
}

TEST_CASE_FIXTURE(Providers, "one version that cannot be read does not spoil the update of all others") {
    const auto made = content.publish("modrinth", {.title = "Lamps", .files = {{.name = "1.jar"}}});
    const VersionRef installed{made.id, made.files[0].version_id};
    // Carries the real project's id, because newest_versions() drops a version of another project.
    const std::string version = R"({"id":"new","project_id":")" + made.id + R"(","version_number":"2","files":)" +
                                R"([{"url":"u","filename":"f"}]})";
    // Only this path gets a fixed reply; the installed version is still resolved from what was
    // published. The entry "0a" has no usable id and must be left out without costing the other
    // one.
    server.serve("/modrinth/version_files/update",
                 {.body = R"({"0a":{"id":null},")" + made.files[0].sha512 + R"(":)" + version + "}"});
    CHECK(modrinth().newest_versions({&installed, 1}, "1.20.1", "fabric").at(made.id)->version_id == "new");
}

TEST_CASE_FIXTURE(Providers, "replies that Modrinth should not send are errors, never wrong results") {
    // Lacks its closing brace so that the rows can add fields: one adds a loader list of null,
    // another a second id.
    const std::string version = R"({"id":"a","version_number":"1","files":[{"url":"u","filename":"f"}])";
    // An unreadable entry is passed over while another one can be read, as in the second row. When
    // it is the only one, as in the third, its error is reported. A wrong outer shape, trailing
    // text or an empty reply fails as a whole.
    struct {
        std::string reply, error;
    } cases[] = {
        {"[" + version + "}]", "none"},
        {"[" + version + R"(,"loaders":null},{"id":"b"}])", "none"},
        {R"([{"id":"a"}])", "missing field `version_number`"},
        {R"([{"id":1.5,"version_number":"1"}])", "id: invalid type: floating point `1.5`, expected a string"},
        {"[" + version + R"(,"id":"b"}])", "duplicate field `id`"},
        {"[" + version + "}] x", "trailing characters"},
        {R"({"error":"x"})", "invalid type: map, expected a sequence"},
        {"", "EOF while parsing"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.reply);
        // Takes the place of the previous row's reply. list_versions() does not use the cache, so
        // each reply is really read.
        server.serve("/modrinth/project/x/version", {.body = c.reply});
        const std::string error = failure([&] { modrinth().list_versions("x"); });
        CAPTURE(error);
        // failure() returns "none" when nothing was thrown, so the rows that should succeed pass
        // through the same check.
        CHECK(error.find(c.error) != std::string::npos);
        CHECK((c.error == "none" || error.starts_with("network error: versions -> unreadable reply: ")));
    }
    server.serve("/modrinth/search", {.status = 503});
    CHECK(failure([&] { modrinth().search({}); }) == "network error: search -> 503 Service Unavailable");
    // The first hit, with nothing but an id, is dropped. The second shows what absent fields
    // become: empty texts and lists, 0 downloads, and null for those that may be missing.
    server.serve(
        "/modrinth/search",
        {.body = R"({"hits":[{"project_id":"b"},{"project_id":"a","title":"A","icon_url":null,"follows":null}]})"});
    CHECK(json::to_text(modrinth().search({})) ==
          R"([{"project_id":"a","slug":"","title":"A","description":"","icon_url":null,"downloads":0,"author":"",)"
          R"("project_type":"","versions":[],"source":"modrinth","categories":[],"date_modified":null,"follows":null,)"
          R"("banner_url":null}])");
}

TEST_CASE("the file of a version is its primary one") {
    // Puts the given files into a version with two fixed dependencies. The first names neither a
    // project nor a version.
    const auto resolved = [](const std::string& files) {
        auto version = json::from_text<modrinth::ApiVersion>(R"({"id":"a","version_number":"1","files":[)" + files +
                                                             R"(],"dependencies":[{"dependency_type":"required"},)"
                                                             R"({"version_id":"v","dependency_type":"Required"}]})");
        return std::move(version).resolve();
    };
    const std::string plain = R"({"url":"u","filename":"A"})", primary = R"({"url":"u","filename":"B","primary":true})";
    // The primary file wins although a plain one stands before it.
    CHECK(resolved(plain + "," + primary + "," + primary)->filename == "B");
    CHECK(resolved(plain + "," + plain)->filename == "A");
    // A version without files resolves to nothing, as Provider promises for resolve_versions().
    CHECK(!resolved(""));
    // The dependency that points nowhere is gone. The other one is kept but not required, since
    // "Required" with a capital does not count as "required".
    CHECK(resolved(plain)->dependencies == std::vector<VersionDep>{{std::nullopt, "v", false}});
}
