#include "Vornick-core/packs/archives/provider_pack_fixture.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/packs/modpack.h"
#include "base/cancelled.h"
#include "testing/wait.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <regex>

using namespace Vornick_core;

namespace {

PublishedFile optional(PublishedFile file) {
    file.optional = true;
    return file;
}

}  // namespace

TEST_CASE_FIXTURE(Packs, "a pack of either provider becomes an instance") {
    for (const std::string provider : {"modrinth", "curseforge"}) {
        CAPTURE(provider);
        const bool curseforge = provider == "curseforge";
        const PublishedFile lamps = publish(provider, "lamps.jar"), rain = publish(provider, "rain.jar"),
                            fog = publish(provider, "fog.jar"),
                            stones = publish(provider, "stones.zip", "resourcepack"),
                            kept = publish(provider, "kept.jar", "mod", curseforge);
        const PackVersion pack = publish_pack({.provider = provider,
                                               .name = "Quiet Valley",
                                               .files = {lamps, optional(rain), optional(fog), stones, kept},
                                               .overrides = {{"config/a.txt", "1"}, {"saves/Hut/level.dat", "hut"}}});

        const Preflight before = preflight(launcher, pack, progress(), {});
        REQUIRE(before.optional.size() == 2);
        REQUIRE(before.blocked.size() == (curseforge ? 1 : 0));
        PackChoices choices{.optional = {{before.optional[0].id}}};
        if (curseforge) {
            CHECK(before.blocked[0].filename == "kept.jar");
            base::replace_file(folder.path() / "by hand", "kept.jar");
            choices.manual_files = {{"kept.jar", folder.path() / "by hand"}};
        }

        server.forget_requests();
        const Instance instance = install(pack, choices);
        CHECK(instance.name == (curseforge ? "Quiet Valley (2)" : "Quiet Valley"));
        for (const Instance& one : {created, instance}) {  // content may be added before the pack is there
            CHECK(one.minecraft_version == "1.20.1");
            CHECK(one.loader == LoaderKind::fabric);
            CHECK(one.loader_version == LoaderVersion(ExactLoader{"0.16.9"}));
        }
        CHECK(tree(instance.id) == Tree{{"mods/lamps.jar", "lamps.jar"},
                                        {"mods/rain.jar", "rain.jar"},
                                        {"mods/kept.jar", "kept.jar"},
                                        {"resourcepacks/stones.zip", "stones.zip"},
                                        {"config/a.txt", "1"},
                                        {"saves/Hut/level.dat", "hut"}});
        CHECK(record(instance.id).complete);
        CHECK(pack_state(launcher, launcher.instances.get(instance.id)) == PackState::complete);
        CHECK(fs::is_empty(launcher.paths.modpack_cache_dir()));
        const PublishedFile& archive = lamps;  // the archive came with the preflight: only mods were fetched now
        CHECK(server.requests(archive.url.substr(server.url().size())).size() == 1);
    }
}

