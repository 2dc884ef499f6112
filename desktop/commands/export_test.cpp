#include "desktop/test_page.h"

#include <doctest/doctest.h>

using namespace desktop;

namespace {

struct Page : TestPage {
    Page() {
        state.launcher.instances.create({.id = "a", .name = "A", .minecraft_version = "1.20.1"});
        const auto mods = state.launcher.paths.instance_game_dir("a") / "mods";
        base::create_folders(mods);
        for (const char* name : {"1.jar", "2.jar"}) base::replace_file(mods / name, "jar");
    }

    // The ending of the written file, or the error.
    std::string written(const std::string& answer) {
        if (answer.starts_with("error: ")) return answer;
        const std::filesystem::path file = json::from_text<std::string>(answer);
        CHECK(std::filesystem::remove(file));
        return file.extension();
    }
};

}  // namespace

TEST_CASE_FIXTURE(Page, "the page exports an instance") {
    CHECK(
        call("export_tree", R"({"instanceId":"a"})") ==
        R"({"mods":[],"files":[{"rel_path":"mods","name":"mods","is_dir":true,"size":6,"default_selected":true,)"
        R"("part":"included","children":[{"rel_path":"mods/1.jar","name":"1.jar","is_dir":false,"size":3,)"
        R"("default_selected":true,"part":"included","children":[]},{"rel_path":"mods/2.jar","name":"2.jar",)"
        R"("is_dir":false,"size":3,"default_selected":true,"part":"included","children":[]}]}],"setup":{"id":"","name":"A",)"
        R"("format":"packwiz","pack_name":"A","author":"","version":"1.0.0","selection":{"mods":[],)"
        R"("files":["mods","kubejs","scripts","shaderpacks","resourcepacks","defaultconfigs"],"known_mods":[],)"
        R"("optional":{},"flavor_groups":[],"flavor_assignments":{}},"created_at":0,"unsup":false,"sign":false,)"
        R"("sign_format":""}})");
    CHECK(written(call("export_modpack", R"({"instanceId":"a","format":" MRPack "})")) == ".mrpack");
    CHECK(written(call("export_modpack", R"({"instanceId":"a","format":""})")) ==
          "error: modpack error: unknown export format ''");
    CHECK(written(call("export_modpack_selected", R"({"instanceId":"a","format":"cf","selection":{}})")) == ".zip");

    CHECK(call("save_export_config",
               R"({"instanceId":"a","config":{"id":"c","name":"","format":"packwiz","pack_name":"P","version":"2",)"
               R"("selection":{"files":["mods"]},"unsup":true,"sign":true}})")
              .starts_with(R"({"id":"c")"));
    CHECK(written(call("run_export_config", R"({"instanceId":"a","configId":"c"})")) == ".zip");
    CHECK(written(call("run_export_config", R"({"instanceId":"a","configId":"d"})")) ==
          "error: modpack error: export config 'd' not found");
}

TEST_CASE_FIXTURE(Page, "an export tells of its progress and can be cancelled") {
    std::string events;
    state.events.on_added([&] {
        events += state.events.take();
        if (events.find(R"("done_bytes":3)") != std::string::npos) state.operations.cancel("export:a");
    });
    CHECK(call("export_modpack", R"({"instanceId":"a","format":"packwiz"})") == "error: the operation was cancelled");
    CHECK(events.find(R"(["export://progress",{"instance_id":"a","done_bytes":3,"total_bytes":6,"not_optional":[],)"
                      R"("left_out":[],"in_doubt":[]}])") != std::string::npos);
    state.events.on_added({});

    const Operation other = state.operations.begin("export:a");
    CHECK(call("export_modpack", R"({"instanceId":"a","format":"packwiz"})") ==
          "error: this instance is being exported already");
}
