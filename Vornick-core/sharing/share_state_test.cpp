#include "Vornick-core/sharing/share_state.h"

#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/installed.h"
#include "Vornick-core/content/players_pack.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/sharing_fixture.h"
#include "testing/packwiz_pack.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

using Changes = std::vector<ShareDiffEntry>;

void edit_params(Launcher& launcher, const std::function<void(SharePackParams&)>& edit) {
    launcher.instances.change("a", [&](Instance& instance) { edit(instance.share->params); });
}

}  // namespace

TEST_CASE("what is not published yet is known, at once and file by file") {
    Sharing all;
    const auto pending = [&] { return has_unpublished_changes(all.launcher, "a"); };
    const auto changes = [&] { return unpublished_changes(all.launcher, "a"); };
    CHECK_FALSE(pending());
    CHECK_THROWS_WITH(changes(), "modpack error: this instance is not shared");

    all.publish();
    all.server.forget_requests();
    CHECK_FALSE(pending());
    CHECK(all.server.requests().empty());
    CHECK(changes().empty());

    all.write("a", "scripts/lamps.zs", "changed");
    all.write("a", "scripts/new.zs", "new");
    CHECK(pending());
    CHECK(changes() == Changes{{"index.toml", "modified"},
                               {"pack.toml", "modified"},
                               {"scripts/lamps.zs", "modified"},
                               {"scripts/new.zs", "added"}});
    all.publish();
    base::fs::remove(all.game("a") / "scripts/new.zs");
    CHECK(changes().back() == ShareDiffEntry{"scripts/new.zs", "removed"});
    all.publish();

    edit_params(all.launcher, [](SharePackParams& params) { params.description = "bright"; });
    CHECK(pending());
    CHECK(changes() == Changes{{"__pack_settings__", "modified"}});
    edit_params(all.launcher, [](SharePackParams& params) { params.news = SharedNews{"Hello", ""}; });
    all.publish();
    CHECK_FALSE(pending());
    CHECK(all.published().at("news.json") == "{\n  \"body\": \"\",\n  \"title\": \"Hello\"\n}");
    CHECK(all.share().params.news_url == all.server.url("/github-raw/someone/my-pack/main/news.json"));
    edit_params(all.launcher, [](SharePackParams& params) { params.news.reset(); });
    all.publish();
    CHECK_FALSE(all.share().params.news_url);

    const ShareRepoInfo info = share_repo_info(all.launcher, "a");
    CHECK(info.file_count == all.published().size());
    CHECK(info.stargazers == 3);
}

TEST_CASE("a look at a shared instance waits for no server of its icon") {
    Sharing all;
    all.launcher.instances.change("a", [&](Instance& a) { a.icon = all.server.url("/icon.png"); });
    all.publish();  // there is no such image
    all.server.forget_requests();
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
    CHECK(all.server.requests().empty());
    all.server.serve("/icon.png", {.status = 503});
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
}

