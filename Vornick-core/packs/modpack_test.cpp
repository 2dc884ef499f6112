#include "Vornick-core/packs/modpack.h"

#include "Vornick-core/error.h"
#include "testing/packwiz_pack.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

struct Fixture {
    testing::StandIn server;
    testing::PackwizPack pack{server};
    const base::PrivateFolder folder{fs::temp_directory_path()};
    Launcher launcher{folder.path()};
    std::vector<LaunchProgress> reports;

    Fixture() {
        Instance instance{.id = "lamps", .minecraft_version = "1.19", .loader = LoaderKind::forge};
        instance.pack = PackwizPack{.url = pack.url()};
        launcher.instances.create(instance);
        pack.add_mod("Lamps", "lamps-1.jar", "lamps 1");
        pack.publish("1");
    }

    Instance instance() const { return launcher.instances.get("lamps"); }
    fs::path mods() const { return launcher.paths.instance_game_dir("lamps") / "mods"; }
    OnProgress on_progress() {
        return [this](const LaunchProgress& progress) { reports.push_back(progress); };
    }
    void sync(SyncMode mode) { sync_modpack(launcher, "lamps", mode, on_progress(), {}); }
    void update() { update_before_launch(launcher, "lamps", on_progress(), {}); }
    void publish_next() {
        pack.metafiles.clear();
        pack.add_mod("Lamps", "lamps-2.jar", "lamps 2");
        pack.publish("2");
    }
};

TEST_CASE_FIXTURE(Fixture, "an instance follows its pack, with game version and loader") {
    ModpackStatus status = modpack_status(launcher, "lamps", {});
    CHECK(!status.installed_version);
    CHECK(status.latest_version == "1");
    CHECK(status.update_available);

    sync(SyncMode::update);
    CHECK(fs::exists(mods() / "lamps-1.jar"));
    CHECK(instance().minecraft_version == "1.20.1");
    CHECK(instance().loader == LoaderKind::fabric);
    CHECK(instance().loader_version == LoaderVersion(ExactLoader{"0.16.9"}));
    CHECK(reports.front() == LaunchProgress{"lamps", LaunchStage::checking_updates, "Fetching pack.toml"});
    CHECK(reports.back() == LaunchProgress{"lamps", LaunchStage::syncing_modpack, "Modpack up to date", 1, 1});
    CHECK(!modpack_status(launcher, "lamps", {}).update_available);

    packwiz::Manifest older = installed_pack(launcher, "lamps");
    older.fabric_version.reset();  // as older launchers wrote it
    older.save(launcher.paths.modpack_manifest("lamps"));
    sync(SyncMode::update);
    CHECK(instance().loader == LoaderKind::fabric);

    publish_next();
    CHECK(modpack_status(launcher, "lamps", {}).update_available);
    update();
    CHECK(fs::exists(mods() / "lamps-2.jar"));
    CHECK(!fs::exists(mods() / "lamps-1.jar"));
}

TEST_CASE_FIXTURE(Fixture, "news that the pack's author begins to write come with the next update") {
    sync(SyncMode::update);
    const std::string shared = R"({"id": "", "name": "", "format": "packwiz", "pack_name": "", "version": "",
        "selection": {}, "params": {"max_memory_mb": 4096, "news_url": "https://example.org/n"}})";
    server.serve("/pack/Vornick.share.json", {.body = shared});
    sync(SyncMode::update);
    CHECK(!instance().news_url);  // only an update asks for them

    publish_next();
    sync(SyncMode::update);
    CHECK(instance().news_url == "https://example.org/n");
    CHECK(instance().show_news);
    CHECK(!instance().max_memory_mb);
}

TEST_CASE_FIXTURE(Fixture,
                  "a chosen part that the pack does not have may come back, and the next look is a short one") {
    pack.add_mod("Extra", "extra.jar", "extra", "[option]\noptional = true");
    pack.publish("1");
    const std::vector<std::string> chosen = {"mods/Extra.pw.toml", "mods/gone.pw.toml"};
    launcher.instances.change("lamps", [&](Instance& i) { i.optional_mods = chosen; });
    sync(SyncMode::update);
    CHECK(instance().optional_mods == chosen);
    CHECK(fs::exists(mods() / "extra.jar"));
    server.forget_requests();
    sync(SyncMode::update);
    CHECK(server.requests().size() == 2);
}

TEST_CASE_FIXTURE(Fixture, "without the pack's server an installed pack is played as it is") {
    server.serve("/pack/pack.toml", {.status = 503});
    CHECK_THROWS_AS(update(), PackUnreachable);
    pack.publish("1");
    update();
    server.serve("/pack/pack.toml", {.status = 503});
    CHECK_NOTHROW(update());
    CHECK(fs::exists(mods() / "lamps-1.jar"));
}

TEST_CASE_FIXTURE(Fixture, "an unlocked instance keeps its pack as it was installed, whatever its loader") {
    launcher.instances.change("lamps", [](Instance& i) { i.modpack_locked = false; });
    update();
    CHECK(fs::exists(mods() / "lamps-1.jar"));
    CHECK(instance().minecraft_version == "1.19");
    CHECK(instance().loader == LoaderKind::fabric);
    publish_next();
    reports.clear();
    update();
    CHECK(fs::exists(mods() / "lamps-1.jar"));
    REQUIRE(reports.size() == 1);
    CHECK(reports[0].message == "Modpack unlocked — skipping auto-update");
    fs::remove(mods() / "lamps-1.jar");
    update();
    CHECK(fs::is_empty(mods()));
}

