#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/git_hosts.h"

#include <doctest/doctest.h>

using namespace desktop;

TEST_CASE_FIXTURE(TestPage, "the page connects an account, agrees to uploads, publishes and disconnects") {
    testing::StandIn server;
    testing::GitHosts hosts(server);
    base::use_services(server.services());
    state.launcher.instances.create(
        {.id = "a", .name = "Lamps", .minecraft_version = "1.20.1", .modpack_locked = false});
    const auto mods = state.launcher.paths.instance_game_dir("a") / "mods";
    base::create_folders(mods);
    base::replace_file(mods / "own.jar", "mine");
    const std::string id = R"({"instanceId":"a"})", github = R"({"provider":"github"})";
    const auto publish = [&](bool agreed) {
        return call("publish_pack",
                    std::string(R"({"instanceId":"a","configId":"","provider":"github","confirmEmbedded":)") +
                        (agreed ? "true}" : "false}"));
    };

    CHECK(publish(false) == "error: authentication failed: connect a GitHub account first");
    CHECK(call("forge_connect", R"({"provider":"GitHub","token":"stand-in-git-token"})") == "\"someone\"");
    CHECK(call("forge_remembered", github) == "true");

    const std::string question =
        R"({"needs_confirm":true,"embedded":["own.jar"],"personal":[],"new_key":false,"newer":false,"share":null,"left_out":[],"cancelled":false,"unconfirmed":false})";
    CHECK(publish(true) == question);  // nothing was shown yet that the player could have agreed to
    CHECK(publish(false) == question);
    CHECK(publish(true).find(R"("incomplete":false,"provider":"github")") != std::string::npos);
    CHECK(call("share_pending_changes", id) == "false");
    CHECK(call("share_diff", id) == "[]");
    CHECK(call("share_link", id).starts_with("\"vornick://install?pack_url=http"));
    CHECK(call("share_repo_info", id).ends_with(R"("private":false,"stargazers":3,"forks":1,"file_count":8})"));
    CHECK(call("set_share_params", R"({"instanceId":"a","params":{"author":"Ann"}})") == "null");
    CHECK(call("share_params", id).starts_with(R"({"author":"Ann","description":null)"));
    {
        const Operation publishing = state.operations.begin("publish:a");
        CHECK(publish(false) == "error: this modpack is already being published");
        CHECK(call("delete_instance", id).find("in use") != std::string::npos);
    }
    CHECK(call("disconnect_share", id) == "null");
    CHECK(call("share_link", id) == "error: modpack error: this instance is not shared");
    CHECK(call("forge_disconnect", github) == "null");
    CHECK(call("forge_token_present", github) == "false");
}
