#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/content_services.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <thread>

using namespace desktop;

namespace {

struct ContentPage : TestPage {
    testing::StandIn server;
    testing::ContentServices content{server};

    ContentPage() {
        base::use_services(server.services());
        Vornick_core::Instance instance;
        instance.id = instance.name = "a";
        instance.minecraft_version = "1.20.1";
        instance.loader = Vornick_core::LoaderKind::neo_forge;
        state.launcher.instances.create(instance);
    }

    // The answer to a call whose arguments are given with ' in place of ".
    std::string ask(std::string_view name, std::string arguments) {
        std::ranges::replace(arguments, '\'', '"');
        std::string answer = call(name, arguments);
        std::ranges::replace(answer, '"', '\'');
        return answer;
    }
    std::string last_request() const { return server.requests().back().target; }
};

}  // namespace

TEST_CASE_FIXTURE(ContentPage, "an instance finds what suits it") {
    struct {
        std::string arguments, request;
    } cases[] = {
        {"'instanceId':'a','projectType':'mod','source':'modrinth'",
         "facets=%5B%5B%22project_type%3Amod%22%5D%2C%5B%22versions%3A1.20.1%22%5D%2C%5B%22categories%3Aneoforge%22%5D"
         "%5D"},
        {"'instanceId':'a','projectType':'datapack','source':'CurseForge'",
         "%5B%22versions%3A1.20.1%22%5D%2C%5B%22categories%3Adatapack%22%5D%5D"},
        {"'instanceId':'a','projectType':'shader','source':'modrinth'", "%5B%22versions%3A1.20.1%22%5D%5D"},
        {"'instanceId':'a','projectType':'mod','source':'curseforge'", "&gameVersion=1.20.1&modLoaderType=6"},
        {"'instanceId':'a','projectType':'resourcepack','source':'curseforge'", "pageSize=20&gameVersion=1.20.1"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.arguments);
        CHECK(ask("search_content", "{'query':'','filters':{},'offset':0," + c.arguments + "}") == "[]");
        CHECK(last_request().ends_with(c.request));
    }

    const auto lamps = content.publish("curseforge", {.title = "Lamps",
                                                      .files = {{.name = "l1.jar", .loaders = {"neoforge"}},
                                                                {.name = "l2.jar", .loaders = {"fabric"}}}});
    CHECK(ask("content_versions",
              "{'instanceId':'a','projectId':'" + lamps.id + "','projectType':'mod','source':'curseforge'}") ==
          "[{'version_id':'" + lamps.files[0].version_id +
              "','version_number':'Lamps 1.0.0','game_versions':['1.20.1','Client'],'loaders':['neoforge']}]");
}

TEST_CASE_FIXTURE(ContentPage, "modpacks are shown before there is an instance") {
    const auto pack = content.publish("modrinth", {.title = "Valley",
                                                   .type = "modpack",
                                                   .files = {{.name = "v.mrpack", .changelog = " \n"}},
                                                   .description = "Calm.",
                                                   .author = "folk",
                                                   .downloads = 3});
    const std::string version = pack.files[0].version_id;
    const std::string hits = ask("search_modpacks", "{'source':'modrinth','query':'val','filters':{},'offset':0}");
    CHECK(hits.starts_with("[{'project_id':'" + pack.id + "','slug':'valley','title':'Valley',"));
    CHECK(ask("modpack_versions", "{'source':'modrinth','projectId':'" + pack.id + "'}") ==
          "[{'version_id':'" + version +
              "','version_number':'1.0.0','game_versions':['1.20.1'],'loaders':['fabric']}]");
    CHECK(ask("modpack_filter_options", "{'source':'curseforge'}").starts_with("{'categories':[{'id':'420',"));

    const std::string project = "{'instanceId':'','source':'modrinth','projectId':'" + pack.id + "'";
    CHECK(ask("content_detail", project + "}") ==
          "{'id':'" + pack.id + "','title':'Valley','description':'Calm.','body':'# Valley\\n\\nCalm.','icon_url':'" +
              server.url("/content/pictures/valley.bmp") + "','url':'" + server.url("/modrinth-web/project/valley") +
              "','downloads':3,'author':'folk','gallery':[{'url':'" + server.url("/content/pictures/large/valley.bmp") +
              "','title':'Evening'}]}");
    CHECK(ask("content_changelog", project + ",'versionId':'" + version + "'}") ==
          "'_No changelog provided for this version._'");

    CHECK(ask("content_detail", "{'instanceId':'','source':'curseforge','projectId':'77'}") ==
          "error: modpack error: Project not found");
    server.serve("/modrinth/search", {.status = 503});
    CHECK(ask("search_modpacks", "{'source':'modrinth','query':'','filters':{},'offset':0}") ==
          "error: modpack error: network error: search -> 503 Service Unavailable");
}

TEST_CASE_FIXTURE(ContentPage, "the names of a whole list cost a few requests") {
    std::string mods;
    std::vector<testing::PublishedFile> files;
    for (int i = 0; i < 100; ++i) {
        const bool modrinth = i % 2 == 0;
        const std::string source = modrinth ? "modrinth" : "curseforge";
        files.push_back(
            content.publish(source, {.title = "Mod " + std::to_string(i), .files = {{.name = "a.jar"}}}).files[0]);
        const std::string &project = files.back().project_id, &version = files.back().version_id;
        const std::string ids = modrinth ? R"("modrinth_id":")" + project + R"(","modrinth_version":")" + version + '"'
                                         : R"("curseforge_id":)" + project + R"(,"curseforge_file":)" + version;
        mods += (i ? ",{" : "{") + ids + R"(,"name":"x","filename":"x","path":"x","side":"both","category":"mods"})";
    }
    base::replace_file(state.launcher.paths.modpack_manifest("a"), R"({"mods":[)" + mods + "]}");

    std::vector<std::jthread> page;
    std::vector<std::string> answers(files.size());
    for (std::size_t i = 0; i < files.size(); ++i)
        page.emplace_back([&, i] {
            answers[i] = ask("mod_info", "{'instanceId':'a','source':'" + files[i].provider + "','projectId':'" +
                                             files[i].project_id + "','versionId':'" + files[i].version_id + "'}");
        });
    page.clear();
    CHECK(answers[0] == "{'title':'Mod 0','description':'','icon_url':'" + server.url("/content/pictures/mod-0.bmp") +
                            "','version':'1.0.0'}");
    CHECK(answers[99].find("'version':'Mod 99 1.0.0'") != std::string::npos);
    CHECK(server.requests().size() == 4);

    CHECK(ask("mod_info", "{'instanceId':'a','source':'modrinth','projectId':'gone','versionId':null}") ==
          "{'title':null,'description':null,'icon_url':null,'version':null}");
}
