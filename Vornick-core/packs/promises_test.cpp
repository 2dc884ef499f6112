// What the player may count on whenever a pack is installed or updated, over every road that a pack can come by.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/packs/promises_fixture.h"
#include "base/text.h"

#include <cstdlib>
#include <random>
#include <thread>

using namespace Vornick_core;

namespace {

const auto no_progress = [](const LaunchProgress&) {};

TEST_CASE("changes an instance for another test, which disturbs it" * doctest::skip()) {
    if (const char* home = std::getenv("PACK_HOME")) ::setenv("HOME", home, 1);
    base::use_services(base::read_file(std::getenv("PACK_SERVICES")));
    Launcher launcher(std::getenv("PACK_DATA"));
    const std::string road = std::getenv("PACK_ROAD");
    const std::string id = std::getenv("PACK_INSTANCE");
    if (road == "start") return finish_installations(launcher);
    const std::map<std::string, SyncMode> buttons = {{"try again", SyncMode::update},
                                                     {"go on", SyncMode::go_on},
                                                     {"repair", SyncMode::repair},
                                                     {"reinstall", SyncMode::reinstall}};
    std::stop_source stop;
    std::optional<std::jthread> canceller;
    if (const char* after = std::getenv("PACK_CANCELLED_AFTER"))
        canceller.emplace([&, after = std::chrono::milliseconds(std::stoi(after))] {
            std::this_thread::sleep_for(after);
            stop.request_stop();
        });
    try {
        if (const auto button = buttons.find(road); button != buttons.end())
            sync_modpack(launcher, id, button->second, no_progress, stop.get_token());
        else if (road == "play") update_before_launch(launcher, id, no_progress, stop.get_token());
        else update_on(launcher, road, id, std::getenv("PACK_NEXT"), stop.get_token());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "failed: %s\n", error.what());
        throw;
    }
}

TEST_CASE("installs a pack for another test, which disturbs it" * doctest::skip()) {
    base::use_services(base::read_file(std::getenv("PACK_SERVICES")));
    Launcher launcher(std::getenv("PACK_DATA"));
    const auto ignore = [](const auto&) {};
    if (const char* file = std::getenv("PACK_FILE"))
        install_modpack_file(launcher, file, "modrinth", {}, ignore, ignore, {});
    else
        install_modpack(
            launcher,
            {packwiz::Source(std::getenv("PACK_ROAD")), std::getenv("PACK_PROJECT"), std::getenv("PACK_VERSION")}, {},
            ignore, ignore, {});
}

struct Played : Disturbed {
    // With all files to be had.
    void begin_again() {
        if (!id.empty()) {
            fs::remove_all(launcher.paths.instance_dir(id));
            fs::copy(folder.path() / "played", launcher.paths.instance_dir(id), fs::copy_options::recursive);
            return;
        }
        begin();
        server.serve(missing, {.body = "wind-2.jar"});
        fs::remove_all(folder.path() / "played");
        fs::copy(launcher.paths.instance_dir(id), folder.path() / "played", fs::copy_options::recursive);
    }
};

struct Unlocked : Promises {
    // With one mod of the pack, "mods/lamps.jar".
    testing::PackwizPack begin_unlocked() {
        testing::PackwizPack pack(server);
        pack.add_mod("Lamps", "lamps.jar", "pack 1");
        pack.publish("1");
        id = create_packwiz_instance(launcher, {.url = pack.url()}).id;
        sync_modpack(launcher, id, SyncMode::update, no_progress, {});
        set_modpack_locked(launcher, id, false);
        return pack;
    }
};

}  // namespace

TEST_CASE_FIXTURE(Promises, "an update takes nothing from the player, whichever road the pack came by") {
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        begin();
        const fs::path wind = game(id) / "mods/wind-1.jar", off = game(id) / "mods/wind-1.jar.disabled";
        fs::rename(off, wind);
        const Tree played = tree(id);
        CHECK_THROWS_AS(go_on(), PackUnreachable);  // the player is asked before this mod is switched off
        CHECK(tree(id) == played);
        fs::rename(wind, off);
        go_on();
        CHECK(tree(id) == after);
        CHECK(minecraft() == "1.21.1");
        CHECK(own_paths().empty());
        CHECK(record(id).failed == std::vector<std::string>{"mods/wind-2.jar"});
        CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::playable);

        // Neither does a repair, nor a second look; and a world that the player deleted does not come back.
        fs::remove_all(game(id) / "saves/New");
        Tree without = after;
        without.erase("saves/New/level.dat");
        sync_modpack(launcher, id, SyncMode::repair, [](const LaunchProgress&) {}, {});
        if (road == "packwiz" || road == "branch") {  // which is what a repair is for
            without["config/same"] = "same";
            without["config/same.disabled"] = "mine";  // this disk has no trash
        }
        CHECK(tree(id) == without);
        go_on();
        CHECK(tree(id) == without);
    }
}

