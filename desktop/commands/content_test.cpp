#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/content_services.h"

#include <doctest/doctest.h>

#include <fmt/format.h>
#include <nlohmann/json.hpp>

TEST_CASE_FIXTURE(desktop::TestPage, "the page installs, updates, switches off and removes content") {
    testing::StandIn server;
    testing::ContentServices content(server);
    base::use_services(server.services());
    Vornick_core::Instance instance;
    instance.id = instance.name = "a";
    instance.minecraft_version = "1.20.1";
    instance.loader = Vornick_core::LoaderKind::fabric;
    state.launcher.instances.create(instance);
    const auto lamps = content.publish("modrinth", {.title = "Lamps", .files = {{"l1.jar"}, {"l2.jar"}}, .id = "L"});
    content.publish("modrinth", {.title = "Doors", .files = {{.name = "d.jar", .dependencies = {"L"}}}, .id = "D"});
    const auto rows = [&] {
        std::string text;
        for (const auto& row : nlohmann::json::parse(call("list_mods", R"({"instanceId":"a"})")))
            text += fmt::format("{} {} ", row["path"].get<std::string>(), row["enabled"].get<bool>());
        return text;
    };

    const std::string mod = R"({"instanceId":"a","projectType":"mod","source":"modrinth","projectId":)";
    CHECK(call("install_content_version", mod + R"("L","versionId":")" + lamps.files[0].version_id + "\"}")
              .ends_with(R"("dependencies":[]})"));
    CHECK(call("install_content", mod + "\"D\"}").ends_with(R"("dependencies":[]})"));
    CHECK(call("update_selected_content", R"({"instanceId":"a","keys":["modrinth:D"]})") ==
          R"({"updated":[],"failed":[],"unavailable":[]})");
    CHECK(rows() == "mods/d.jar true mods/l1.jar true ");
    CHECK(call("update_all_content", R"({"instanceId":"a"})") ==
          R"({"updated":["Lamps"],"failed":[],"unavailable":[]})");
    CHECK(call("set_content_enabled", R"({"instanceId":"a","path":"mods/l2.jar","enabled":false})") == "null");
    CHECK(call("remove_content", R"({"instanceId":"a","path":"mods/d.jar"})") == "null");
    CHECK(call("set_modpack_locked", R"({"instanceId":"a","locked":true})") == "null");
    CHECK(rows() == "mods/l2.jar false ");
    CHECK(call("set_modpack_locked", R"({"instanceId":"none","locked":true})") ==
          "error: instance 'none' was not found");
}
