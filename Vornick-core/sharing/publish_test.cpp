#include "Vornick-core/sharing/publish.h"

#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/sharing_fixture.h"
#include "base/process.h"
#include "base/threads.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <thread>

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
    std::string path = "mods/own.jar";
    SUBCASE("switched on") {}
    SUBCASE("switched off") { path += ".disabled"; }
    all.write("a", path, "mine");
    PublishResult answer = all.publish();
    CHECK(answer.needs_confirm);
    CHECK(answer.embedded == std::vector<std::string>{"own.jar"});
    CHECK_FALSE(answer.share);
    CHECK_FALSE(base::fs::exists(all.hosts.repository("github", "my-pack")));

    all.write("a", "mods/another.jar", "mine, too");
    CHECK(all.publish(answer.embedded).embedded.size() == 2);
    base::fs::remove(all.game("a") / "mods/another.jar");
    CHECK_FALSE(all.publish(answer.embedded).needs_confirm);
    CHECK(all.published().at(path) == "mine");
}

TEST_CASE("files that are called like the share's own stay with their player, and friends can install the others") {
    Sharing all;
    const std::vector<std::string> taken = {"README.md", "SHARE-LINK.txt", "Vornick.share.json", "news.json",
                                            "old.packwiz"};
    ExportSelection selection = default_selection(all.launcher, "a");
    for (const std::string& path : taken) {
        all.write("a", path, "the player's");
        selection.files.push_back(path);
    }
    const std::string id = save_export_config(all.launcher, "a", {.name = "b", .selection = selection}).id;
    const PublishResult result =
        publish_pack(all.launcher, {.instance_id = "a", .config_id = id}, [](const PublishProgress&) {});
    CHECK(result.left_out == taken);
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
    const Instance theirs = create_packwiz_instance(all.launcher, {.name = "b", .url = result.share.value().pack_url});
    sync_modpack(all.launcher, theirs.id, SyncMode::update, [](const auto&) {}, {});
    CHECK(fs::exists(all.game(theirs.id) / "scripts/lamps.zs"));
    CHECK_FALSE(fs::exists(all.game(theirs.id) / "README.md"));
}