TEST_CASE_FIXTURE(Promises, "what the player chose of a pack holds in all its versions, whichever road it came by") {
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        std::map<std::string, std::vector<PublishedFile>> mods;
        for (const std::string name : {"lamps", "rain", "fog", "mist"})
            mods[name] =
                project(name, {name + "-1.jar", name + "-2.jar", name + "-3.jar", name + "-4.jar", name + "-5.jar"});
        // The mods of each version: required, or in brackets optional. The player takes rain and no fog.
        const std::vector<std::vector<std::string>> versions = {
            {"lamps", "(rain)", "(fog)"},           {"(lamps)", "(rain)", "(fog)", "(mist)"},
            {"(lamps)", "rain", "fog", "(mist)"},   {"(lamps)", "(rain)", "(fog)", "mist"},
            {"lamps", "(rain)", "(fog)", "(mist)"},
        };
        std::vector<std::string> installed = {"lamps-1 rain-1", "lamps-2 rain-2", "fog-3 lamps-3 rain-3",
                                              "lamps-4 mist-4 rain-4", "lamps-5 mist-5 rain-5"};
        if (road == "import") {  // nobody asked its player: what came as required stays
            installed[3] = "fog-4 lamps-4 mist-4 rain-4";
            installed[4] = "fog-5 lamps-5 mist-5 rain-5";
        }
        for (std::size_t i = 0; i < versions.size(); ++i) {
            const std::string number = std::to_string(i + 1);
            CAPTURE(number);
            Version version{.name = number, .minecraft = "1.20.1", .metafile_ending = "-" + number};
            for (const std::string& mod : versions[i]) {
                const bool is_optional = mod.front() == '(';
                version.mods.push_back(mods.at(is_optional ? mod.substr(1, mod.size() - 2) : mod)[i]);
                version.mods.back().optional = is_optional;
            }
            if (i == 0) {
                install_first(version, [](const std::vector<OptionalComponent>& parts) {
                    std::vector<std::string> ids;
                    for (const OptionalComponent& part : parts)
                        if (base::ascii_lower(part.name) == "rain") ids.push_back(part.id);
                    return ids;
                });
            } else {
                publish_next(version);
                go_on();
            }
            std::string found;
            for (const auto& [path, text] : tree(id))
                found += (found.empty() ? "" : " ") + path.substr(5, path.rfind('.') - 5);
            CHECK(found == installed[i]);
        }
    }
}

TEST_CASE_FIXTURE(Promises, "a part that is chosen again comes switched on, though it was off before it was declined") {
    for (const std::string& each : roads) {
        if (each == "import") continue;  // it asks for no parts
        CAPTURE(each);
        road = each;
        auto lamps = project("Lamps", {"lamps-1.jar", "lamps-2.jar", "lamps-3.jar"});
        for (PublishedFile& file : lamps) file.optional = true;
        std::string part;
        const auto choose = [&](bool wanted) {
            launcher.instances.change(id, [&](Instance& instance) {
                std::vector<std::string> parts;
                if (wanted) parts.push_back(part);
                instance.optional_mods = parts;
            });
        };
        install_first({.name = "1", .minecraft = "1.20.1", .mods = {lamps[0]}}, [&](const auto& parts) {
            part = parts.at(0).id;
            return std::vector{part};
        });
        fs::rename(game(id) / "mods/lamps-1.jar", game(id) / "mods/lamps-1.jar.disabled");
        choose(false);
        publish_next({.name = "2", .minecraft = "1.20.1", .mods = {lamps[1]}});
        go_on();
        CHECK(tree(id).empty());
        if (road == "modrinth") part = lamps[1].path;
        if (road == "curseforge") part = lamps[1].project_id + ":" + lamps[1].version_id;
        choose(true);
        publish_next({.name = "3", .minecraft = "1.20.1", .mods = {lamps[2]}});
        go_on();
        CHECK(tree(id) == Tree{{"mods/lamps-3.jar", "lamps-3.jar"}});
    }
}