TEST_CASE_FIXTURE(Packs, "an update keeps what the player did") {
    const std::string provider = "curseforge";
    const auto two_versions = [&](const std::string& name) {
        return content.publish(provider, {.title = name,
                                          .files = {{.name = name + "-1.jar", .bytes = name + " 1"},
                                                    {.name = name + "-2.jar", .bytes = name + " 2"}}});
    };
    const auto lamps = two_versions("lamps"), rain = two_versions("rain"), wind = two_versions("wind");
    const PublishedFile old = publish(provider, "old.jar");
    const PackVersion first = publish_pack(
        {.provider = provider,
         .name = "Valley",
         .files = {lamps.files[0], optional(rain.files[0]), wind.files[0], old},
         .overrides = {{"options.txt", "jump: space"}, {"config/a", "1"}, {"saves/Hut/level.dat", "hut"}}});
    const PackVersion second =
        publish_pack({.provider = provider,
                      .name = "Valley",
                      .files = {lamps.files[1], optional(rain.files[1]), wind.files[1]},
                      .overrides = {{"options.txt", "jump: space"}, {"config/a", "2"}, {"saves/Hut/level.dat", "new"}}},
                     first.project_id);

    const std::string id = install(first, {.optional = {{rain.id + ":" + rain.files[0].version_id}}}).id;
    write(id, "options.txt", "jump: enter");
    write(id, "config/a", "mine");
    write(id, "saves/Hut/level.dat", "played");
    write(id, "mods/own.jar", "own");
    fs::rename(game(id) / "mods/lamps-1.jar", game(id) / "mods/lamps-1.jar.disabled");

    server.serve(wind.files[1].url.substr(server.url().size()), {.status = 404});
    update(id, second.version_id);
    Tree expected = {{"options.txt", "jump: enter"},
                     {"config/a", "2"},
                     {"config/a.disabled", "mine"},  // this disk has no trash
                     {"saves/Hut/level.dat", "played"},
                     {"mods/own.jar", "own"},
                     {"mods/lamps-2.jar.disabled", "lamps 2"},
                     {"mods/rain-2.jar", "rain 2"},
                     {"mods/wind-1.jar", "wind 1"}};
    CHECK(tree(id) == expected);
    CHECK(record(id).failed == std::vector<std::string>{"mods/wind-2.jar"});
    const Instance updated = launcher.instances.get(id);
    CHECK(updated.pack == PackSource(CurseforgePack{second.project_id, second.version_id}));
    CHECK(updated.optional_mods == std::vector{rain.id + ":" + rain.files[1].version_id});
    CHECK(pack_state(launcher, updated) != PackState::complete);

    // The next one mends the rest, and whatever was damaged meanwhile.
    server.serve(wind.files[1].url.substr(server.url().size()), {.body = "wind 2"});
    write(id, "mods/rain-2.jar", "damaged");
    update(id);
    expected.erase("mods/wind-1.jar");
    expected["mods/wind-2.jar"] = "wind 2";
    expected["mods/rain-2.jar.disabled"] = "damaged";
    CHECK(tree(id) == expected);
    CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::complete);
}

TEST_CASE_FIXTURE(Packs, "the last version of a missing mod is not taken for the next one of the same name") {
    const auto lamps = content.publish(
        "curseforge",
        {.title = "lamps", .files = {{.name = "lamps.jar", .bytes = "1"}, {.name = "lamps.jar", .bytes = "2"}}});
    const PackVersion first = publish_pack({.provider = "curseforge", .name = "Valley", .files = {lamps.files[0]}});
    const PackVersion second =
        publish_pack({.provider = "curseforge", .name = "Valley", .files = {lamps.files[1]}}, first.project_id);
    const std::string id = install(first).id;
    server.serve(lamps.files[1].url.substr(server.url().size()), {.status = 404});
    update(id, second.version_id);
    CHECK(record(id).failed == std::vector<std::string>{"mods/lamps.jar"});

    std::string (*change)(const std::string&) = nullptr;
    SUBCASE("where CurseForge names no digest") {
        change = [](const std::string& known) {
            return std::regex_replace(known, std::regex("\"algo\":1"), "\"algo\":2");
        };
    }
    SUBCASE("where it no longer knows the file") {
        change = [](const std::string&) { return std::string(R"({"data":[]})"); };
    }
    server.disturb("/curseforge/mods/files", {.instead = [=](testing::Reply reply) {
                       if (reply.body.find("lamps.jar") != std::string::npos) reply.body = change(reply.body);
                       return reply;
                   }});
    fs::remove_all(launcher.paths.curseforge_cache_dir());
    for (int i = 0; i < 2; ++i) {
        update(id);
        CHECK(tree(id) == Tree{{"mods/lamps.jar", "1"}});
        CHECK(record(id).failed.size() == 1);
    }
}

