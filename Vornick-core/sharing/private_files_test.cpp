// What authors keep to themselves and what friends have, whichever computer goes on with a pack.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/packs/uninstall.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/sharing_fixture.h"

#include <doctest/doctest.h>

#include <algorithm>

using namespace Vornick_core;

namespace {

// Two computers of authors: instance "a" on one, "b" on the other.
struct Authors : Sharing {
    Launcher other{folder.path() / "other"};
    std::vector<std::string> asked;  // by the last publication

    Authors() {
        other.paths.ensure_base();
        other.set_session_git_token(GitHost::github, testing::GitHosts::token);
        other.instances.create({.id = "b", .name = "My Pack", .minecraft_version = "1.20.1", .modpack_locked = false});
    }

    Launcher& of(const std::string& id) { return id == "a" ? launcher : other; }
    fs::path file(const std::string& id, const std::string& path) { return of(id).paths.instance_game_dir(id) / path; }
    void write(const std::string& id, const std::string& path, const std::string& text) {
        base::create_folders(file(id, path).parent_path());
        base::replace_file(file(id, path), text);
    }
    void rename(const std::string& id, const std::string& from, const std::string& to) {
        fs::rename(file(id, from), file(id, to));
    }
    void choose(const std::string& id, const std::function<void(ExportSelection&)>& edit) {
        const auto configs = export_configs(of(id).paths, id);
        ExportConfig shared{.id = "share", .name = "shared", .pack_name = "My Pack"};
        if (configs.empty()) shared.selection = default_selection(of(id), id);
        else shared = configs.front();
        edit(shared.selection);
        save_export_config(of(id), id, shared);
    }
    void leave_out(const std::string& id, const std::string& name) {
        choose(id, [&](ExportSelection& selection) {
            std::erase(selection.mods, name);
            selection.known_mods.push_back(name);
        });
    }

    // Agrees to all that is asked by name.
    void publish(const std::string& id) {
        PublishRequest request{.instance_id = id};
        PublishResult result = Vornick_core::publish_pack(of(id), request, [](const auto&) {});
        asked = result.embedded;
        asked.insert(asked.end(), result.personal.begin(), result.personal.end());
        request.agreed_on = asked;
        if (result.needs_confirm && !result.newer)
            result = Vornick_core::publish_pack(of(id), request, [](const auto&) {});
        REQUIRE_FALSE(result.needs_confirm);
        CHECK_FALSE(has_unpublished_changes(of(id), id));
    }
    void sync(const std::string& id) {
        sync_from_shared(of(id), id, [](const LaunchProgress&) {}, {});
    }
    void relink(const std::string& id) { relink_share(of(id), id, hosts_url()); }
    std::string hosts_url() const { return server.url("/github-web/someone/my-pack"); }

    bool is_public(const std::string& text) const {
        return std::ranges::any_of(published(), [&](const auto& file) {
            return file.first.find(text) != std::string::npos || file.second.find(text) != std::string::npos;
        });
    }
};

using Names = std::vector<std::string>;

}  // namespace

TEST_CASE_FIXTURE(Authors, "what there will be is shared, also from an instance that was empty") {
    fs::remove_all(game("a"));
    base::replace_file(launcher.paths.user_content("a"), R"({"items":[]})");
    publish("a");
    install_mod("modrinth", "new.jar");
    write("a", "scripts/new.zs", "new");
    publish("a");
    CHECK(published().contains("mods/new.pw.toml"));
    CHECK(published().contains("scripts/new.zs"));
    CHECK(asked.empty());
}

TEST_CASE_FIXTURE(Authors, "what came after its player had looked is asked about by name, and no export has it") {
    const Names shown = {"mods/doors.jar", "mods/lamps.jar", "scripts/lamps.zs"};
    write("a", "scripts/diary.zs", "private");
    PublishRequest request{.instance_id = "a", .shown = shown};
    const auto publish = [&] { return Vornick_core::publish_pack(launcher, request, [](const auto&) {}); };
    request.agreed_on = publish().personal;
    CHECK(request.agreed_on == Names{"scripts/diary.zs"});
    CHECK_FALSE(launcher.instances.get("a").share);
    CHECK_FALSE(publish().needs_confirm);
    CHECK(published().contains("scripts/diary.zs"));

    PackRequest exported{.instance_id = "a", .selection = default_selection(launcher, "a")};
    exported.shown.emplace(shown.begin(), shown.end());
    const PackContent content = pack_content(launcher, exported);
    CHECK(content.items.size() == shown.size());
    CHECK(content.in_doubt == Names{"scripts/diary.zs"});
}