TEST_CASE("another computer takes a shared repository over") {
    Sharing all;
    all.publish();
    edit_params(all.launcher, [](SharePackParams& params) { params.max_memory_mb = 6000; });
    const PackShare first = all.publish().share.value();
    const auto relink = [&](const std::string& address) { return relink_share(all.launcher, "a", address); };

    disconnect_share(all.launcher, "a");
    CHECK_FALSE(base::fs::exists(all.launcher.paths.instance_dir("a") / "share-repo"));
    CHECK_THROWS_WITH(relink("https://example.org/a/b"),
                      "modpack error: unsupported git host (expected GitHub or GitLab)");
    all.hosts.create("github", "other");
    CHECK_THROWS_WITH(relink(all.server.url("/github-web/someone/other")),
                      "modpack error: this repository wasn't shared from Vornick (no share config found)");

    PackShare again = relink(first.repo_url + ".git");
    CHECK(again.published_version == "1.0.1");
    CHECK(again.published_signature == first.published_signature);
    CHECK(all.launcher.instances.get("a").max_memory_mb == 6000);
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));

    SUBCASE("whose branch was renamed") {
        testing::git(all.hosts.repository("github", "my-pack"), "branch -m main trunk");
        CHECK(relink(first.repo_url).branch == "trunk");
        all.write("a", "scripts/lamps.zs", "changed");
        all.publish();
        CHECK(all.hosts.files("github", "my-pack", "trunk").at("scripts/lamps.zs") == "changed");
    }
    SUBCASE("whose files differ") {
        all.write("a", "scripts/lamps.zs", "changed");
        relink(first.repo_url);
        CHECK(has_unpublished_changes(all.launcher, "a"));
        all.server.serve("/github-raw/*", {.body = "of before", .type = "text/plain"});
        const Instance published = all.launcher.instances.get("a");
        PackSource source;
        SUBCASE("and which follows a provider's pack") {
            const PackVersion pack = all.publish_pack({.provider = "modrinth", .name = "beneath"});
            source = ModrinthPack{pack.project_id, pack.version_id};
        }
        SUBCASE("and which follows a packwiz pack") {
            testing::PackwizPack pack(all.server);
            pack.publish("1.0");
            source = PackwizPack{pack.url()};
        }
        all.launcher.instances.change("a", [&](Instance& a) {
            a.minecraft_version = "1.0";
            a.pack = source;
        });
        sync_from_shared(all.launcher, "a", [](const LaunchProgress&) {}, {});
        const Instance synchronised = all.launcher.instances.get("a");
        CHECK(synchronised.minecraft_version == published.minecraft_version);
        CHECK(synchronised.loader == published.loader);
        CHECK(synchronised.pack == source);
        CHECK(base::read_file(all.game("a") / "scripts/lamps.zs") == "bright = true\n");
        CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
        CHECK(list_mods(all.launcher, "a").size() == 2);
        fs::remove(all.game("a") / "mods/lamps.jar");
        all.server.disturb("/content/modrinth-files/*",
                           {.instead = [](const auto&) { return testing::Reply{.status = 403}; }});
        CHECK_THROWS_AS(sync_from_shared(all.launcher, "a", [](const LaunchProgress&) {}, {}), PackUnreachable);
        all.server.disturb("/content/modrinth-files/*", {});
        sync_modpack(all.launcher, "a", SyncMode::update, [](const LaunchProgress&) {}, {});
        CHECK(all.publish().newer);  // friends would lose what came from the shared copy
    }
}

TEST_CASE("a pack has its instance's name, also a new one, unless its author gave it another") {
    Sharing all;
    const auto name = [&] {
        const std::string pack = all.published().at("pack.toml");
        const std::size_t from = pack.find("name = ") + 8;
        return pack.substr(from, pack.find_first_of("'\"", from) - from);
    };
    const auto rename = [](Launcher& launcher, const std::string& id, const char* wanted) {
        launcher.instances.change(id, [&](Instance& now) { now.name = wanted; });
    };
    const std::string address = all.publish().share.value().repo_url;
    rename(all.launcher, "a", "Harbour");
    CHECK(has_unpublished_changes(all.launcher, "a"));
    all.publish();
    CHECK(name() == "Harbour");

    // Another computer calls its instance as it likes.
    Launcher other(all.folder.path() / "other");
    other.paths.ensure_base();
    other.set_session_git_token(GitHost::github, testing::GitHosts::token);
    other.instances.create({.id = "b", .name = "Mine", .minecraft_version = "1.20.1", .modpack_locked = false});
    relink_share(other, "b", address);
    const auto sync = [](Launcher& launcher, const std::string& id) {
        sync_from_shared(launcher, id, [](const LaunchProgress&) {}, {});
    };
    sync(other, "b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));

    rename(all.launcher, "a", "Town");
    sync(all.launcher, "a");
    CHECK(has_unpublished_changes(all.launcher, "a"));
    all.publish();
    CHECK(name() == "Town");

    ExportConfig own = published_config(all.launcher, all.launcher.instances.get("a")).value();
    own.pack_name = "A Story";
    store_export_config(all.launcher.paths, "a", own);
    rename(all.launcher, "a", "Village");
    all.publish();
    CHECK(name() == "A Story");
}

TEST_CASE("what comes from the shared copy is its author's to change, and goes when it has left the copy") {
    Sharing all;
    all.write("a", "mods/own.jar", "mine");
    ExportSelection selection = default_selection(all.launcher, "a");
    selection.optional["mods/lamps.jar"] = {.chosen = false};
    save_export_config(all.launcher, "a", {.id = "share", .name = "b", .pack_name = "My Pack", .selection = selection});
    const PackShare first = all.publish({"own.jar"}).share.value();
    set_content_enabled(all.launcher, "a", "mods/own.jar", false);
    sync_from_shared(all.launcher, "a", [](const LaunchProgress&) {}, {});
    CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));  // it is on again, and not there twice
    all.launcher.instances.create({.id = "b", .name = "b", .minecraft_version = "1.20.1", .modpack_locked = false});
    relink_share(all.launcher, "b", first.repo_url);
    const auto sync = [&] { sync_from_shared(all.launcher, "b", [](const LaunchProgress&) {}, {}); };
    const auto mods = [&](const std::string& id = "b") {
        std::string out;
        for (const InstalledMod& mod : list_mods(all.launcher, id))
            out += mod.filename + (mod.managed      ? " of the pack, "
                                   : mod.project_id ? " from " + mod.source + ", "
                                                    : ", ");
        return out;
    };
    sync();
    CHECK(mods() == "own.jar, doors.jar from curseforge, lamps.jar from modrinth, ");
    CHECK_FALSE(has_unpublished_changes(all.launcher, "b"));

    // As a kill in the middle of it would leave the instance.
    install_as_players(all.launcher, "b", [&] {
        const Paths& paths = all.launcher.paths;
        base::fs::copy(paths.instance_dir("b"), paths.instance_dir("killed"), base::fs::copy_options::recursive);
    });
    CHECK(mods("killed").find("of the pack") != std::string::npos);
    finish_installations(all.launcher);
    CHECK(mods("killed") == mods());

    remove_content(all.launcher, "b", "mods/doors.jar");
    CHECK(mods() == "own.jar, lamps.jar from modrinth, ");
    sync();
    CHECK(mods() == "own.jar, doors.jar from curseforge, lamps.jar from modrinth, ");

    remove_content(all.launcher, "a", "mods/lamps.jar");
    remove_content(all.launcher, "a", "mods/own.jar");
    all.publish();
    all.server.serve("/github-web/*", {.status = 503});
    CHECK_THROWS_AS(sync(), CoreError);
    CHECK(mods() == "own.jar, doors.jar from curseforge, lamps.jar from modrinth, ");
    all.server.answer("/github-web/*", [&](const testing::Request& request) { return all.hosts.answer(request); });
    sync();
    CHECK(mods() == "doors.jar from curseforge, ");
    CHECK_FALSE(has_unpublished_changes(all.launcher, "b"));
}