TEST_CASE("an unfinished first publication is finished by the next one") {
    Sharing all;
    std::string address;
    int status = 0;
    SUBCASE("whose push failed") {
        address = "/github-web/someone/my-pack.git/git-receive-pack";
        status = 500;
    }
    SUBCASE("whose repository was never made") { address = "/github-api/user/repos"; }
    all.server.serve(address, {.status = status});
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

    // The stand-in refuses what GitLab refuses.
    const struct { std::string name, repository; } names[] = {{"Create", "create-"}, {"_My__pack 2!_", "my_pack-2"}};
    for (const auto& [name, repository] : names) {
        CAPTURE(name);
        all.launcher.instances.change("a", [&](Instance& instance) { instance.name = name; });
        const auto result =
            publish_pack(all.launcher, {.instance_id = "a", .host = GitHost::gitlab}, [](const PublishProgress&) {});
        CHECK(result.share.value().repo_name.starts_with(repository));
        disconnect_share(all.launcher, "a");
    }

    all.server.serve("/github-api/user/repos",
                     {.body = R"({"message":"Resource not accessible","errors":["x"]})", .status = 403});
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

TEST_CASE("a publication that the host has taken in is public, whatever happened to its answer") {
    Sharing all;
    all.publish();
    all.write("a", "scripts/lamps.zs", "changed");
    std::stop_source user;
    bool is_cancelled = true;
    std::chrono::seconds time{0};
    SUBCASE("its player cancels while the host takes it in") {}
    SUBCASE("its player cancels, and the host takes longer than they wait") { time = std::chrono::seconds(4); }
    SUBCASE("the connection ends") { is_cancelled = false; }
    all.server.answer("/github-web/someone/my-pack.git/git-receive-pack", [&](const testing::Request& request) {
        CHECK(all.launcher.instances.get("a").unconfirmed_share);  // should the launcher be killed now
        if (is_cancelled) user.request_stop();
        base::sleep(time, {});
        testing::Reply reply = all.hosts.answer(request);
        if (!is_cancelled) reply.status = 0;
        return reply;
    });
    const PublishResult answer = all.publish({}, GitHost::github, user.get_token());
    CHECK_FALSE(answer.cancelled);
    CHECK(answer.share.value().published_version == "1.0.1");
    CHECK_FALSE(answer.unconfirmed);
    CHECK(all.published().at("scripts/lamps.zs") == "changed");
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
}

TEST_CASE("what a host may still publish is asked about, and its player can go on either way") {
    Sharing all;
    testing::Request push;
    const std::string address = "/gitlab-web/someone/my-pack.git/git-receive-pack";
    const auto publish_unheard = [&](const std::string& lamps) {
        all.write("a", "scripts/lamps.zs", lamps);
        all.server.answer(address, [&](const testing::Request& request) {
            push = request;
            return testing::Reply{.status = 0};
        });
        const PublishResult answer = all.publish({}, GitHost::gitlab);
        CHECK(answer.unconfirmed);
        CHECK_FALSE(answer.cancelled);
        CHECK_FALSE(confirm_publication(all.launcher, "a"));
        CHECK(has_unpublished_changes(all.launcher, "a"));
        all.server.answer(address, [&](const testing::Request& request) { return all.hosts.answer(request); });
    };
    const auto check_published = [&](const std::string& lamps, const std::string& version) {
        CHECK_FALSE(all.launcher.instances.get("a").unconfirmed_share);
        CHECK_FALSE(all.share().incomplete);
        CHECK(all.share().published_version == version);
        CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
        CHECK(all.hosts.files("gitlab", "my-pack").at("scripts/lamps.zs") == lamps);
    };

    publish_unheard("first");
    all.hosts.answer(push);
    CHECK(confirm_publication(all.launcher, "a"));
    check_published("first", "1.0.0");

    publish_unheard("never arrives");
    CHECK_FALSE(all.publish().needs_confirm);
    check_published("never arrives", "1.0.1");

    publish_unheard("late");
    all.hosts.answer(push);
    CHECK_FALSE(all.publish().needs_confirm);
    check_published("late", "1.0.3");

    publish_unheard("overtakes the next one");
    all.server.disturb("/gitlab-web/*", {.hang = true});
    const auto start = std::chrono::steady_clock::now();
    CHECK_FALSE(confirm_publication(all.launcher, "a"));
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(30));  // the next one waits for it
    all.server.disturb("/gitlab-web/*", {});
    bool is_answered = false;
    all.server.answer(address, [&](const testing::Request& request) {
        if (std::exchange(is_answered, true)) return all.hosts.answer(request);
        all.hosts.answer(push);
        return testing::Reply{.status = 0};
    });
    all.write("a", "scripts/lamps.zs", "next");
    CHECK_FALSE(all.publish().unconfirmed);
    check_published("next", "1.0.5");
}

TEST_CASE("a publication that was killed before it was recorded is the player's own") {
    Sharing all;
    all.publish();
    const PackShare before = all.share();
    const fs::path branch = share_clone_folder(all.launcher.paths, "a") / "refs/heads/main";
    const std::string commit = base::read_file(branch);
    all.write("a", "scripts/lamps.zs", "changed");
    all.publish();
    SUBCASE("after the host's answer") {}
    SUBCASE("while the copy of the repository noted it") {
        base::replace_file(branch, commit);
        base::replace_file(fs::path(branch) += ".lock", "");
    }
    all.launcher.instances.change("a", [&](Instance& a) {
        a.share = before;
        a.behind_share = true;  // as it was when the player had agreed to replace newer changes
    });
    CHECK_FALSE(all.publish().newer);
}

// Run by the next test, in a process that can be killed.
TEST_CASE("a publication of its own" * doctest::skip()) {
    const char* const folder = ::getenv("VORNICK_TEST_DATA");
    if (!folder) return;
    base::use_services(base::read_file(fs::path(folder) / "services.json"));
    Launcher launcher(fs::path(folder) / "data");
    launcher.set_session_git_token(GitHost::github, testing::GitHosts::token);
    publish_pack(launcher, {.instance_id = "a"}, [](const PublishProgress&) {});
}