TEST_CASE_FIXTURE(Played, "an update that is killed or cancelled is there as a whole or not at all") {
    std::mt19937 random(1);
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        id.clear();
        begin_again();
        const Tree before = tree(id);
        Tree whole = after;
        whole.erase("mods/wind-1.jar.disabled");
        whole["mods/wind-2.jar.disabled"] = "wind-2.jar";
        const auto start = std::chrono::steady_clock::now();
        go_on();
        const std::chrono::duration<double, std::micro> duration = std::chrono::steady_clock::now() - start;
        REQUIRE(tree(id) == whole);

        for (int round = 0; round < 9; ++round) {
            CAPTURE(round);
            begin_again();
            const std::chrono::microseconds moment(random() % static_cast<int>(duration.count() + 1));
            if (round % 3 == 0) run_and_cancel(moment);
            else if (round % 3 == 1) run_and_kill(moment);
            else
                run_and_kill([&] { return is_interrupted(install_place(launcher.paths, id)); },
                             std::chrono::microseconds(random() % 2000));
            finish_installations(launcher);
            const bool is_there = tree(id) == whole;
            CHECK((is_there || tree(id) == before));
            CHECK(minecraft() == (is_there ? "1.21.1" : "1.20.1"));
            go_on();
            CHECK(tree(id) == whole);
            CHECK(record(id).complete);
        }
    }
}

TEST_CASE_FIXTURE(Promises, "an update that is cancelled once the pack is there has succeeded") {
    testing::PackwizPack pack(server);
    pack.publish("1");
    id = create_packwiz_instance(launcher, {.url = pack.url()}).id;
    sync_modpack(launcher, id, SyncMode::update, no_progress, {});
    pack.files = {{"config/a", "2"}};
    pack.publish("2");
    std::stop_source stop;
    server.answer("/pack/Vornick.share.json", [&](const testing::Request&) -> testing::Reply {
        stop.request_stop();
        return {.hang = true};
    });
    sync_modpack(launcher, id, SyncMode::update, no_progress, stop.get_token());
    CHECK(stop.stop_requested());
    CHECK(record(id).pack_version == "2");
}

TEST_CASE_FIXTURE(Promises, "an import is played as it came until its pack can be had") {
    road = "import";
    on_imported = [&] {
        const Tree before = tree(id);
        const std::string services = base::services_document();
        base::use_services(testing::StandIn().services());  // which is gone by now
        update_before_launch(launcher, id, no_progress, {});
        base::use_services(services);
        CHECK(tree(id) == before);
        CHECK(minecraft() == "1.20.1");
    };
    begin();
}

TEST_CASE_FIXTURE(Unlocked, "the player's own version of an unlocked pack's mod stays until the pack is locked again") {
    testing::PackwizPack pack = begin_unlocked();
    fs::rename(game(id) / "mods/lamps.jar", game(id) / "mods/lamps.jar.disabled");
    write(id, "mods/lamps.jar", "own");
    change_record<UserContent>(launcher.paths.user_content(id), [](UserContent& own) {
        own.items = {{.name = "Lamps",
                      .filename = "lamps.jar",
                      .path = "mods/lamps.jar",
                      .category = "mods",
                      .modrinth_id = "lamps",
                      .hash = base::hex_digest(base::DigestKind::sha1, "own"),
                      .hash_format = "sha1"}};
    });
    pack.add_mod("Lamps", "lamps.jar", "pack 2");
    pack.publish("2");
    sync_modpack(launcher, id, SyncMode::update, no_progress, {});
    CHECK(tree(id) == Tree{{"mods/lamps.jar", "own"}, {"mods/lamps.jar.disabled", "pack 2"}});
    set_modpack_locked(launcher, id, true);
    CHECK(tree(id) == Tree{{"mods/lamps.jar", "pack 2"}});
    CHECK(own_paths().empty());
}

