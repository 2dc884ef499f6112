// What the player may count on while the servers of a pack or of its mods fail, over every road that a pack can come
// by.
#include "Vornick-core/packs/promises_fixture.h"

using namespace Vornick_core;

namespace {

const auto no_progress = [](const LaunchProgress&) {};
const testing::Reply page{.body = "<html>Welcome!</html>", .type = "text/html"};

}  // namespace

TEST_CASE("what is playable is played without a connection, and behind a sign-in page") {
    const testing::Reply dead{.status = 0};
    for (const std::string& road : roads) {
        CAPTURE(road);
        Promises all;
        all.road = road;
        all.begin();
        all.go_on();  // but for one file
        for (const testing::Request& request : all.server.requests())
            all.server.serve(request.path(), road == "branch" || road == "curseforge" ? page : dead);
        fs::remove_all(all.launcher.paths.modpack_cache_dir());
        update_before_launch(all.launcher, all.id, no_progress, {});
        CHECK(all.tree(all.id) == all.after);
        CHECK(modpack_status(all.launcher, all.id, {}).playable);
        if (road != "packwiz" && road != "curseforge") continue;  // each attempt takes seconds
        fs::remove(all.game(all.id) / "mods/extra-2.jar");
        CHECK_THROWS_AS(update_before_launch(all.launcher, all.id, no_progress, {}), ModpackError);
    }
}

TEST_CASE("an update whose connection is lost on the way changes nothing") {
    for (const std::string road : {"packwiz", "curseforge"}) {  // each takes seconds to give up
        CAPTURE(road);
        Promises all;
        all.road = road;
        all.begin();
        const Tree before = all.tree(all.id);
        const auto cut = [&](const testing::Request&) -> testing::Reply {
            for (const char* path : {"/main/pack.toml", "/next/pack.toml", "/modrinth", "/curseforge"})
                all.server.serve(path, {.status = 0});
            return {.status = 0};
        };
        all.server.answer(all.missing, cut);
        CHECK_THROWS_AS(all.go_on(), PackUnreachable);
        CHECK(all.tree(all.id) == before);
        CHECK(all.minecraft() == "1.20.1");
        update_before_launch(all.launcher, all.id, no_progress, {});
        CHECK(all.tree(all.id) == before);
    }
}

TEST_CASE("an installed pack stays whole in its version while one mod of the next cannot be had") {
    for (const std::string& road : roads) {
        CAPTURE(road);
        Promises all;
        all.road = road;
        all.begin();
        const Tree before = all.tree(all.id);
        const auto check = [&] {
            CHECK(all.tree(all.id) == before);
            CHECK(all.minecraft() == "1.20.1");
            CHECK(pack_state(all.launcher, all.launcher.instances.get(all.id)) == PackState::complete);
        };
        all.server.serve(all.next_mods.front(), page);
        CHECK_THROWS_AS(all.go_on(), PackUnreachable);
        check();
        const auto status = [&] { return modpack_status(all.launcher, all.id, {}); };
        REQUIRE(status().stopped);
        CHECK(status().stopped->failures.at(0).path == "mods/lamps-2.jar");
        update_before_launch(all.launcher, all.id, no_progress, {});
        check();
        all.server.serve(all.next_mods.front(), {.body = "lamps-2.jar"});
        all.go_on();
        CHECK(all.tree(all.id) == all.after);
        CHECK(!status().stopped);
        CHECK(status().failed == std::vector<std::string>{"mods/wind-2.jar"});  // which is gone
    }
}

TEST_CASE(
    "the player goes on without the mod that stopped an update, or tries again, whichever road the pack came by") {
    for (const std::string& road : roads) {
        CAPTURE(road);
        Promises all;
        all.road = road;
        all.begin();
        const auto sync = [&](SyncMode mode) { sync_modpack(all.launcher, all.id, mode, no_progress, {}); };
        const Tree before = all.tree(all.id);
        all.server.serve(all.next_mods[3], {.status = 403});
        CHECK_THROWS_AS(all.go_on(), PackUnreachable);
        update_before_launch(all.launcher, all.id, no_progress, {});
        CHECK(all.tree(all.id) == before);
        CHECK_THROWS_AS(sync(SyncMode::update), PackUnreachable);
        all.server.forget_requests();
        sync(SyncMode::go_on);
        CHECK(all.server.requests(all.next_mods[3]).size() == 1);  // nobody waits for it again
        Tree expected = all.after;
        expected.erase("mods/extra-2.jar");
        expected["mods/extra-1.jar.disabled"] = "extra-1.jar";
        CHECK(all.tree(all.id) == expected);
        CHECK(all.minecraft() == "1.21.1");
        const ModpackStatus status = modpack_status(all.launcher, all.id, {});
        CHECK(!status.stopped);
        CHECK(status.failed.size() == 2);
        update_before_launch(all.launcher, all.id, no_progress, {});
        CHECK(all.tree(all.id) == expected);

        all.server.serve(all.next_mods[3], {.body = "extra-2.jar"});
        sync(SyncMode::update);
        CHECK(all.tree(all.id) == all.after);
    }
}