TEST_CASE("an instance with mods does not move on without those of the shared copy") {
    Sharing all;
    for (const char* name : {"stairs.jar", "roof.jar", "wind.jar"}) all.install_mod("modrinth", name);
    const std::string address = all.publish().share.value().repo_url;
    const Paths& paths = all.launcher.paths;
    all.launcher.instances.create({.id = "b", .name = "b", .minecraft_version = "1.19", .modpack_locked = false});
    fs::copy(paths.user_content("a"), paths.user_content("b"));
    for (const auto& entry : fs::directory_iterator(all.game("a") / "mods"))
        all.write("b", "mods/" + entry.path().filename().string(), "of 1.19");
    relink_share(all.launcher, "b", address);
    for (const UserItem& item : load_record<UserContent>(paths.user_content("a")).items)
        if (item.modrinth_id)
            all.server.serve("/content/modrinth-files/" + *item.modrinth_id + "/versions/" + *item.modrinth_version +
                                 "/" + item.filename,
                             {.status = 404});
    const Tree before = all.tree("b");
    CHECK_THROWS_AS(sync_from_shared(all.launcher, "b", [](const LaunchProgress&) {}, {}), PackUnreachable);
    CHECK(all.tree("b") == before);
    CHECK(all.launcher.instances.get("b").minecraft_version == "1.19");
}

TEST_CASE("an author goes on elsewhere without what a server refuses, and friends keep it") {
    Sharing all;
    const std::string address = all.publish().share.value().repo_url;
    all.launcher.instances.create({.id = "b", .name = "b", .minecraft_version = "1.20.1", .modpack_locked = false});
    relink_share(all.launcher, "b", address);
    const UserItem lamps = load_record<UserContent>(all.launcher.paths.user_content("a")).items.at(0);
    const std::string jar = "/content/modrinth-files/" + lamps.modrinth_id.value() + "/versions/" +
                            lamps.modrinth_version.value() + "/lamps.jar";
    const auto sync = [&](bool goes_on) {
        sync_from_shared(
            all.launcher, "b", [](const LaunchProgress&) {}, {}, goes_on);
    };
    const auto publish = [&] { return publish_pack(all.launcher, {.instance_id = "b"}, [](const auto&) {}); };

    all.server.serve(jar, {.status = 403});
    CHECK_THROWS_AS(sync(false), PackUnreachable);
    const auto stopped = modpack_status(all.launcher, "b", {}).stopped;
    REQUIRE(stopped);
    CHECK(stopped->shared_copy);
    CHECK(stopped->can_go_on);
    sync(true);
    CHECK(!modpack_status(all.launcher, "b", {}).stopped);
    CHECK(list_mods(all.launcher, "b").size() == 1);
    CHECK(publish().newer);  // friends would lose it
    CHECK(all.published().contains("mods/lamps.pw.toml"));

    all.server.serve(jar, {.body = "lamps.jar"});
    sync(false);
    CHECK(publish().share.has_value());
    CHECK(all.published().contains("mods/lamps.pw.toml"));
}