TEST_CASE_FIXTURE(Packs, "an installation that fails or is cancelled leaves no instance") {
    const PackVersion pack = publish_pack({.provider = "modrinth", .name = "Valley"});
    std::stop_source stop;
    const auto cancel = [&](const Instance&) { stop.request_stop(); };
    CHECK_THROWS_AS(install_modpack(launcher, pack, {}, cancel, progress(), stop.get_token()), base::Cancelled);

    base::replace_file(folder.path() / "no pack.zip", "text");
    CHECK_THROWS_AS(install_modpack_file(launcher, folder.path() / "no pack.zip", "modrinth", {},
                                         [](const Instance&) {}, progress(), {}),
                    ModpackError);

    const testing::PackArchive bomb{
        .provider = "modrinth", .name = "Valley", .overrides = {{"config/a", std::string(80 << 20, 'a')}}};
    base::replace_file(folder.path() / "bomb.mrpack", bomb.bytes());
    CHECK_THROWS_WITH(install_modpack_file(launcher, folder.path() / "bomb.mrpack", "modrinth", {},
                                           [](const Instance&) {}, progress(), {}),
                      "modpack error: read archive entry: it holds far more than its size allows");
    for (const char* provider : {"modrinth", "curseforge"}) {
        const PackVersion old = publish_pack({.provider = provider,
                                              .name = "Old",
                                              .game_version = "1.5.2",
                                              .loader = "forge",
                                              .loader_version = "7.8.1.738"});
        CHECK_THROWS_WITH(install(old), "modpack error: Forge no longer starts with Minecraft 1.5.2");
    }
    CHECK(launcher.instances.list().instances.empty());

    // The player is quick, and copies a world into the new folder. There is no trash here.
    std::stop_source second;
    const auto copy_world = [&](const Instance& instance) {
        write(instance.id, "saves/World/level.dat", "played");
        second.request_stop();
    };
    CHECK_THROWS_AS(install_modpack(launcher, pack, {}, copy_world, progress(), second.get_token()), base::Cancelled);
    CHECK(tree("valley") == Tree{{"saves/World/level.dat", "played"}});
    finish_installations(launcher);
    update("valley");
    CHECK(tree("valley") == Tree{{"saves/World/level.dat", "played"}});
    CHECK(pack_state(launcher, launcher.instances.get("valley")) == PackState::complete);
}

TEST_CASE_FIXTURE(Packs, "a first installation that the launcher's end cuts short goes on with what has arrived") {
    for (const std::string provider : {"modrinth", "curseforge"}) {
        const PublishedFile lamps = publish(provider, "lamps.jar"), rain = publish(provider, "rain.jar");
        testing::PackArchive archive{.provider = provider, .name = "Valley", .files = {lamps, rain}};
        Tree expected = {{"mods/lamps.jar", "lamps.jar"}, {"mods/rain.jar", "rain.jar"}};
        PackChoices choices;
        if (provider == "curseforge") {
            archive.files.push_back(publish(provider, "by hand.jar", "mod", true));
            base::replace_file(folder.path() / "downloaded", "by hand.jar");
            choices.manual_files = {{"by hand.jar", folder.path() / "downloaded"}};
            expected["mods/by hand.jar"] = "by hand.jar";
        }
        const PackVersion pack = publish_pack(archive);
        const fs::path file = folder.path() / "Valley.zip";
        for (const bool from_file : {false, true}) {
            base::replace_file(file, archive.bytes());
            CAPTURE(provider);
            CAPTURE(from_file);
            std::string id;
            std::stop_source quitting, stop;
            const auto created = [&](const Instance& instance) { id = instance.id; };
            server.answer(rain.url.substr(server.url().size()), [&](const testing::Request&) -> testing::Reply {
                if (quitting.stop_requested()) return {.body = "rain.jar"};
                const auto arrived = [&] {
                    std::error_code error;  // files come and go meanwhile
                    std::size_t count = 0;
                    for (fs::directory_iterator one(install_place(launcher.paths, id).staging(), error), end;
                         !error && one != end; one.increment(error))
                        count += !one->path().filename().string().starts_with('.');
                    return count;
                };
                testing::wait_until([&] { return arrived() + 1 >= expected.size(); });
                quitting.request_stop();
                stop.request_stop();
                return {.status = 404};
            });
            const auto install = [&] {
                if (from_file)
                    return install_modpack_file(launcher, file, pack.source, choices, created, progress(),
                                                stop.get_token(), quitting.get_token());
                return install_modpack(launcher, pack, choices, created, progress(), stop.get_token(),
                                       quitting.get_token());
            };
            CHECK_THROWS_AS(install(), base::Cancelled);
            fs::remove(file);
            finish_installations(launcher);  // the next start
            server.forget_requests();
            update_before_launch(launcher, id, [](const auto&) {}, {});
            CHECK(tree(id) == expected);
            CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::complete);
            CHECK(server.requests(lamps.url.substr(server.url().size())).empty());
        }
    }
}