TEST_CASE_FIXTURE(Promises, "a first installation that lacks a mod is none, and the next launch goes on with it") {
    const auto lamps = project("Lamps", {"lamps.jar"}), doors = project("Doors", {"doors.jar"});
    const std::string address = lamps[0].url.substr(server.url().size());
    const Version valley{"1", "1.21.1", {lamps[0], doors[0]}, {{"config/a", "1"}}};
    for (const std::string each : {"packwiz", "modrinth", "file"}) {
        CAPTURE(each);
        road = each;
        server.serve(address, page);
        if (road == "file") {
            const fs::path file = folder.path() / "Valley.mrpack";
            base::replace_file(file, testing::PackArchive{.provider = "modrinth",
                                                          .name = "Valley",
                                                          .game_version = valley.minecraft,
                                                          .files = valley.mods,
                                                          .overrides = valley.files}
                                         .bytes());
            CHECK_THROWS_AS(
                install_modpack_file(launcher, file, "modrinth", {}, [](const Instance&) {}, progress(), {}),
                PackUnreachable);
            fs::remove(file);
        } else {
            CHECK_THROWS_AS(install_first(valley), PackUnreachable);
        }
        finish_installations(launcher);  // as after a new start
        REQUIRE(launcher.instances.list().instances.size() == 1);
        id = launcher.instances.list().instances[0].id;
        CHECK_THROWS_AS(update_before_launch(launcher, id, no_progress, {}), PackUnreachable);
        CHECK(tree(id).empty());
        CHECK(!modpack_status(launcher, id, {}).playable);

        server.serve(address, {.body = "lamps.jar"});
        server.forget_requests();
        update_before_launch(launcher, id, no_progress, {});
        CHECK(tree(id) == Tree{{"config/a", "1"}, {"mods/doors.jar", "doors.jar"}, {"mods/lamps.jar", "lamps.jar"}});
        CHECK(minecraft() == "1.21.1");
        CHECK(server.requests(doors[0].url.substr(server.url().size())).empty());  // it was there
        fs::remove_all(launcher.paths.instance_dir(id));
    }
}

TEST_CASE_FIXTURE(Promises, "a launch asks a pack's provider only once there is something to fetch") {
    for (const std::string each : {"modrinth", "curseforge"}) {
        CAPTURE(each);
        road = each;
        const auto lamps = project("Lamps", {"lamps.jar"}), doors = project("Doors", {"doors.jar"});
        const std::string address = lamps[0].url.substr(server.url().size());
        server.serve(address, {.status = 404});
        install_first({"1", "1.21.1", {lamps[0], doors[0]}});
        for (const testing::Reply& reply : {testing::Reply{.status = 404}, page}) {
            server.serve(address, reply);
            server.forget_requests();
            update_before_launch(launcher, id, no_progress, {});
            CHECK(server.requests().size() == 1);
        }
        server.serve(address, {.body = "lamps.jar"});
        update_before_launch(launcher, id, no_progress, {});
        CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::complete);
    }
}

TEST_CASE_FIXTURE(Promises, "a mod that CurseForge no longer knows stays on where the next version has the same one") {
    road = "curseforge";
    const auto lamps = project("Lamps", {"lamps.jar"}), doors = project("Doors", {"doors-1.jar", "doors-2.jar"});
    install_first({"1", "1.20.1", {lamps[0], doors[0]}});
    publish_next({"2", "1.21.1", {lamps[0], doors[1]}});
    fs::remove_all(launcher.paths.curseforge_cache_dir());
    for (const packwiz::VersionRef& known : {packwiz::VersionRef{pack_id, next}, {doors[1].project_id, doors[1].version_id}})
        launcher.provider(provider(), packwiz::Urgency::waiting, {})->resolve_version(known);  // which is remembered
    server.serve("/curseforge/mods/files", {.body = R"({"data":[]})"});
    go_on();
    CHECK(tree(id).contains("mods/lamps.jar"));
}

TEST_CASE_FIXTURE(Promises, "an installed pack waits while CurseForge does not know most of its next version's mods") {
    road = "curseforge";
    std::vector<PublishedFile> mods;
    for (const std::string name : {"lamps", "doors", "stairs"})
        for (const PublishedFile& file : project(name, {name + "-1.jar", name + "-2.jar"})) mods.push_back(file);
    install_first({"1", "1.20.1", {mods[0], mods[2], mods[4]}});
    const Tree before = tree(id);
    publish_next({"2", "1.21.1", {mods[1], mods[3], mods[5]}});
    launcher.provider(provider(), packwiz::Urgency::waiting, {})->resolve_version({pack_id, next});  // it is remembered
    server.serve("/curseforge/mods/files", {.body = R"({"data":[]})"});
    CHECK_THROWS_AS(go_on(), PackUnreachable);
    CHECK(tree(id) == before);
    CHECK(minecraft() == "1.20.1");
}
