#include "packwiz/error.h"
#include "packwiz/sync/settlement.h"
#include "packwiz/sync/sync_fixture.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;

TEST_CASE_FIXTURE(SyncFixture, "a game folder follows its pack") {
    pack.files = {{"config/lamps.toml", "bright"}, {"options.txt", "fov:70"}, {"mods/plain.jar", "plain"}};
    pack.entries["options.txt"] = "preserve = true";
    pack.add_mod("Lamps", "lamps-1.jar", "lamps 1", "[update.modrinth]\nmod-id = 'AAA'\nversion = 'v1'");
    pack.add_mod("Doors", "doors-1.jar", "doors 1", "[update.modrinth]\nmod-id = 'BBB'");
    pack.add_mod("Stairs", "stairs.jar", "stairs 1");
    pack.publish("1");
    write("mods/own.jar", "own");
    write("options.txt", "fov:90");

    Manifest manifest = sync();
    const Tree first = {{"config/lamps.toml", "bright"}, {"options.txt", "fov:90"},
                        {"mods/plain.jar", "plain"},     {"mods/lamps-1.jar", "lamps 1"},
                        {"mods/doors-1.jar", "doors 1"}, {"mods/stairs.jar", "stairs 1"},
                        {"mods/own.jar", "own"}};
    CHECK(tree(game) == first);
    CHECK(manifest == Manifest::load(options.manifest_path));
    CHECK(manifest.complete);
    CHECK(manifest.pack_version == "1");
    CHECK(manifest.minecraft_version == "1.20.1");
    CHECK(manifest.files.size() == 6);
    REQUIRE(manifest.mods.size() == 4);
    CHECK(manifest.mods[0] == ManagedMod{.name = "Doors",
                                         .filename = "doors-1.jar",
                                         .path = "mods/doors-1.jar",
                                         .side = "both",
                                         .category = "mods",
                                         .modrinth_id = "BBB",
                                         .source = "modrinth",
                                         .metafile = "mods/Doors.pw.toml"});
    CHECK(manifest.mods[2].name == "plain.jar");

    CHECK(sync() == manifest);
    CHECK(server.requests().size() == 2);
    CHECK(messages() == std::vector<std::string>{"Fetching pack.toml", "Fetching index.toml", "Modpack up to date"});

    // Switched off by the player, one keeps its name in the next version, the other does not.
    fs::rename(game / "mods/stairs.jar", game / "mods/stairs.jar.disabled");
    fs::rename(game / "mods/lamps-1.jar", game / "mods/lamps-1.jar.disabled");
    pack.metafiles.clear();
    pack.files.erase("mods/plain.jar");
    pack.add_mod("Lamps", "lamps-2.jar", "lamps 2", "[update.modrinth]\nmod-id = 'AAA'");
    pack.add_mod("Doors", "doors-2.jar", "doors 2", "[update.modrinth]\nmod-id = 'BBB'");
    pack.add_mod("Stairs", "stairs.jar", "stairs 2");
    pack.publish("2");
    manifest = sync();
    CHECK(manifest.complete);
    CHECK(tree(game) == Tree{{"config/lamps.toml", "bright"},
                             {"options.txt", "fov:90"},
                             {"mods/lamps-2.jar.disabled", "lamps 2"},
                             {"mods/doors-2.jar", "doors 2"},
                             {"mods/stairs.jar.disabled", "stairs 2"},
                             {"mods/own.jar", "own"}});
    CHECK(server.requests("/pack/config/*").empty());

    // A repair fetches again what is there, but nothing that is to be preserved.
    write("config/lamps.toml", "dark");
    CHECK(sync().complete);
    CHECK(tree(game).at("config/lamps.toml") == "dark");
    sync(true);
    CHECK(tree(game).at("config/lamps.toml") == "bright");
    CHECK(tree(game).at("config/lamps.toml.disabled") == "dark");  // this disk has no trash
    CHECK(tree(game).at("options.txt") == "fov:90");
    CHECK(tree(game).size() == 7);
}

TEST_CASE_FIXTURE(SyncFixture, "what cannot be fetched is on record, and the next time makes it good") {
    pack.files = {{"config/a.toml", "a"}};
    pack.add_mod("Lamps", "lamps-1.jar", "lamps 1");
    pack.publish("1");
    CHECK(sync().complete);

    pack.metafiles.clear();
    pack.files = {{"config/a.toml", "A"}};
    pack.add_mod("Lamps", "lamps-2.jar", "lamps 2");
    pack.add_mod("Doors", "doors.jar", "doors");
    pack.publish("2");
    server.serve("/jars/lamps-2.jar", {.status = 404});
    server.serve("/jars/doors.jar", {.body = testing::make_zip({{"other", "Doors"}})});
    const Manifest manifest = sync();
    CHECK(!manifest.complete);
    const std::string lamps = server.url("/jars/lamps-2.jar"), doors = server.url("/jars/doors.jar");
    CHECK(manifest.failures ==
          std::vector<FileFailure>{{"mods/doors.jar", "hash mismatch", doors, true},
                                   {"mods/lamps-2.jar", "GET " + lamps + " -> 404 Not Found", lamps}});
    CHECK(server.requests("/jars/doors.jar").size() == 1);
    CHECK(server.requests("/jars/lamps-2.jar").size() == 3);
    CHECK(reports.back().message == "Modpack ready — 2 file(s) could not be downloaded");
    // The game goes on with the mod that it had.
    CHECK(tree(game) == Tree{{"config/a.toml", "A"}, {"mods/lamps-1.jar", "lamps 1"}});

    server.serve("/jars/lamps-2.jar", {.body = "lamps 2"});
    server.serve("/jars/doors.jar", {.body = "doors"});
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"config/a.toml", "A"}, {"mods/lamps-2.jar", "lamps 2"}, {"mods/doors.jar", "doors"}});
    CHECK(server.requests("/pack/config/*").empty());
}

