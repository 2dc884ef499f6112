/*
 * Calls the world and server commands by name with JSON, as the page does, and compares the exact
 * text that comes back. Operations begun by hand stand for a running game or backup, and the end
 * of their scope frees the key again.
 */
#include "desktop/test_page.h"

#include <doctest/doctest.h>

using namespace desktop;

TEST_CASE_FIXTURE(TestPage, "worlds as the page has them") {
    const auto saves = state.launcher.paths.instance_saves_dir("a");
    base::create_folders(saves / "w");
    // An empty level.dat is enough for a folder to be listed: the name falls back to the folder's,
    // the numbers to 0 or -1.
    base::replace_file(saves / "w/level.dat", "");
    const std::string world = R"({"instanceId":"a","folder":"w"})";
    CHECK(call("toggle_star", R"({"instanceId":"a","kind":"world","key":"w"})") == "true");
    CHECK(call("list_worlds", R"({"instanceId":"a"})") ==
          R"([{"folder":"w","name":"w","icon":false,"last_played":0,"game_mode":-1,"hardcore":false,"difficulty":-1,)"
          R"("version_name":null,"size_bytes":0,"datapack_count":0,"seed":null,"starred":true,"seed_text":null}])");
    CHECK(call("world_icon", world) == "null");

    {
        const Operation game = state.operations.begin("a");
        CHECK(call("delete_world", world).starts_with("error: instance 'a' is in use"));
    }
    {
        const Operation backup = state.operations.begin(world_key("a", "w"));
        CHECK(call("delete_world", world) == "error: this world is being backed up or exported");
        // An operation on one of its worlds keeps the whole instance from being deleted, too.
        state.launcher.instances.create({.id = "a"});
        CHECK(call("delete_instance", R"({"instanceId":"a"})").starts_with("error: instance 'a' is in use"));
    }
    CHECK(call("delete_world", world) == "null");
    CHECK(call("list_worlds", R"({"instanceId":"a"})") == "[]");
}

TEST_CASE_FIXTURE(TestPage, "servers as the page has them") {
    // The error names the argument and then the path within it: [0] is the first server.
    CHECK(call("save_servers", R"({"instanceId":"a","servers":[{"name":"A"}]})") ==
          "error: invalid args `servers` for command `save_servers`: [0]: missing field `ip`");
    CHECK(call("save_servers", R"({"instanceId":"a","servers":[{"name":"A","ip":"a","icon":null,"starred":true}]})") ==
          "null");
    // The star sent along does not come back, and nothing has toggled one for this server.
    CHECK(call("list_servers", R"({"instanceId":"a"})") ==
          R"([{"name":"A","ip":"a","featured":false,"starred":false}])");
    CHECK(call("ping_server", R"({"address":" "})").find(R"("online":false,"motd":"","version":null)") !=
          std::string::npos);
    CHECK(call("get_playercount", R"({"instanceId":"a"})") == "error: instance 'a' was not found");
}