TEST_CASE_FIXTURE(Authors, "another computer goes on with all that is shared") {
    publish("a");
    const std::string pack = install_mod("modrinth", "edited.zip", "resourcepack");
    write("a", pack, "edited");
    publish("a");
    relink("b");
    sync("b");
    write("b", "scripts/lamps.zs", "changed");
    publish("b");
    CHECK(published().at(pack) == "edited");
    CHECK(published().at("scripts/lamps.zs") == "changed");
}

TEST_CASE_FIXTURE(Authors, "a jar that was set aside is nobody else's") {
    write("a", "mods/own.jar", "of the first");
    publish("a");
    write("b", "mods/own.jar", "of the second");
    relink("b");
    sync("b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));
    write("b", "scripts/new.zs", "new");
    publish("b");
    CHECK_FALSE(is_public("of the second"));
    CHECK(published().at("mods/own.jar") == "of the first");

    write("a", "mods/mine.jar", "private jar");
    sync("a");
    leave_out("a", "mods/mine.jar");
    write("a", "mods/mine.jar.disabled", "private jar of before");
    publish("a");
    CHECK_FALSE(is_public("private jar"));
}

TEST_CASE_FIXTURE(Authors, "what was left out stays private after the share has ended, in a new one and the old") {
    write("a", "scripts/private.zs", "private");
    leave_out("a", "scripts/private.zs");
    publish("a");
    const std::string first = share().repo_url;
    disconnect_share(launcher, "a");
    CHECK(export_configs(launcher.paths, "a").empty());
    publish("a");
    CHECK(hosts.files("github", share().repo_name).contains("scripts/lamps.zs"));
    CHECK_FALSE(hosts.files("github", share().repo_name).contains("scripts/private.zs"));
    disconnect_share(launcher, "a");
    relink_share(launcher, "a", first);
    rename("a", "scripts/private.zs", "scripts/other.zs");
    write("a", "scripts/new.zs", "new");
    publish("a");
    CHECK(asked.empty());
    CHECK(is_public("scripts/new.zs"));
    for (const char* secret : {"private", "other.zs"}) CHECK_FALSE(is_public(secret));
}

TEST_CASE_FIXTURE(Authors, "another computer's choice makes nothing public unasked") {
    write("a", "scripts/private.zs", "private");
    write("a", "config/a.toml", "open");
    choose("a", [](ExportSelection& selection) { selection.files = {"scripts/lamps.zs", "config"}; });
    publish("a");

    write("b", "config/token.toml", "secret of b");
    relink("b");
    sync("b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));
    const PublishResult question = Vornick_core::publish_pack(other, {.instance_id = "b"}, [](const auto&) {});
    CHECK(question.personal == Names{"config/token.toml"});
    CHECK_FALSE(is_public("secret of b"));
    leave_out("b", "config/token.toml");
    write("b", "config/later.toml", "open");
    choose("b", [](ExportSelection& selection) { selection.files.push_back("scripts"); });
    write("b", "scripts/new.zs", "of b");
    publish("b");
    CHECK(asked.empty());

    sync("a");
    CHECK(published().contains("config/later.toml"));
    rename("a", "scripts/private.zs", "scripts/renamed.zs");
    publish("a");
    CHECK(asked.empty());
    for (const char* secret : {"private", "renamed", "secret", "token"}) CHECK_FALSE(is_public(secret));
    CHECK(published().at("scripts/new.zs") == "of b");
}

TEST_CASE_FIXTURE(Authors, "what another computer has made private stays so after a synchronisation that broke off") {
    const auto change = [&](const std::string& id, const SetupChanges& changes) {
        change_saved_setup(of(id), id, shared_setup(of(id).instances.get(id)), changes);
    };
    write("a", "notes/info.txt", "my address");
    change("a", {.ticked = {"notes/info.txt"}});
    publish("a");
    relink("b");
    sync("b");
    change("b", {.unticked = {"notes/info.txt"}});
    const auto mod = Packs::publish("modrinth", "new.jar", "mod", false);
    install_content(other, "b",
                    {.project_id = mod.project_id,
                     .project_type = "mod",
                     .source = packwiz::Source::modrinth,
                     .version_id = mod.version_id},
                    {});
    publish("b");
    CHECK_FALSE(is_public("my address"));

    const std::string path = mod.url.substr(server.url().size());
    server.serve(path, {.status = 503});
    CHECK_THROWS_AS(sync("a"), CoreError);
    server.serve(path, {.body = "new.jar"});
    sync("a");
    publish("a");
    CHECK_FALSE(is_public("my address"));
}

TEST_CASE_FIXTURE(Authors, "what is made private while its host may still publish it stays so") {
    const std::string address = "/github-web/someone/my-pack.git/git-receive-pack";
    testing::Request push;
    server.answer(address, [&](const testing::Request& request) {
        push = request;
        return testing::Reply{.status = 0};
    });
    write("a", "scripts/token.zs", "private");
    write("a", "scripts/notes.zs", "open to all");
    CHECK(Sharing::publish().unconfirmed);
    leave_out("a", "scripts/token.zs");
    write("a", "scripts/notes.zs", "private");
    offered_files(launcher, "a");
    hosts.answer(push);
    CHECK(confirm_publication(launcher, "a"));
    CHECK(is_public("private"));

    server.answer(address, [&](const testing::Request& request) { return hosts.answer(request); });
    CHECK(Sharing::publish().personal == Names{"scripts/notes.zs"});
    leave_out("a", "scripts/notes.zs");
    write("a", "scripts/copy.zs", "private");
    publish("a");
    CHECK_FALSE(is_public("private"));
}

TEST_CASE_FIXTURE(Authors,
                  "a provider's mod gives its place to the player's own, and keeps its provider while it is off") {
    publish("a");
    relink("b");
    sync("b");
    set_content_enabled(other, "b", "mods/lamps.jar", false);
    write("b", "mods/lamps.jar", "own lamps");
    publish("b");
    CHECK(published().at("mods/lamps.jar") == "own lamps");
    sync("a");
    CHECK(base::read_file(file("a", "mods/lamps.jar")) == "own lamps");
    write("a", "scripts/lamps.zs", "changed");
    publish("a");
    CHECK(published().at("mods/lamps.jar") == "own lamps");
}

TEST_CASE_FIXTURE(Authors, "a mod that was switched off keeps its provider through a synchronisation") {
    const auto bring_out = [&](const std::string& version) {
        content.publish("modrinth",
                        {.title = "bells",
                         .files = {{.name = "bells-" + version + ".jar", .bytes = version, .version = version}},
                         .id = "bells"});
    };
    bring_out("1.0");
    install_content(launcher, "a", {"bells", "mod", packwiz::Source::modrinth}, {});
    publish("a");
    relink("b");
    sync("b");
    bring_out("1.1");
    SUBCASE("which was newer") {
        update_content(other, "b", {}, {}, {});
        set_content_enabled(other, "b", "mods/bells-1.1.jar", false);
    }
    SUBCASE("of which there is a newer one") {
        set_content_enabled(other, "b", "mods/bells-1.0.jar", false);
        update_content(launcher, "a", {}, {}, {});
        publish("a");
    }
    sync("b");
    CHECK_FALSE(has_unpublished_changes(other, "b"));
    for (const InstalledMod& mod : list_mods(other, "b")) {
        CAPTURE(mod.filename);
        CHECK(mod.provider());
    }
    const auto before = published();
    write("b", "scripts/lamps.zs", "changed");
    publish("b");
    CHECK(asked.empty());
    for (const auto& [path, bytes] : before) CHECK(published().contains(path));
}

TEST_CASE_FIXTURE(Authors, "friends keep a build of a mod that its author has put in the mod's place") {
    write("a", "mods/bells-1.jar", "bells");
    choose("a", [](ExportSelection& selection) { selection.files = {"scripts", "mods/bells-1.jar"}; });
    publish("a");
    relink("b");
    sync("b");
    fs::remove(file("a", "mods/bells-1.jar"));
    write("a", "mods/bells-2.jar", "own bells");
    publish("a");
    CHECK(is_public("own bells"));
    sync("b");
    write("b", "scripts/new.zs", "new");
    publish("b");
    CHECK(is_public("own bells"));
}

TEST_CASE_FIXTURE(Authors, "friends lose nothing by a game that was uninstalled") {
    publish("a");
    const auto before = published();
    uninstall_game(
        launcher, "a", [](const std::string&) { return false; }, {}, [](const auto&) {});
    CHECK(Vornick_core::publish_pack(launcher, {.instance_id = "a"}, [](const auto&) {}).newer);
    sync("a");
    publish("a");
    for (const auto& [path, bytes] : before) CHECK(published().contains(path));
}

TEST_CASE_FIXTURE(Authors, "friends lose nothing by a damaged record of what was chosen") {
    write("a", "config/lamps.toml", "settings");
    write("a", "config/token.toml", "private");
    choose("a", [](ExportSelection& selection) { selection.files.push_back("config/lamps.toml"); });
    publish("a");
    leave_out("a", "scripts/lamps.zs");
    const fs::path record = launcher.paths.export_configs("a");
    base::replace_file(record, "[{");
    write("a", "scripts/new.zs", "new");
    publish("a");
    CHECK(published().contains("config/lamps.toml"));
    CHECK(published().contains("scripts/new.zs"));
    CHECK_FALSE(published().contains("scripts/lamps.zs"));
    CHECK_FALSE(is_public("private"));
}

TEST_CASE_FIXTURE(Authors, "what another computer shares stays shared, also where the same is private") {
    write("b", "config/mine.toml", "the same");
    choose("b", [](ExportSelection& selection) { selection.files.push_back("config"); });
    leave_out("b", "config/mine.toml");
    write("a", "config/theirs.toml", "the same");
    write("a", "config/other.toml", "another");
    choose("a", [](ExportSelection& selection) {
        selection.files.insert(selection.files.end(), {"config/theirs.toml", "config/other.toml"});
    });
    publish("a");
    relink("b");
    sync("b");
    write("b", "scripts/new.zs", "new");
    publish("b");
    CHECK(published().contains("config/theirs.toml"));
    CHECK(published().contains("config/other.toml"));
    CHECK_FALSE(published().contains("config/mine.toml"));
}

TEST_CASE_FIXTURE(Authors, "what its player has deleted at the host does not come back with the next publication") {
    write("a", "scripts/token.zs", "public by mistake");
    publish("a");
    // Deleted and made anew, so that friends keep their link.
    testing::git(hosts.repository("github", "my-pack"), "update-ref -d refs/heads/main");
    leave_out("a", "scripts/token.zs");
    publish("a");
    CHECK(std::stoi(testing::git(hosts.repository("github", "my-pack"), "rev-list --count main")) == 1);
}

TEST_CASE_FIXTURE(Authors, "folders that are called like the pack's own files are left out") {
    for (const char* folder : {"pack.toml", "index.toml", "README.md", "SHARE-LINK.txt"}) {
        write("a", std::string(folder) + "/a.txt", "mine");
        write("a", std::string(folder) + "/b/c.txt", "mine");
        choose("a", [&](ExportSelection& selection) { selection.files.emplace_back(folder); });
    }
    const PublishResult result = Vornick_core::publish_pack(launcher, {.instance_id = "a"}, [](const auto&) {});
    CHECK(result.left_out == Names{"index.toml", "pack.toml", "README.md", "SHARE-LINK.txt"});
    CHECK(published().at("pack.toml").find("My Pack") != std::string::npos);
    relink("b");
    sync("b");
    CHECK(fs::exists(file("b", "scripts/lamps.zs")));
}