TEST_CASE_FIXTURE(SyncFixture, "a repair that cannot fetch a file misses only what is damaged") {
    for (const std::string name : {"Damaged", "Intact", "Off"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("1");
    Manifest before = sync();
    fs::rename(game / "mods/Off.jar", game / "mods/Off.jar.disabled");
    before.files.at("mods/Off.jar").off = true;
    for (const std::string name : {"Damaged", "Intact", "Off"}) server.serve("/jars/" + name + ".jar", {.status = 404});
    CHECK(sync(true) == before);

    write("mods/Damaged.jar", "damaged");
    const Manifest after = sync(true);
    CHECK(after.failed == std::vector<std::string>{"mods/Damaged.jar"});
    CHECK(!after.complete);
    CHECK(tree(game) ==
          Tree{{"mods/Damaged.jar", "damaged"}, {"mods/Intact.jar", "Intact"}, {"mods/Off.jar.disabled", "Off"}});
}

TEST_CASE_FIXTURE(SyncFixture, "what a killed installation had fetched is not fetched again") {
    for (const std::string name : {"Lamps", "Doors", "Stairs"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("1");
    Manifest manifest = sync();
    manifest.complete = false;  // as announced before the downloads
    for (auto& [path, file] : manifest.files) file.hash.clear();
    manifest.save(options.manifest_path);
    write("mods/Lamps.jar", "");  // a power cut spoiled it
    CHECK(sync().complete);
    CHECK(server.requests("/jars/*").size() == 1);
    CHECK(tree(game).at("mods/Lamps.jar") == "Lamps");
}

TEST_CASE_FIXTURE(SyncFixture, "one file that the disk refuses does not hold up the others") {
    pack.files = {{"config/" + std::string(300, 'x'), "x"}, {"config/" + std::string(250, 'x'), "x"}, {"saves", "x"}};
    write("saves/world/level.dat", "world");
    pack.publish("1");
    CHECK(sync().failures ==
          std::vector<FileFailure>{
              {"config/" + std::string(300, 'x'),
               "i/o error on " + (game / "config").string() + "/" + std::string(300, 'x') + ": File name too long", "",
               true},
              {"saves", "i/o error on " + (game / "saves").string() + ": Is a directory", "", true}});
    CHECK(tree(game) == Tree{{"saves/world/level.dat", "world"}, {"config/" + std::string(250, 'x'), "x"}});

    pack.files = {{"saves/world", "in its place"}};
    pack.publish("2");
    CHECK(sync().failures.size() == 1);
    CHECK(tree(game) == Tree{{"saves/world/level.dat", "world"}});
}

TEST_CASE_FIXTURE(SyncFixture, "an update that the disk refuses to take in changes nothing") {
    pack.add_mod("Lamps", "lamps.jar", "1");
    pack.publish("1");
    const Manifest first = sync();
    pack.add_mod("Lamps", "lamps.jar", "2");
    pack.minecraft = "1.21.1";
    pack.publish("2");
    const fs::path in_the_way = folder.path() / "installing" / staged_name("mods/lamps.jar") / "x";
    base::create_folders(in_the_way);
    CHECK_THROWS_AS(sync(), Error);
    CHECK(Manifest::load(options.manifest_path) == first);
    CHECK(tree(game) == Tree{{"mods/lamps.jar", "1"}});
    fs::remove_all(in_the_way.parent_path());
    CHECK(sync().complete);
}

TEST_CASE_FIXTURE(SyncFixture, "which files a pack installs") {
    pack.add_mod("always", "always.jar", "");
    pack.add_mod("client", "client.jar", "");
    pack.add_mod("server", "server.jar", "");
    pack.add_mod("on", "on.jar", "", "[option]\noptional = true\ndefault = true");
    pack.add_mod("off", "off.jar", "", "[option]\noptional = true");
    for (const std::string side : {"client", "server"}) {
        std::string& text = pack.metafiles.at("mods/" + side + ".pw.toml");
        text = "side = '" + side + "'\n" + text;
    }
    pack.metafiles["mods/nowhere.pw.toml"] = "name = 'n'\nfilename = 'n.jar'\n[download]\n";
    pack.metafiles["mods/empty.pw.toml"] = "name = 'n'\nfilename = 'n.jar'\n[download]\nurl = ''\n";
    pack.publish("1");

    const struct {
        SyncSide side;
        std::optional<std::set<std::string>> chosen;
        std::vector<std::string> installed, optional;
    } cases[] = {
        {SyncSide::client, {}, {"always.jar", "client.jar", "on.jar"}, {"mods/on.pw.toml"}},
        {SyncSide::server, {}, {"always.jar", "on.jar", "server.jar"}, {"mods/on.pw.toml"}},
        {SyncSide::client, std::set<std::string>{}, {"always.jar", "client.jar"}, {}},
        {SyncSide::client, {{"mods/off.pw.toml"}}, {"always.jar", "client.jar", "off.jar"}, {"mods/off.pw.toml"}},
        {SyncSide::all,
         {},
         {"always.jar", "client.jar", "off.jar", "on.jar", "server.jar"},
         {"mods/off.pw.toml", "mods/on.pw.toml"}},  // what is installed stays
    };
    for (const auto& c : cases) {
        options.side = c.side;
        options.optional.metafiles = c.chosen;
        const Manifest manifest = sync(true);
        std::vector<std::string> installed;
        for (const auto& [path, text] : tree(game / "mods")) installed.push_back(path);
        CHECK(installed == c.installed);
        CHECK(manifest.optional == c.optional);
        CHECK(manifest.complete);
    }
}

TEST_CASE_FIXTURE(SyncFixture, "flavours choose among a pack's files") {
    pack.add_mod("dark", "dark.jar", "");
    pack.add_mod("light", "light.jar", "");
    pack.add_mod("always", "always.jar", "");
    pack.publish("1");
    const std::string flavors =
        "[flavor_groups.look]\nchoices = ['dark', 'light']\n"
        "[metafile.dark]\nflavors = 'dark'\n[metafile.light]\nflavors = 'light'\n";
    server.serve("/pack/unsup.toml", {.body = flavors});
    options.unsup = true;
    const auto mods = [&] { return tree(game / "mods").size(); };

    options.flavors = {"dark"};
    CHECK(sync().flavors == std::vector<std::string>{"dark"});
    CHECK(tree(game / "mods").contains("dark.jar"));
    CHECK(mods() == 2);
    sync();
    CHECK(server.requests().size() == 3);
    server.serve("/pack/unsup.toml", {.body = flavors + "[metafile.always]\nflavors = 'light'\n"});
    sync();
    CHECK(mods() == 1);  // though pack and index are the same
    server.serve("/pack/unsup.toml", {.body = flavors});
    options.flavors = {"light"};
    sync();
    CHECK(tree(game / "mods").contains("light.jar"));
    CHECK(mods() == 2);
    options.keep_all_flavors = true;
    sync(true);
    CHECK(mods() == 3);

    for (const int status : {401, 403, 500}) {
        server.serve("/pack/unsup.toml", {.status = status});
        CHECK_THROWS_AS(sync(true), NetworkError);
        CHECK(mods() == 3);
    }
    server.serve("/pack/unsup.toml", {.status = 404});
    CHECK(sync(true).complete);
    server.serve("/pack/unsup.toml", {.status = 403});  // as some hosts say of all that they do not have
    CHECK(sync(true).complete);
    server.serve("/pack/unsup.toml", {.body = flavors});
    sync(true);
    server.serve("/pack/unsup.toml", {.status = 403});
    server.serve("/pack/unsup.toml.*", {.status = 403});
    CHECK(sync(true).complete);
}

TEST_CASE_FIXTURE(SyncFixture, "an update into a folder on another disk changes all or nothing") {
    const base::PrivateFolder disk(fs::temp_directory_path());
    pack.add_mod("Lamps", "lamps-1.jar", "1");
    pack.publish("1");
    fs::create_directories(game);
    fs::create_directory(disk.path() / "mods");
    fs::create_directory_symlink(disk.path() / "mods", game / "mods");
    const Manifest before = sync();
    CHECK(tree(disk.path()) == Tree{{"mods/lamps-1.jar", "1"}});

    pack.add_mod("Lamps", "lamps-2.jar", "2");
    pack.files = {{"config/a", "2"}};
    pack.minecraft = "1.21.1";
    pack.publish("2");
    fs::rename(disk.path() / "mods", disk.path() / "not mounted");
    CHECK_THROWS_WITH_AS(sync(), doctest::Contains("mods: No such file or directory"), IoError);
    CHECK(Manifest::load(options.manifest_path) == before);
    CHECK(!fs::exists(game / "config"));
    fs::rename(disk.path() / "not mounted", disk.path() / "mods");
    CHECK(sync().minecraft_version == "1.21.1");
    CHECK(tree(disk.path()) == Tree{{"mods/lamps-2.jar", "2"}});
}

}  // namespace