TEST_CASE_FIXTURE(Packs,
                  "mods arrive while their provider is still asked about them, and stay when that is cancelled") {
    const PublishedFile lamps = publish("modrinth", "lamps.jar"), rain = publish("modrinth", "rain.jar");
    const PackVersion first = publish_pack({.provider = "modrinth", .name = "Valley", .files = {lamps}});
    const PackVersion second =
        publish_pack({.provider = "modrinth", .name = "Valley", .files = {lamps, rain}}, first.project_id);
    const std::string id = install(first).id, address = rain.url.substr(server.url().size());
    const fs::path arrived = install_place(launcher.paths, id).staging();
    std::stop_source stop;
    server.answer("/modrinth/version_files", [&](const testing::Request&) -> testing::Reply {
        if (stop.stop_requested()) return {.status = 404};
        testing::wait_until([&] { return fs::exists(arrived) && !fs::is_empty(arrived); });
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        stop.request_stop();
        return {.status = 404};
    });
    CHECK_THROWS_AS(update_modpack(launcher, id, second.version_id, {}, progress(), stop.get_token()), base::Cancelled);
    CHECK(tree(id) == Tree{{"mods/lamps.jar", "lamps.jar"}});
    update(id, second.version_id);
    CHECK(tree(id) == Tree{{"mods/lamps.jar", "lamps.jar"}, {"mods/rain.jar", "rain.jar"}});
    CHECK(server.requests(address).size() == 1);
}

TEST_CASE_FIXTURE(Packs, "a pack in a file") {
    PublishedFile older = publish("modrinth", "old.jar");
    older.path = "mods/lamps.jar";  // listed twice: the last one counts
    testing::PackArchive pack{.provider = "modrinth",
                              .name = "Valley",
                              .loader = "",
                              .files = {older, publish("modrinth", "lamps.jar")},
                              .overrides = {{"../escape.txt", "no"}, {"config/a", "1"}}};
    const fs::path file = folder.path() / "My Pack.mrpack";
    for (const std::string name : {"My Pack", "My Pack (2)"}) {
        base::replace_file(file, pack.bytes());
        pack.folder = "valley-main/";  // as a Git host packs a repository
        const Instance instance =
            install_modpack_file(launcher, file, "modrinth", {}, [](const Instance&) {}, progress(), {});
        CHECK(instance.name == name);
        CHECK(instance.loader == LoaderKind::vanilla);
        CHECK(tree(instance.id) == Tree{{"mods/lamps.jar", "lamps.jar"}, {"config/a", "1"}});
    }
}

