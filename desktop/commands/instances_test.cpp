#include "desktop/test_page.h"

#include <doctest/doctest.h>

using namespace desktop;

namespace {

std::string replaced(std::string text, std::string_view from, std::string_view to) {
    return text.replace(text.find(from), from.size(), to);
}

}  // namespace

TEST_CASE_FIXTURE(TestPage, "an instance from its creation to its end") {
    const std::string made =
        call("create_custom_instance",
             R"({"name":"Mine","minecraftVersion":"1.21.1","loader":"Fabric","loaderVersion":"0.16.5"})");
    CHECK(made.find(R"("loader":"fabric","loader_version":{"channel":"exact","value":"0.16.5"})") != std::string::npos);
    CHECK(call("get_instances") == "[" + made + "]");

    const std::string renamed = replaced(made, R"("name":"Mine")", R"("name":"Yours")");
    CHECK(call("update_instance", R"({"id":"mine","changes":{"name":"Yours"}})") == "null");
    CHECK(call("update_instance", R"({"id":"mine","changes":{"max_memory_mb":4294967296}})")
              .starts_with("error: invalid args `changes` for command `update_instance`: max_memory_mb: invalid "));
    CHECK(call("get_instance", R"({"id":"mine"})") == renamed);

    const std::string id = R"({"instanceId":"mine"})", refusal = "error: instance 'mine' is in use";
    for (const std::string& key :
         {std::string("mine"), content_key("mine"), std::string("export:mine"), world_key("mine", "World")}) {
        CAPTURE(key);
        const Operation operation = state.operations.begin(key);
        CHECK(call("delete_instance", id).starts_with(refusal));
        CHECK(call("uninstall_game", id).starts_with(refusal));
    }
    const Operation of_another = state.operations.begin(world_key("other", "mine"));
    CHECK(call("uninstall_game", id) == "null");
    CHECK(call("delete_instance", id) == "null");
    CHECK(call("delete_instance", id) == "error: instance 'mine' was not found");
    CHECK(call("get_instances") == "[]");
}

TEST_CASE_FIXTURE(TestPage, "a pack's loader goes with its game, unless another game may need it") {
    const auto loader = state.launcher.paths.shared_dir() / "versions/neoforge-20.4.1";
    const std::string id = R"({"instanceId":"lamps"})";
    state.launcher.instances.create({.id = "lamps"});
    const auto install = [&] {
        base::create_folders(loader);
        packwiz::Manifest installed;
        installed.neoforge_version = "20.4.1";
        installed.save(state.launcher.paths.modpack_manifest("lamps"));
    };
    install();
    state.games.lock()->try_emplace("other");
    CHECK(call("reinstall_loader", id).find("close all games first") != std::string::npos);
    CHECK(call("uninstall_game", id) == "null");
    CHECK(std::filesystem::exists(loader));
    state.games.lock()->clear();
    install();
    CHECK(call("uninstall_game", id) == "null");
    CHECK_FALSE(std::filesystem::exists(loader));
}

TEST_CASE_FIXTURE(TestPage, "the page hears which instance cannot be read") {
    base::create_folders(folder.path() / "instances/broken");
    base::replace_file(folder.path() / "instances/broken/instance.json", "");
    CHECK(call("get_instances") == "[]");
    CHECK(call("unreadable_instances").find("instances/broken/instance.json: EOF while parsing") != std::string::npos);
}

TEST_CASE_FIXTURE(TestPage, "settings travel without tokens and lose none") {
    state.launcher.change_settings([](Vornick_core::LauncherSettings& s) { s.git_host_tokens["github"] = {"secret"}; });
    CHECK(call("set_active_instance", R"({"instanceId":"a"})") == "null");
    const std::string settings = call("get_settings");
    CHECK(settings.find(R"("forge_tokens":{},"selected_instance":"a")") != std::string::npos);
    CHECK(call("save_settings", R"({"changes":{"locale":"de"}})") == "null");
    CHECK(call("save_settings", R"({"changes":{"default_resolution":[70000,1]}})").find("default_resolution[0]: ") !=
          std::string::npos);
    CHECK(state.launcher.settings().locale == "de");
    CHECK(state.launcher.settings().git_host_tokens.at("github").text() == "secret");
}