TEST_CASE_FIXTURE(Unlocked, "the player's build of a pack's mod, switched off, leaves the next version off") {
    testing::PackwizPack pack = begin_unlocked();
    write(id, "mods/lamps.jar", "own");
    set_content_enabled(launcher, id, "mods/lamps.jar", false);
    pack.add_mod("Lamps", "lamps.jar", "pack 2");
    pack.publish("2");
    sync_modpack(launcher, id, SyncMode::update, no_progress, {});
    Tree now = tree(id);
    CHECK(now.extract("mods/lamps.jar.disabled").mapped() == "pack 2");
    for (const auto& [path, bytes] : now) CHECK((path.ends_with(".disabled") || bytes != "own"));
    set_modpack_locked(launcher, id, true);
    CHECK(tree(id).at("mods/lamps.jar") == "pack 2");
}

TEST_CASE_FIXTURE(Promises, "a repair leaves the version of a pack's mod that the player has chosen") {
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        const auto lamps = project("Lamps", {"lamps-1.jar", "lamps-2.jar"});
        install_first({"1", "1.20.1", {lamps[0]}});
        set_modpack_locked(launcher, id, false);
        write(id, "mods/lamps-1.jar", "own");
        install_content(launcher, id, {lamps[1].project_id, "mod", provider(), lamps[1].version_id}, {});
        for (int i = 0; i < 2; ++i) {
            sync_modpack(launcher, id, SyncMode::repair, no_progress, {});
            Tree now = tree(id);
            CHECK(now.extract("mods/lamps-2.jar").mapped() == "lamps-2.jar");
            CHECK(now.extract("mods/lamps-1.jar.disabled").mapped() == "lamps-1.jar");
            for (const auto& [path, bytes] : now) CHECK(path.ends_with(".disabled"));
        }
    }
}

TEST_CASE_FIXTURE(Promises, "an instance that is locked again has its pack's game version") {
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        begin();
        const Instance before = launcher.instances.get(id);
        set_modpack_locked(launcher, id, false);
        launcher.instances.change(id, [](Instance& own) { own.minecraft_version = "1.0"; });
        set_modpack_locked(launcher, id, true);
        CHECK(launcher.instances.get(id) == before);
    }
}

TEST_CASE_FIXTURE(Promises, "a mod that was made for another game version stays off when its pack is locked again") {
    road = "packwiz";
    const auto lamps = project("Lamps", {"lamps-1.jar", "lamps-2.jar"});
    install_first({"1", "1.20.1", {lamps[0]}});
    server.serve(lamps[1].url.substr(server.url().size()), {.status = 404});
    publish_next({"2", "1.21.1", {lamps[1]}});
    CHECK_THROWS_AS(go_on(), PackUnreachable);
    sync_modpack(launcher, id, SyncMode::go_on, no_progress, {});
    set_modpack_locked(launcher, id, false);
    set_modpack_locked(launcher, id, true);
    CHECK(tree(id) == Tree{{"mods/lamps-1.jar.disabled", "lamps-1.jar"}});
}

TEST_CASE_FIXTURE(Promises, "a damaged record is set aside, and the pack installed over what is there") {
    for (const std::string& each : roads) {
        CAPTURE(each);
        road = each;
        begin();
        go_on();
        base::replace_file(launcher.paths.modpack_manifest(id), "{\"files\":");
        update_before_launch(launcher, id, no_progress, {});
        CHECK(tree(id) == after);
        CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::playable);
        CHECK(fs::exists(launcher.paths.modpack_manifest(id).string() + ".damaged"));
    }
}

TEST_CASE_FIXTURE(Promises, "a pack from a file can be finished later, when the file is gone") {
    const auto lamps = project("Lamps", {"lamps-1.jar"});
    const std::string address = lamps[0].url.substr(server.url().size());
    const fs::path file = folder.path() / "Valley.mrpack";
    const testing::PackArchive pack{
        .provider = "modrinth", .name = "Valley", .files = lamps, .overrides = {{"config/a", "1"}}};
    base::replace_file(file, pack.bytes());
    server.serve(address, {.status = 404});
    id = install_modpack_file(launcher, file, "modrinth", {}, [](const Instance&) {}, progress(), {}).id;
    CHECK(tree(id) == Tree{{"config/a", "1"}});
    CHECK(modpack_status(launcher, id, {}).failed.size() == 1);
    fs::remove(file);
    server.serve(address, {.body = "lamps-1.jar"});
    update_before_launch(launcher, id, no_progress, {});
    CHECK(tree(id) == Tree{{"config/a", "1"}, {"mods/lamps-1.jar", "lamps-1.jar"}});
    CHECK(!kept_archive_provider(launcher.paths, launcher.instances.get(id)));
}