TEST_CASE_FIXTURE(Packs, "a launch asks for what may be back, and plays without what cannot be had") {
    const auto prepare = [&](const std::string& id) {
        const Tree before = tree(id);
        server.forget_requests();
        update_before_launch(launcher, id, [](const LaunchProgress&) {}, {});
        CHECK(tree(id) == before);
        return server.requests().size();
    };
    const PublishedFile lamps = publish("curseforge", "lamps.jar"),
                        hand = publish("curseforge", "hand.jar", "mod", true);
    const PackVersion pack =
        publish_pack({.provider = "curseforge", .name = "Valley", .files = {lamps, hand}, .overrides = {{"a", "1"}}});
    base::replace_file(folder.path() / "by hand", "hand.jar");
    const std::string whole = install(pack, {.manual_files = {{"hand.jar", folder.path() / "by hand"}}}).id;
    write(whole, "a", "mine");
    CHECK(prepare(whole) == 0);

    Instance interrupted{.id = "interrupted", .minecraft_version = "1.21.1"};  // before any content came
    interrupted.pack = CurseforgePack{pack.project_id, pack.version_id};
    launcher.instances.create(interrupted);
    update_before_launch(launcher, "interrupted", [](const LaunchProgress&) {}, {});
    CHECK(launcher.instances.get("interrupted").minecraft_version == "1.20.1");
    CHECK(fs::exists(game("interrupted") / "mods/lamps.jar"));
    fs::remove_all(launcher.paths.modpack_cache_dir());

    server.forget_requests();
    const std::string partial = install(pack).id;
    CHECK(pack_state(launcher, launcher.instances.get(partial)) == PackState::playable);
    for (const testing::Request& request : server.requests()) server.serve(request.path(), {.status = 404});
    prepare(partial);
    fs::remove_all(launcher.paths.modpack_cache_dir());
    CHECK(prepare(partial) == 0);  // only its player can get the other one
    fs::remove(game(partial) / "mods/lamps.jar");
    CHECK_THROWS_AS(prepare(partial), ModpackError);
}

TEST_CASE_FIXTURE(Packs, "settings from before the first installation stay, also when that is interrupted") {
    const PackVersion pack = publish_pack(
        {.provider = "modrinth",
         .name = "Valley",
         .files = {publish("modrinth", "lamps.jar"), publish("modrinth", "rain.jar")},
         .overrides = {{"options.txt", "jump: space"}, {"config/a", "1"}, {"saves/Hut/level.dat", "new"}}});
    Instance imported{.id = "imported"};
    imported.pack = ModrinthPack{pack.project_id, pack.version_id};
    launcher.instances.create(imported);
    write("imported", "options.txt", "jump: enter");
    write("imported", "saves/Hut/level.dat", "played");

    std::stop_source stop;
    const auto stop_early = [&](const packwiz::SyncProgress& report) {
        if (report.stage == packwiz::SyncProgress::downloading) stop.request_stop();
    };
    CHECK_THROWS_AS(update_modpack(launcher, "imported", {}, {}, stop_early, stop.get_token()), base::Cancelled);
    CHECK(pack_state(launcher, launcher.instances.get("imported")) != PackState::complete);
    update("imported");
    CHECK(tree("imported") == Tree{{"options.txt", "jump: enter"},
                                   {"config/a", "1"},
                                   {"saves/Hut/level.dat", "played"},
                                   {"mods/lamps.jar", "lamps.jar"},
                                   {"mods/rain.jar", "rain.jar"}});
}

TEST_CASE_FIXTURE(Packs, "what only servers may leave out is wanted, unless the player says no") {
    const auto entry = [&](const std::string& name, const std::string& client, const std::string& server_side) {
        const PublishedFile file = publish("modrinth", name);
        return R"({"path":")" + file.path + R"(","env":{"client":")" + client + R"(","server":")" + server_side +
               R"("},"hashes":{"sha512":")" + file.sha512 + R"("},"downloads":[")" + file.url + R"("]})";
    };
    const std::string index = R"({"name":"Valley","dependencies":{"minecraft":"1.20.1"},"files":[)" +
                              entry("lamps.jar", "required", "optional") + "," +
                              entry("rain.jar", "optional", "optional") + "]}";
    const fs::path file = folder.path() / "valley.mrpack";
    base::replace_file(file, testing::make_zip({{"modrinth.index.json", index}}));
    const Preflight before = preflight_file(launcher, file, "modrinth");
    REQUIRE(before.optional.size() == 2);
    CHECK(before.optional[0].chosen);
    CHECK(!before.optional[1].chosen);
    const auto installed = [&](const PackChoices& choices) {
        return tree(
            install_modpack_file(launcher, file, "modrinth", choices, [](const Instance&) {}, progress(), {}).id);
    };
    CHECK(installed({}) == Tree{{"mods/lamps.jar", "lamps.jar"}});
    CHECK(installed({.optional = std::vector<std::string>()}).empty());
}