TEST_CASE("whenever the launcher is killed, the next publication puts everything right") {
    Sharing all;
    base::replace_file(all.folder.path() / "services.json", all.server.services());
    const base::Command child{
        .arguments = {fs::read_symlink("/proc/self/exe"), "--no-skip", "-tc=a publication of its own"},
        .environment = {{"VORNICK_TEST_DATA", all.folder.path()}, {"TMPDIR", all.folder.path()}}};
    const auto publish_for = [&](std::optional<std::chrono::milliseconds> time) {
        base::Process process(child, base::Process::Output::drop);
        if (time) process.wait_for(*time);
        else CHECK(process.wait() == 0);
        process.kill();
        process.wait();
    };
    const auto start = std::chrono::steady_clock::now();
    publish_for({});
    const auto whole = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start);
    const auto repositories = all.hosts.repository("github", "my-pack").parent_path();

    constexpr int moments = 12;
    for (int moment = 0; moment < moments; ++moment) {
        CAPTURE(moment);
        const bool is_first = moment % 2 == 0;
        if (is_first) {
            disconnect_share(all.launcher, "a");
            fs::remove_all(repositories);
        }
        all.write("a", "scripts/lamps.zs", "moment " + std::to_string(moment));
        publish_for(whole * (moment + 1) / moments);
        const PublishResult answer = all.publish();
        CHECK(answer.embedded == std::vector<std::string>());
        REQUIRE(answer.share);
        const std::string version = answer.share->published_version.value_or("none");
        const std::string name = all.share().repo_name;
        CHECK(all.published(name).at("scripts/lamps.zs") == "moment " + std::to_string(moment));
        CHECK(all.published(name).at("pack.toml").find('"' + version + '"') != std::string::npos);
        CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
        CHECK(std::distance(fs::directory_iterator(repositories), fs::directory_iterator()) == 1);
        testing::git(all.hosts.repository("github", name), "fsck --strict");
    }
}

TEST_CASE("nothing that is written or said holds the token") {
    Sharing all;
    const std::string token = testing::GitHosts::token, encoded = base::base64("x-access-token:" + token);
    all.launcher.set_session_git_token(GitHost::github, std::nullopt);
    connect_git_host(all.launcher, GitHost::github, token, true);
    std::string said;
    all.publish();
    all.write("a", "scripts/lamps.zs", "changed");
    all.hosts.expire_token();
    said += all.failure_of_publish();
    all.hosts.renew_token();
    all.server.serve("/github-web/someone/my-pack.git/git-receive-pack", {.status = 500});
    said += all.failure_of_publish();
    CHECK(said.find("401") != std::string::npos);
    CHECK(said.find("500") != std::string::npos);

    int files = 0;
    for (const auto& entry : fs::recursive_directory_iterator(all.folder.path()))
        if (entry.is_regular_file()) {
            said += base::read_file(entry.path());
            ++files;
        }
    for (const auto& [path, bytes] : all.published()) said += bytes;
    CHECK(files > 20);
    CHECK(said.find(token) == std::string::npos);
    CHECK(said.find(encoded) == std::string::npos);
}

TEST_CASE("players of a signed pack refuse what its author did not sign") {
    Sharing all;
    const ExportConfig config = save_export_config(all.launcher, "a",
                                                   {.id = "share",
                                                    .name = "signed",
                                                    .selection = default_selection(all.launcher, "a"),
                                                    .unsup = true,
                                                    .sign = true});
    all.publish();
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
    const PackwizShare link = resolve_share(all.published().at("SHARE-LINK.txt"));
    REQUIRE(link.signing_key);

    Instance theirs = create_packwiz_instance(
        all.launcher, {.name = "Theirs", .url = link.pack_url, .unsup = link.unsup, .public_key = link.signing_key});
    const auto sync = [&] { sync_modpack(all.launcher, theirs.id, SyncMode::update, [](const auto&) {}, {}); };
    sync();
    CHECK(fs::exists(all.game(theirs.id) / "mods/lamps.jar"));
    for (const std::string path : {"pack.toml", "index.toml", "mods/lamps.pw.toml", "scripts/lamps.zs"}) {
        CAPTURE(path);
        const std::string address = "/github-raw/someone/my-pack/main/" + path;
        std::string changed = all.published().at(path);
        changed.back() ^= 1;
        fs::remove_all(all.game(theirs.id));
        fs::remove(all.launcher.paths.modpack_manifest(theirs.id));
        fs::remove_all(install_place(all.launcher.paths, theirs.id).staging());  // what had arrived as it was signed
        all.server.serve(address, {.body = changed, .type = "text/plain"});
        std::string failure;
        try {
            sync();
        } catch (const ModpackError& error) { failure = error.what(); }
        CHECK((failure != "" || !installed_pack(all.launcher, theirs.id).complete));
        CHECK(base::read_file_if_present(all.game(theirs.id) / path) != changed);
        all.server.answer(address, [&](const testing::Request& request) { return all.hosts.answer(request); });
    }
    sync();
}