TEST_CASE_FIXTURE(Promises, "after a kill, a pack from a file is there and goes on, or not at all") {
    const auto lamps = project("Lamps", {"lamps-1.jar"});
    server.serve(lamps[0].url.substr(server.url().size()), {.status = 404});
    const fs::path file = folder.path() / "Valley.mrpack";
    const testing::PackArchive pack{
        .provider = "modrinth", .name = "Valley", .files = lamps, .overrides = {{"config/a", "1"}, {"config/b", "2"}}};
    base::replace_file(file, pack.bytes());
    base::Command command{{"/proc/self/exe", "-ns", "-tc=installs a pack for another test*"}};
    command.environment = {
        {"PACK_SERVICES", folder.path() / "services.json"}, {"PACK_DATA", folder.path() / "data"}, {"PACK_FILE", file}};
    std::mt19937 random(1);
    for (int round = 0; round < 12; ++round) {
        CAPTURE(round);
        base::Process child(command, base::Process::Output::drop);
        const auto has_begun = [&] { return !fs::is_empty(launcher.paths.instances_dir()); };
        while (!has_begun() && !child.wait_for(std::chrono::milliseconds(0))) {}
        std::this_thread::sleep_for(std::chrono::microseconds(random() % (round % 2 ? 3'000 : 1'500'000)));
        child.kill();
        child.wait();
        finish_installations(launcher);
        for (const Instance& killed : launcher.instances.list().instances) {
            update_before_launch(launcher, killed.id, no_progress, {});
            const Instance instance = launcher.instances.get(killed.id);
            CHECK(tree(instance.id) == Tree{{"config/a", "1"}, {"config/b", "2"}});
            CHECK(pack_state(launcher, instance) == PackState::playable);  // a mod is gone
            CHECK(instance.minecraft_version == "1.20.1");
        }
        fs::remove_all(launcher.paths.instances_dir());
        launcher.paths.ensure_base();
    }
}

TEST_CASE_FIXTURE(Promises, "a pack whose first installation fills the disk goes on later") {
    for (const std::string each : {"modrinth", "curseforge", "file"}) {
        CAPTURE(each);
        road = each;
        pack_id.clear();
        const auto lamps = project("Lamps", {"lamps.jar"}), doors = project("Doors", {"doors.jar"});
        const Version valley{"1", "1.21.1", {lamps[0], doors[0]}, {{"config/a", "1"}}};
        base::Command command{{"/proc/self/exe", "-ns", "-tc=installs a pack for another test*"}};
        const PackVersion pack = publish_archive(valley);
        command.environment = {{"PACK_SERVICES", folder.path() / "services.json"},
                               {"PACK_DATA", folder.path() / "data"},
                               {"PACK_ROAD", road},
                               {"PACK_PROJECT", pack.project_id},
                               {"PACK_VERSION", pack.version_id},
                               {"LD_PRELOAD", DISK_FAULTS},
                               {"ASAN_OPTIONS", "verify_asan_link_order=0"},
                               {"DISK_FAULT", "ENOSPC"},
                               {"DISK_FAULT_AT", "4"},
                               {"DISK_FAULT_IN", launcher.paths.instance_dir("valley") / "installing"}};
        if (road == "file") {
            command.environment["PACK_FILE"] = folder.path() / "Valley.mrpack";
            base::replace_file(folder.path() / "Valley.mrpack", testing::PackArchive{.provider = "modrinth",
                                                                                     .name = "Valley",
                                                                                     .game_version = valley.minecraft,
                                                                                     .files = valley.mods,
                                                                                     .overrides = valley.files}
                                                                    .bytes());
        }
        const base::Finished end = base::run(command);
        CHECK(end.code != 0);
        CHECK_MESSAGE(end.err.find("ENOSPC at") != end.err.npos, end.err);
        finish_installations(launcher);  // as after a new start
        REQUIRE(launcher.instances.list().instances.size() == 1);
        id = launcher.instances.list().instances[0].id;
        CHECK(tree(id).empty());
        update_before_launch(launcher, id, no_progress, {});
        CHECK(tree(id) == Tree{{"config/a", "1"}, {"mods/doors.jar", "doors.jar"}, {"mods/lamps.jar", "lamps.jar"}});
        CHECK(minecraft() == "1.21.1");
        fs::remove_all(launcher.paths.instance_dir(id));
    }
}
