#include "Vornick-core/sharing/publish.h"

#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/sharing_fixture.h"

#include <doctest/doctest.h>

#include <algorithm>

using namespace Vornick_core;

TEST_CASE("who opens a published pack's link gets the same game, and its updates") {
    Sharing all;
    for (const GitHost host : {GitHost::github, GitHost::gitlab}) {
        CAPTURE(host);
        disconnect_share(all.launcher, "a");
        const PackShare share = all.publish({}, host).share.value();
        CHECK_FALSE(share.incomplete);
        CHECK(share.published_version == "1.0.0");

        const auto files = all.hosts.files(host == GitHost::github ? "github" : "gitlab", "my-pack");
        CHECK(files.contains("mods/lamps.pw.toml"));
        CHECK_FALSE(files.contains("mods/lamps.jar"));
        CHECK(files.at("README.md").find("My Pack") != std::string::npos);

        const PackwizShare link = resolve_share(files.at("SHARE-LINK.txt"));
        CHECK(link.pack_url == share.pack_url);
        Launcher friends(all.folder.path() / ("friend" + std::to_string(static_cast<int>(host))));
        friends.paths.ensure_base();
        const Instance theirs = create_packwiz_instance(friends, {.name = *link.name, .url = link.pack_url});
        const auto sync = [&] { sync_modpack(friends, theirs.id, SyncMode::update, [](const auto&) {}, {}); };
        const auto theirs_at = [&](const char* path) {
            return base::read_file_if_present(friends.paths.instance_game_dir(theirs.id) / path);
        };
        sync();
        for (const char* path : {"mods/lamps.jar", "mods/doors.jar", "scripts/lamps.zs"})
            CHECK(theirs_at(path) == base::read_file(all.game("a") / path));

        all.write("a", "scripts/lamps.zs", "bright = false\n");
        CHECK(all.publish().share->published_version == "1.0.1");
        CHECK(modpack_status(friends, theirs.id, {}).update_available);
        sync();
        CHECK(theirs_at("scripts/lamps.zs") == "bright = false\n");
    }
}

TEST_CASE("a file without a source is uploaded once its player has agreed to that very list") {
    Sharing all;
    all.write("a", "mods/own.jar", "mine");
    PublishResult answer = all.publish();
    CHECK(answer.needs_confirm);
    CHECK(answer.embedded == std::vector<std::string>{"own.jar"});
    CHECK_FALSE(answer.share);
    CHECK_FALSE(base::fs::exists(all.hosts.repository("github", "my-pack")));

    all.write("a", "mods/another.jar", "mine, too");
    CHECK(all.publish(answer.embedded).embedded.size() == 2);
    base::fs::remove(all.game("a") / "mods/another.jar");
    CHECK_FALSE(all.publish(answer.embedded).needs_confirm);
    CHECK(all.published().at("mods/own.jar") == "mine");
}

TEST_CASE("an unfinished first publication is finished by the next one") {
    Sharing all;
    std::string address;
    SUBCASE("whose push failed") { address = "/github-web/someone/my-pack.git/git-receive-pack"; }
    SUBCASE("whose repository was never made") { address = "/github-api/user/repos"; }
    all.server.serve(address, {.status = 0});
    CHECK(all.failure_of_publish() != "");
    CHECK(all.share().incomplete);
    all.server.answer(address, [&](const testing::Request& request) { return all.hosts.answer(request); });

    const PackShare share = all.publish().share.value();
    CHECK_FALSE(share.incomplete);
    CHECK(share.repo_name == "my-pack");
    CHECK(all.published().contains("pack.toml"));
}

TEST_CASE("a taken name gets an addition; a refused repository leaves nothing behind") {
    Sharing all;
    all.hosts.create("github", "my-pack");
    CHECK(all.publish().share->repo_name.starts_with("my-pack-"));
    disconnect_share(all.launcher, "a");

    all.server.serve("/github-api/user/repos", {.body = R"({"message":"Resource not accessible"})", .status = 403});
    CHECK(all.failure_of_publish() == "remote request failed: GitHub 403 Forbidden: Resource not accessible");
    CHECK_FALSE(all.launcher.instances.get("a").share);
}

TEST_CASE("what changes while a pack is published stays changed") {
    Sharing all;
    all.publish();
    publish_pack(all.launcher, {.instance_id = "a"}, [&](const PublishProgress& progress) {
        if (progress.stage != "ref") return;
        all.launcher.instances.change("a", [](Instance& instance) {
            instance.playtime_seconds = 99;
            instance.share->params.description = "new";
        });
    });
    const Instance after = all.launcher.instances.get("a");
    CHECK(after.playtime_seconds == 99);
    CHECK(after.share->params.description == "new");
    CHECK_FALSE(after.share->published_params.description);
    CHECK(after.share->published_version == "1.0.1");
}

TEST_CASE("a publication can be cancelled at every stage") {
    Sharing all;
    all.publish();
    const PackShare before = all.share();
    for (const std::string stage : {"start", "writing", "commit", "ref"}) {
        CAPTURE(stage);
        std::stop_source user;
        const PublishResult answer = publish_pack(
            all.launcher, {.instance_id = "a"},
            [&](const PublishProgress& progress) {
                if (progress.stage == stage) user.request_stop();
            },
            user.get_token());
        CHECK(answer.share == before);
        CHECK(testing::git(all.hosts.repository("github", "my-pack"), "rev-list --count main") == "2\n");
    }
    CHECK(all.publish().share->published_version == "1.0.1");
}

TEST_CASE("the next version of a pack") {
    const std::pair<const char*, const char*> cases[] = {
        {" 1.2.3 ", "1.2.4"}, {"1.2", "1.0.1"}, {"1.2.3-beta", "1.0.1"}, {"1.2.3.4", "1.2.4"}, {"01.02.03", "1.2.4"}};
    for (const auto& [version, next] : cases) CHECK(next_pack_version(version) == next);
}