TEST_CASE_FIXTURE(Fixture, "repairing and reinstalling fetch all anew and leave the player's own files alone") {
    pack.files = {{"options.txt", "pack"}};
    pack.entries["options.txt"] = "preserve = true";
    pack.publish("1");
    sync(SyncMode::update);
    const fs::path options = mods().parent_path() / "options.txt", off = mods() / "lamps-1.jar.disabled";
    for (const SyncMode mode : {SyncMode::update, SyncMode::repair, SyncMode::reinstall}) {
        CAPTURE(static_cast<int>(mode));
        fs::remove(mods() / "lamps-1.jar");
        for (const fs::path& file : {options, off, mods() / "own.jar"}) base::replace_file(file, "player");
        sync(mode);
        CHECK(base::read_file(off) == "player");
        CHECK(base::read_file(options) == (mode == SyncMode::reinstall ? "pack" : "player"));
        CHECK(base::read_file(mods() / "own.jar") == "player");
        CHECK(base::read_file(mods() / "lamps-1.jar") == "lamps 1");
    }
    // Without the server nothing is lost.
    server.serve("/pack/*", {.status = 500});
    server.serve("/pack/pack.toml", {.status = 500});
    CHECK_THROWS_AS(sync(SyncMode::reinstall), CoreError);
    CHECK(fs::exists(off));
}

TEST_CASE_FIXTURE(Fixture, "a repair that has stopped goes on as one, and no launch waits for it") {
    pack.files = {{"options.txt", "pack"}};
    pack.entries["options.txt"] = "preserve = true";
    pack.add_mod("Doors", "doors.jar", "doors");
    pack.publish("1");
    sync(SyncMode::update);
    const fs::path options = mods().parent_path() / "options.txt";
    for (const SyncMode begun : {SyncMode::repair, SyncMode::reinstall}) {
        CAPTURE(static_cast<int>(begun));
        for (const fs::path& file : {options, mods() / "lamps-1.jar", mods() / "doors.jar"})
            base::replace_file(file, "damaged");
        server.serve("/jars/doors.jar", {.status = 403});
        CHECK_THROWS_AS(sync(begun), PackUnreachable);
        server.forget_requests();
        update();
        CHECK(server.requests().size() == 2);
        CHECK(base::read_file(mods() / "lamps-1.jar") == "damaged");

        sync(SyncMode::go_on);
        CHECK(base::read_file(mods() / "lamps-1.jar") == "lamps 1");
        CHECK(base::read_file(options) == (begun == SyncMode::reinstall ? "pack" : "damaged"));
        CHECK(!modpack_status(launcher, "lamps", {}).stopped);
        server.serve("/jars/doors.jar", {.body = "doors"});
        sync(SyncMode::update);
    }
}

TEST_CASE_FIXTURE(Fixture, "an update after a stopped reinstallation takes nothing back that the player has changed") {
    pack.files = {{"options.txt", "pack"}};
    pack.add_mod("Doors", "doors.jar", "doors");
    pack.publish("1");
    sync(SyncMode::update);
    base::replace_file(mods() / "doors.jar", "damaged");
    server.serve("/jars/doors.jar", {.status = 403});
    CHECK_THROWS_AS(sync(SyncMode::reinstall), PackUnreachable);
    server.serve("/jars/doors.jar", {.body = "doors"});
    const fs::path options = mods().parent_path() / "options.txt";
    base::replace_file(options, "mine");
    for (const std::string version : {"1", "2"}) {
        pack.publish(version);
        sync(SyncMode::update);
        CHECK(base::read_file(options) == "mine");
    }
}

TEST_CASE_FIXTURE(Fixture, "what cannot be synchronised is refused before anything is touched") {
    sync(SyncMode::update);
    const struct {
        std::string id;
        const char* error;
    } cases[] = {
        {"none", "instance 'none' was not found"},
        {"lamps", "modpack error: this instance follows no modpack"},
    };
    launcher.instances.change("lamps", [](Instance& i) { i.pack = NoPack(); });
    for (const auto& c : cases)
        CHECK_THROWS_WITH_AS(sync_modpack(launcher, c.id, SyncMode::reinstall, on_progress(), {}), c.error, CoreError);
    CHECK(fs::exists(mods() / "lamps-1.jar"));
}

TEST_CASE_FIXTURE(Fixture, "only the pack's NeoForge version is removed") {
    const fs::path versions = launcher.paths.shared_dir() / "versions";
    base::create_folders(versions / "neoforge-20.4.1");
    base::create_folders(versions / "neoforge-1.20.1-47.1.106");
    base::create_folders(versions / "neoforge-x");
    packwiz::Manifest manifest;
    for (const char* version : {"x/../..", "20.4.1", "47.1.106"}) {
        manifest.neoforge_version = version;
        remove_loader(launcher, manifest);
    }
    CHECK(!fs::exists(versions / "neoforge-20.4.1"));
    CHECK(!fs::exists(versions / "neoforge-1.20.1-47.1.106"));
    CHECK(fs::exists(versions / "neoforge-x"));
}

}  // namespace