TEST_CASE_FIXTURE(Packs, "an imported instance that moves on before its first start leaves the old version behind") {
    const PublishedFile lamps = publish("modrinth", "lamps.jar"), old = publish("modrinth", "old.jar");
    const PackVersion first = publish_pack({.provider = "modrinth",
                                            .name = "Valley",
                                            .files = {lamps, old},
                                            .overrides = {{"config/a", "1"}, {"config/old", "1"}}});
    const PackVersion second =
        publish_pack({.provider = "modrinth", .name = "Valley", .files = {lamps}, .overrides = {{"config/a", "2"}}},
                     first.project_id);
    const Tree imported = {{"mods/lamps.jar", "lamps.jar"},
                           {"mods/old.jar", "old.jar"},
                           {"mods/own.jar", "own"},
                           {"config/a", "1"},
                           {"config/old", "1"}};
    for (const std::string& version : {first.version_id, std::string("gone")}) {
        CAPTURE(version);
        Instance instance{.name = "Valley", .minecraft_version = "1.20.1"};
        instance.pack = ModrinthPack{first.project_id, version};
        const std::string id = launcher.instances.add(instance).id;
        for (const auto& [path, text] : imported) write(id, path, text);
        packwiz::Manifest{.minecraft_version = "1.20.1", .playable = true}.save(launcher.paths.modpack_manifest(id));
        update(id, second.version_id);
        const Tree now = tree(id);
        CHECK(now.at("mods/own.jar") == "own");
        CHECK(now.contains("mods/old.jar") == (version == "gone"));  // nobody can tell whose it is
        if (version != "gone")
            CHECK(now == Tree{{"mods/lamps.jar", "lamps.jar"}, {"mods/own.jar", "own"}, {"config/a", "2"}});
        CHECK(launcher.instances.get(id).pack == PackSource(ModrinthPack{second.project_id, second.version_id}));
    }
}

TEST_CASE_FIXTURE(Packs, "shaders find their folder once CurseForge tells what they are") {
    const PublishedFile lamps = publish("curseforge", "lamps.jar"), glow = publish("curseforge", "glow.zip", "shader");
    const PackVersion pack = publish_pack({.provider = "curseforge", .name = "Valley", .files = {lamps, glow}});
    server.serve("/curseforge/mods", {.status = 500});
    const std::string id = install(pack).id;
    CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::playable);
    server.serve("/curseforge/mods",
                 {.body = R"({"data":[{"id":)" + glow.project_id + R"(,"name":"Glow","classId":6552}]})"});
    update_before_launch(launcher, id, [](const LaunchProgress&) {}, {});
    CHECK(tree(id) == Tree{{"mods/lamps.jar", "lamps.jar"}, {"shaderpacks/glow.zip", "glow.zip"}});
    CHECK(pack_state(launcher, launcher.instances.get(id)) == PackState::complete);
}

TEST_CASE_FIXTURE(Packs, "an index of more files than any pack has is refused") {
    for (const std::string provider : {"modrinth", "curseforge"}) {
        const testing::PackArchive pack{
            .provider = provider, .name = "Valley", .files = {10'001, publish(provider, "lamps.jar")}};
        base::replace_file(folder.path() / "many", pack.bytes());
        CHECK_THROWS_WITH(install_modpack_file(launcher, folder.path() / "many", packwiz::Source{provider}, {},
                                               [](const Instance&) {}, progress(), {}),
                          "modpack error: the modpack lists 10001 files: no pack has as many");
    }
}