TEST_CASE("two computers publish the same pack in turn, and neither undoes what the other did") {
    Sharing all;
    Launcher other(all.folder.path() / "other");
    other.paths.ensure_base();
    other.set_session_git_token(GitHost::github, testing::GitHosts::token);
    other.instances.create({.id = "b", .name = "My Pack", .minecraft_version = "1.20.1", .modpack_locked = false});
    const auto sync = [](Launcher& launcher, const std::string& id) {
        sync_from_shared(launcher, id, [](const LaunchProgress&) {}, {});
    };
    const auto publish = [&](Launcher& launcher, const std::string& id, std::vector<std::string> agreed_on = {}) {
        return publish_pack(launcher, {.instance_id = id, .agreed_on = std::move(agreed_on)}, [](const auto&) {});
    };
    const auto published_choice = [&] {
        return json::from_text<SharedConfigFile>(all.published().at("Vornick.share.json")).config.selection;
    };
    const std::vector<std::string> patched = {"The patched.jar", "patched.jar"};

    const std::string image = "\x89PNG\r\n\x1a\n...";
    base::replace_file(all.folder.path() / "icon.png", image);
    all.launcher.instances.set_icon("a", all.folder.path() / "icon.png");
    all.install_mod("modrinth", "patched.jar");
    all.write("a", "mods/patched.jar", "by its player");
    all.write("a", "config/notes.txt", "chosen");
    ExportSelection selection = default_selection(all.launcher, "a");
    selection.files.push_back("config");
    selection.optional["mods/lamps.jar"] = {.chosen = false, .description = "bright"};
    save_export_config(all.launcher, "a", {.id = "share", .name = "a", .selection = selection});
    const std::string address = publish(all.launcher, "a", patched).share.value().repo_url;
    edit_params(all.launcher, [](SharePackParams& params) {
        params.description = "of the first";
        params.jvm_args = {"-Da"};
    });
    publish(all.launcher, "a", patched);

    relink_share(other, "b", address);
    CHECK(other.instances.get("b").extra_jvm_args.empty());  // nobody has seen them
    CHECK(publish(other, "b").newer);                        // it would take everything from friends
    sync(other, "b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));
    CHECK(unpublished_changes(other, "b").empty());

    const fs::path theirs = other.paths.instance_game_dir("b");
    base::replace_file(theirs / "scripts/new.zs", "of the second");
    other.instances.change("b", [](Instance& instance) { instance.share->params.description = "of the second"; });
    ExportConfig choice = export_configs(other.paths, "b").at(0);
    choice.selection.optional["mods/doors.jar"] = {};
    save_export_config(other, "b", choice);
    CHECK(publish(other, "b", patched).share->published_version == "1.0.2");
    const auto before = all.published();
    CHECK(before.at("icon.png") == image);

    CHECK(publish(all.launcher, "a", patched).newer);
    CHECK(all.published() == before);
    for (int times = 0; times < 2; ++times) {
        sync(all.launcher, "a");
        CHECK_FALSE(has_unpublished_changes(all.launcher, "a"));
    }
    CHECK(all.share().params.description == "of the second");
    CHECK(base::read_file(all.game("a") / "mods/patched.jar") == "by its player");
    CHECK(std::distance(fs::directory_iterator(all.game("a") / "mods"), fs::directory_iterator()) == 3);
    CHECK(publish(all.launcher, "a", patched).share->published_version == "1.0.3");
    CHECK(published_choice().optional == choice.selection.optional);
    auto after = all.published();
    for (const auto& [path, bytes] : before)
        if (path != "pack.toml" && path != "Vornick.share.json") CHECK(after[path] == bytes);

    all.launcher.instances.change("a", [](Instance& instance) { instance.icon = "builtin:box"; });
    publish(all.launcher, "a", patched);
    sync(other, "b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));  // the icon is gone there, too

    all.write("a", "icon.png", image);  // of the game's folder, not the instance's
    choice = export_configs(all.launcher.paths, "a").at(0);
    choice.selection.files.push_back("icon.png");
    save_export_config(all.launcher, "a", choice);
    publish(all.launcher, "a", patched);
    sync(other, "b");
    CHECK_FALSE(other.instances.get("b").icon);
    CHECK_FALSE(has_unpublished_changes(other, "b"));
}

TEST_CASE("a synchronisation neither publishes what was left out nor takes from friends what it could not get") {
    Sharing all;
    const std::string address = all.publish().share.value().repo_url;
    all.launcher.instances.create({.id = "b", .name = "b", .minecraft_version = "1.20.1", .modpack_locked = false});
    relink_share(all.launcher, "b", address);
    const auto sync = [&](const std::string& id) {
        sync_from_shared(all.launcher, id, [](const LaunchProgress&) {}, {});
    };
    const auto publish = [&](const std::string& id) {
        return publish_pack(all.launcher, {.instance_id = id}, [](const auto&) {});
    };
    const std::string metafile = all.published().at("mods/lamps.pw.toml");
    const std::size_t jar = metafile.find("/", metafile.find("http://") + 7);
    const std::string lamps = metafile.substr(jar, metafile.find_first_of("\"'", jar) - jar);
    all.server.serve(lamps, {.status = 404});
    sync("b");
    CHECK(publish("b").newer);
    CHECK(all.published().contains("mods/lamps.pw.toml"));
    all.server.serve(lamps, {.body = base::read_file(all.game("a") / "mods/lamps.jar")});
    sync("b");
    all.write("b", "scripts/new.zs", "of the second");
    CHECK_FALSE(publish("b").needs_confirm);

    all.install_mod("modrinth", "private.jar");
    ExportConfig config = export_configs(all.launcher.paths, "a").at(0);
    config.selection.known_mods.push_back("mods/private.jar");
    all.write("a", "scripts/private.zs", "private");
    config.selection.files = {"scripts/lamps.zs"};
    save_export_config(all.launcher, "a", config);
    CHECK(publish("a").newer);
    sync("a");
    CHECK_FALSE(publish("a").needs_confirm);
    CHECK(all.published().contains("scripts/new.zs"));
    CHECK_FALSE(all.published().contains("mods/private.pw.toml"));
    CHECK_FALSE(all.published().contains("scripts/private.zs"));
    CHECK(all.published().at("Vornick.share.json").find("private.zs") == std::string::npos);

    // Also what was left out before there was a share.
    all.launcher.instances.create({.id = "c", .name = "c", .minecraft_version = "1.20.1", .modpack_locked = false});
    all.write("c", "scripts/mine.zs", "private");
    save_export_config(all.launcher, "c", {.id = "share", .name = "c"});
    relink_share(all.launcher, "c", address);
    sync("c");
    CHECK_FALSE(publish("c").needs_confirm);
    CHECK(all.published().contains("scripts/new.zs"));
    CHECK_FALSE(all.published().contains("scripts/mine.zs"));
}

TEST_CASE("what tells of the player is named before it is uploaded") {
    Sharing all;
    for (const char* path : {"saves/Home/level.dat", "saves/Home/region/r.mca", "logs/latest.log", "screenshots/a.png"})
        all.write("a", path, "personal");
    ExportSelection selection = default_selection(all.launcher, "a");
    for (const char* folder : {"saves", "logs", "screenshots"}) selection.files.push_back(folder);
    const auto config = save_export_config(all.launcher, "a", {.name = "My Pack (shared)", .selection = selection});
    const auto publish = [&](const std::string& id, std::vector<std::string> agreed_on = {}) {
        return publish_pack(all.launcher, {.instance_id = "a", .config_id = id, .agreed_on = std::move(agreed_on)},
                            [](const auto&) {});
    };
    const PublishResult question = publish(config.id);
    CHECK(question.needs_confirm);
    CHECK(question.personal == std::vector<std::string>{"logs", "saves/Home", "screenshots"});
    CHECK_FALSE(fs::exists(all.hosts.repository("github", "my-pack")));
    CHECK_FALSE(publish(config.id, question.personal).needs_confirm);
    CHECK(all.published().contains("logs/latest.log"));

    // A setup that came with somebody's pack is not what a first publication starts from.
    disconnect_share(all.launcher, "a");
    save_export_config(all.launcher, "a", config);
    CHECK_FALSE(publish("").needs_confirm);
    CHECK_FALSE(all.published(all.share().repo_name).contains("logs/latest.log"));
}