TEST_CASE("the next version of a pack") {
    const std::pair<const char*, const char*> cases[] = {
        {" 1.2.3 ", "1.2.4"}, {"1.2", "1.0.1"}, {"1.2.3-beta", "1.0.1"}, {"1.2.3.4", "1.2.4"}, {"01.02.03", "1.2.4"}};
    for (const auto& [version, next] : cases) CHECK(next_pack_version(version) == next);
}

TEST_CASE("friends are not locked out of a signed pack that another instance goes on with") {
    Sharing all;
    save_export_config(all.launcher, "a",
                       {.id = "share",
                        .name = "signed",
                        .selection = default_selection(all.launcher, "a"),
                        .unsup = true,
                        .sign = true});
    const PackShare first = all.publish().share.value();
    const auto link = [&](const std::string& id) {
        return describe_published(all.launcher, all.launcher.instances.get(id)).signing_key.value_or("none");
    };
    const std::string key = link("a");
    all.launcher.instances.create(
        {.id = "b", .name = "My Pack", .minecraft_version = "1.20.1", .modpack_locked = false});
    const auto relink = [&] {
        relink_share(all.launcher, "b", first.repo_url);
        sync_from_shared(all.launcher, "b", [](const LaunchProgress&) {}, {});
    };
    const auto publish = [&](bool replace_key) {
        return publish_pack(all.launcher, {.instance_id = "b", .replace_key = replace_key}, [](const auto&) {});
    };

    SUBCASE("with the key, where the launcher has it") {
        relink();
        CHECK(publish(false).share->published_version == "1.0.1");
        CHECK(link("b") == key);
    }
    SUBCASE("without it, unless the player wants that") {
        fs::remove(all.launcher.paths.unsup_signing("a"));
        relink();
        CHECK(link("b") == key);  // still that of what friends find
        const PublishResult answer = publish(false);
        CHECK(answer.needs_confirm);
        CHECK(answer.new_key);
        CHECK(all.published().at("SHARE-LINK.txt").find("signing_key") != std::string::npos);
        CHECK(all.launcher.instances.get("b").share->published_version == "1.0.0");
        CHECK(publish(true).share->published_version == "1.0.1");
        CHECK(link("b") != key);
        CHECK_FALSE(publish(false).needs_confirm);
    }
}

TEST_CASE("a link tells what friends find, whatever the instance has become") {
    Sharing all;
    save_export_config(all.launcher, "a",
                       {.id = "share", .selection = default_selection(all.launcher, "a"), .unsup = true, .sign = true});
    all.publish();
    const auto link = [&] { return describe_published(all.launcher, all.launcher.instances.get("a")); };
    const PackwizShare first = link();
    CHECK_FALSE(first.icon);
    base::replace_file(all.folder.path() / "icon.png", "\x89PNG\r\n\x1a\n...");
    all.launcher.instances.set_icon("a", all.folder.path() / "icon.png");
    CHECK(link() == first);
    all.publish();
    CHECK(link().icon == all.server.url("/github-raw/someone/my-pack/main/icon.png"));

    base::replace_file(all.launcher.paths.unsup_signing("a"), R"({"seed":"enc1:AAAA","key_id":1})");
    CHECK(link().signing_key == first.signing_key);
}

TEST_CASE("a publication waits while the host still takes in the one before") {
    Sharing all;
    all.publish();
    const fs::path lock = all.hosts.repository("github", "my-pack") / "refs/heads/main.lock";
    base::replace_file(lock, "");
    const std::jthread host([&] {
        base::sleep(std::chrono::milliseconds(500), {});
        fs::remove(lock);
    });
    CHECK(all.publish().share->published_version == "1.0.1");
}
