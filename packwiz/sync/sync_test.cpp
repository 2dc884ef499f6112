#include "base/services.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/settlement.h"
#include "packwiz/sync/sync_fixture.h"
#include "packwiz/sync/user_content.h"
#include "packwiz/unsup/signing.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <cstdlib>

#include <sys/stat.h>

namespace {

using namespace packwiz;
using namespace std::literals;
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
    server.serve("/jars/doors.jar", {.body = "Doors"});
    const Manifest manifest = sync();
    CHECK(!manifest.complete);
    CHECK(manifest.failures == std::vector<FileFailure>{{"mods/doors.jar", "hash mismatch"},
                                                        {"mods/lamps-2.jar", "GET " + server.url("/jars/lamps-2.jar") +
                                                                                 " -> 404 Not Found"}});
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
               "i/o error on " + (game / "config").string() + "/" + std::string(300, 'x') + ": File name too long"},
              {"saves", "i/o error on " + (game / "saves").string() + ": Is a directory"}});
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

TEST_CASE_FIXTURE(SyncFixture, "a file with an empty address comes from its project") {
    base::use_services(server.services());
    pack.metafiles["mods/lamps.pw.toml"] = "name = 'Lamps'\nfilename = 'lamps 1.jar'\n[download]\nhash = '" +
                                           hex_digest("sha1", "lamps") +
                                           "'\nhash-format = 'sha1'\nmode = 'metadata:curseforge'\nurl = ''\n"
                                           "[update.curseforge]\nfile-id = 5423087\nproject-id = 228525\n";
    pack.publish("1");
    server.serve("/curseforge-cdn/files/5423/87/lamps%201.jar", {.body = "lamps"});
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"mods/lamps 1.jar", "lamps"}});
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

    server.serve("/pack/unsup.toml", {.status = 404});
    CHECK(sync(true).complete);
    server.serve("/pack/unsup.toml", {.status = 500});
    CHECK_THROWS_AS(sync(true), NetworkError);
    CHECK(mods() == 3);
}

TEST_CASE_FIXTURE(SyncFixture, "a signed pack is installed only as it was signed") {
    const unsup::SigningKey key = unsup::SigningKey::make();
    options.unsup = true;
    options.public_key = unsup::public_key_text(key, unsup::SignFormat::signify);
    pack.files = {{"config/a.toml", "a"}};
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.publish("1");
    const auto served = [&](const std::string& path) { return installer.get(pack.url(path)); };
    const std::string pack_toml = served("pack.toml"), index = served("index.toml"),
                      metafile = served("mods/Lamps.pw.toml");
    const std::string signature = unsup::sign(key, unsup::SignFormat::signify, pack_toml);
    const auto serve = [&](const std::string& path, const std::string& text) {
        server.serve("/pack/" + path, {.body = text});
    };

    CHECK_THROWS_WITH_AS(sync(), doctest::Contains("unsup.sig -> 404 Not Found"), NetworkError);
    const char* const refusal = "unsup.sig does not match the configured public key — refusing to install";
    const struct {
        const char* path;
        std::string text;
        const char* error;
    } cases[] = {
        {"pack.toml", pack_toml + "\n", refusal},
        {"unsup.sig", unsup::sign(unsup::SigningKey::make(), unsup::SignFormat::signify, pack_toml), refusal},
        {"index.toml", index + "\n", "hash mismatch for index.toml"},
        {"mods/Lamps.pw.toml", metafile + "\n", "hash mismatch for mods/Lamps.pw.toml"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.path);
        serve("unsup.sig", signature);
        const std::string good = std::string_view(c.path) == "unsup.sig" ? signature : served(c.path);
        serve(c.path, c.text);
        CHECK_THROWS_WITH_AS(sync(), doctest::Contains(c.error), Error);
        CHECK(tree(game).empty());
        CHECK(!fs::exists(options.manifest_path));
        serve(c.path, good);
    }

    // A server that shows the signed pack file only when it is asked again.
    server.serve_in_turn("/pack/pack.toml", {{.body = pack_toml + "\n"}, {.body = pack_toml}});
    CHECK_THROWS_WITH_AS(sync(), refusal, Error);

    CHECK(sync().complete);
    CHECK(tree(game).size() == 2);
    // Its versions choose what the launcher installs, also when the files are the same.
    serve("pack.toml", pack_toml + "\n");
    CHECK_THROWS_WITH_AS(sync(), refusal, Error);
    serve("pack.toml", pack_toml);
    sync();
    CHECK(server.requests().size() == 4);
    options.public_key = "  ";
    server.serve("/pack/unsup.sig", {.status = 404});
    CHECK(sync(true).complete);
}

TEST_CASE_FIXTURE(SyncFixture, "files are checked by every digest that can be, and a signed pack has no others") {
    const unsup::SigningKey key = unsup::SigningKey::make();
    const std::string md5 = hex_digest("md5", "lamps");
    const struct {
        std::string format, hash, served;
        bool is_signed;
        std::size_t failed;
    } cases[] = {
        {"md5", md5, "lamps", true, 0},       {"md5", md5, "wrong", false, 1}, {"murmur2", "123", "lamps", false, 0},
        {"murmur2", "123", "lamps", true, 1}, {"", "", "lamps", true, 1},      {"", "", "", false, 1},
    };
    for (const auto& c : cases) {
        CAPTURE(c.format);
        CAPTURE(c.served);
        fs::remove_all(game);
        fs::remove(options.manifest_path);
        server.serve("/lamps.jar", {.body = c.served});
        pack.metafiles["mods/lamps.pw.toml"] = "name = 'l'\nfilename = 'l.jar'\n[download]\nurl = '" +
                                               server.url("/lamps.jar") + "'\nhash-format = '" + c.format +
                                               "'\nhash = '" + c.hash + "'\n";
        pack.publish("1");
        const std::string signature = unsup::sign(key, unsup::SignFormat::signify, installer.get(pack.url()));
        server.serve("/pack/unsup.sig", {.body = signature});
        options.unsup = c.is_signed;
        options.public_key =
            c.is_signed ? std::optional(unsup::public_key_text(key, unsup::SignFormat::signify)) : std::nullopt;
        CHECK(sync().failed.size() == c.failed);
        CHECK(server.requests("/lamps.jar").size() == (c.served.empty() ? 3 : c.is_signed && c.failed ? 0 : 1));
        CHECK(tree(game).size() == 1 - c.failed);
    }
}

TEST_CASE_FIXTURE(SyncFixture, "a mod that the player put there by hand makes way for the pack's, and is kept") {
    const auto jar = [](const std::string& id, const std::string& more = "") {
        return testing::make_zip({{"fabric.mod.json", "{\"id\":\"" + id + "\"}"}, {"more", more}});
    };
    write("mods/my-lamps.jar", jar("lamps", "mine"));
    write("mods/my-doors.jar", jar("doors"));
    write("mods/forge.jar", testing::make_zip({{"META-INF/mods.toml", "[[mods]]\nmodId = 'lamps'\n"}}));
    write("mods/text.jar", "text");
    pack.add_mod("Lamps", "lamps.jar", jar("lamps"));
    pack.publish("1");
    CHECK(sync().complete);
    std::vector<std::string> names;
    for (const auto& [name, text] : tree(game / "mods")) names.push_back(name);
    CHECK(names == std::vector<std::string>{"forge.jar.disabled", "lamps.jar", "my-doors.jar", "my-lamps.jar.disabled",
                                            "text.jar"});

    // So does the pack's own jar under a name that the player gave it, and one that came from a provider.
    fs::remove_all(game / "mods");
    sync();
    fs::rename(game / "mods/lamps.jar", game / "mods/renamed.jar");
    write("mods/doors.jar", jar("doors"));
    base::replace_file(folder.path() / "user_content.json",
                       R"({"items":[{"name":"D","filename":"doors.jar","path":"mods/doors.jar","category":"mods",)"
                       R"("source":"curseforge","curseforge_id":1}]})");
    pack.add_mod("Doors", "doors-2.jar", jar("doors"), "[update.modrinth]\nmod-id = 'AAA'");
    pack.publish("2");
    CHECK(sync().complete);
    names.clear();
    for (const auto& [name, text] : tree(game / "mods")) names.push_back(name);
    CHECK(names == std::vector<std::string>{"doors-2.jar", "doors.jar.disabled", "lamps.jar", "renamed.jar.disabled"});
}

TEST_CASE_FIXTURE(SyncFixture, "a file that the player had from the provider is the pack's once the pack names it so") {
    pack.add_mod("Lamps", "lamps-1.jar", "1");
    pack.publish("1");
    sync();
    write("mods/lamps-2.jar", "2");
    base::replace_file(folder.path() / "user_content.json",
                       R"({"items":[{"name":"Lamps","filename":"lamps-2.jar","path":"mods/lamps-2.jar",)"
                       R"("category":"mods","source":"curseforge","curseforge_id":1}]})");
    pack.add_mod("Lamps", "lamps-2.jar", "2");
    pack.publish("2");
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"mods/lamps-2.jar", "2"}});
    CHECK(UserContent::load(folder.path() / "user_content.json").items.empty());
    CHECK(sync(true).complete);
    CHECK(tree(game) == Tree{{"mods/lamps-2.jar", "2"}});

    // Also where the file is gone and the pack's one comes switched off.
    fs::rename(game / "mods/lamps-2.jar", game / "mods/lamps-2.jar.disabled");
    base::replace_file(folder.path() / "user_content.json",
                       R"({"items":[{"name":"Lamps","filename":"lamps-3.jar","path":"mods/lamps-3.jar",)"
                       R"("category":"mods","source":"curseforge","curseforge_id":1}]})");
    pack.add_mod("Lamps", "lamps-3.jar", "3");
    pack.publish("3");
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"mods/lamps-3.jar.disabled", "3"}});
    CHECK(UserContent::load(folder.path() / "user_content.json").items.empty());
}

TEST_CASE_FIXTURE(SyncFixture,
                  "what the player put in place of a provider's file is kept when the pack brings the mod") {
    std::string items;
    for (const std::string name : {"Same", "Other", "Untouched"}) {
        const std::string file = name + (name == "Same" ? ".jar" : "-1.jar");
        write("mods/" + file, name == "Untouched" ? "provider's" : "by the player");
        items += (items.empty() ? "" : ",") + (R"({"name":")" + name) + R"(","filename":")" + file +
                 R"(","path":"mods/)" + file + R"(","category":"mods","source":"modrinth","modrinth_id":")" + name +
                 R"(","hash":")" + hex_digest("sha1", "provider's") + R"(","hash_format":"sha1"})";
        pack.add_mod(name, name + ".jar", "pack's", "[update.modrinth]\nmod-id = '" + name + "'");
    }
    base::replace_file(folder.path() / "user_content.json", R"({"items":[)" + items + "]}");
    pack.publish("1");
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"mods/Same.jar", "pack's"},
                             {"mods/Same.jar.disabled", "by the player"},
                             {"mods/Other.jar", "pack's"},
                             {"mods/Other-1.jar.disabled", "by the player"},
                             {"mods/Untouched.jar", "pack's"}});
    CHECK(UserContent::load(folder.path() / "user_content.json").items.empty());
}

TEST_CASE("what a pack overwrites of the player's can be had back") {
    SyncFixture in;
    const base::PrivateFolder disk(fs::temp_directory_path());  // only a real one has a trash
    for (const fs::path& folder : {in.folder.path(), disk.path()}) {
        in.options.game_dir = folder / "minecraft";
        in.options.manifest_path = folder / "packwiz.json";
        const auto write = [&](const std::string& path, const std::string& text) {
            base::create_folders((in.options.game_dir / path).parent_path());
            base::replace_file(in.options.game_dir / path, text);
        };
        in.pack.files = {{"config/edited", "1"}, {"config/left", "1"}};
        in.pack.publish("1");
        in.sync();
        write("config/edited", "my edit");
        write("config/own", "my own");
        in.pack.files = {{"config/edited", "2"}, {"config/left", "2"}, {"config/own", "2"}};
        in.pack.publish("2");
        in.sync();
        Tree after = tree(in.options.game_dir);
        const Tree trash = tree(fs::path(std::getenv("HOME")) / ".local/share/Trash/files");
        if (folder == disk.path()) CHECK(trash == Tree{{"edited", "my edit"}, {"own", "my own"}});
        else CHECK(after.extract("config/own.disabled").mapped() == "my own");
        if (folder != disk.path()) CHECK(after.extract("config/edited.disabled").mapped() == "my edit");
        CHECK(after == Tree{{"config/edited", "2"}, {"config/left", "2"}, {"config/own", "2"}});
    }
}

TEST_CASE_FIXTURE(SyncFixture, "a mod that no provider knows keeps its place from version to version") {
    const auto jar = [](const std::string& id, const std::string& version) {
        return testing::make_zip({{"fabric.mod.json", "{\"id\":\"" + id + "\"}"}, {"version", version}});
    };
    const std::string lamps = jar("lamps", "1"), lights = jar("lamps", "2"), doors = jar("doors", "1");
    pack.files = {{"mods/machines-1.0.jar", "1"}, {"mods/gears-1.0.jar", "1"}, {"mods/lamps.jar", lamps}};
    pack.publish("1");
    sync();
    for (const std::string name : {"gears-1.0.jar", "lamps.jar"})
        fs::rename(game / "mods" / name, game / "mods" / (name + ".disabled"));
    pack.files = {{"mods/machines-1.1.jar", "2"},
                  {"mods/gears-1.1.jar", "2"},
                  {"mods/lights.jar", lights},
                  {"mods/doors.jar", doors}};
    pack.publish("2");
    server.serve("/pack/mods/machines-1.1.jar", {.status = 404});
    CHECK(sync().failed == std::vector<std::string>{"mods/machines-1.1.jar"});
    CHECK(tree(game / "mods") == Tree{{"machines-1.0.jar", "1"},
                                      {"gears-1.1.jar.disabled", "2"},
                                      {"lights.jar.disabled", lights},
                                      {"doors.jar", doors}});
}

TEST_CASE_FIXTURE(SyncFixture, "the player's own build of a pack's mod outlives the pack's") {
    const auto metafile = [&](const std::string& format, const std::string& hash) {
        server.serve("/lamps.jar", {.body = "pack's"});
        pack.metafiles = {{"mods/lamps.pw.toml", "name = 'l'\nfilename = 'lamps.jar'\n[download]\nurl = '" +
                                                     server.url("/lamps.jar") + "'\nhash-format = '" + format +
                                                     "'\nhash = '" + hash + "'\n"}};
    };
    for (const std::string format : {"sha256", "murmur2"}) {
        CAPTURE(format);
        fs::remove_all(game);
        fs::remove(options.manifest_path);
        metafile(format, format == "sha256" ? hex_digest("sha256", "pack's") : "123");
        pack.publish("1");
        sync();
        write("mods/lamps.jar", "my build");
        server.serve("/lamps.jar", {.status = 404});
        sync(true);
        CHECK(tree(game) == Tree{{"mods/lamps.jar", "my build"}});
        pack.metafiles.clear();
        pack.publish("2");
        CHECK(sync().complete);
        CHECK(tree(game) == Tree{{"mods/lamps.jar.disabled", "my build"}});
    }
}

TEST_CASE_FIXTURE(SyncFixture, "a file of the player's is not taken for the pack's of its name") {
    pack.add_mod("Lamps", "lamps.jar", "1");
    pack.publish("1");
    sync();
    SUBCASE("switched off, while the pack's is missing") {
        write("mods/lamps.jar.disabled", "mine");
        fs::remove(game / "mods/lamps.jar");
        const Manifest record = Manifest::load(options.manifest_path);
        CHECK(!has_all_mods(ContentFolder(game), record, {}));
        sync();
        CHECK(tree(game) == Tree{{"mods/lamps.jar", "1"}, {"mods/lamps.jar.disabled", "mine"}});
    }
    SUBCASE("in its place, while the pack's is switched off") {
        fs::rename(game / "mods/lamps.jar", game / "mods/lamps.jar.disabled");
        write("mods/lamps.jar", "mine");
        pack.add_mod("Lamps", "lamps.jar", "2");
        pack.publish("2");
        sync();
        CHECK(tree(game) == Tree{{"mods/lamps.jar", "mine"}, {"mods/lamps.jar.disabled", "2"}});
    }
    SUBCASE("in its place, while the pack brings both names") {
        write("mods/lamps.jar", "mine");
        pack.metafiles.clear();
        pack.files = {{"mods/lamps.jar", "2"}, {"mods/lamps.jar.disabled", "old"}};
        pack.publish("2");
        sync();
        CHECK(tree(game) == Tree{{"mods/lamps.jar", "2"},
                                 {"mods/lamps.jar.disabled", "old"},
                                 {"mods/lamps (2).jar.disabled", "mine"}});
    }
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

TEST_CASE_FIXTURE(SyncFixture, "an unsigned pack whose server still has an old metafile is looked at again") {
    pack.add_mod("Lamps", "lamps-1.jar", "1");
    pack.publish("1");
    const std::string old = pack.metafiles.at("mods/Lamps.pw.toml");
    pack.add_mod("Lamps", "lamps-2.jar", "2");
    pack.publish("2");
    server.serve("/pack/mods/Lamps.pw.toml", {.body = old});
    CHECK(!sync().complete);
    CHECK(tree(game / "mods") == Tree{{"lamps-1.jar", "1"}});
    pack.publish("2");
    CHECK(sync().complete);
    CHECK(tree(game / "mods") == Tree{{"lamps-2.jar", "2"}});
}

TEST_CASE_FIXTURE(SyncFixture, "an unsigned pack whose texts have other line ends than its index says is complete") {
    pack.add_mod("Lamps", "lamps.jar", "1");
    pack.publish("1");
    std::string windows;
    for (const char c : pack.metafiles.at("mods/Lamps.pw.toml")) windows += c == '\n' ? "\r\n" : std::string(1, c);
    server.serve("/pack/mods/Lamps.pw.toml", {.body = windows});
    CHECK(sync().complete);
    sync();
    CHECK(server.requests().size() == 2);
}

TEST_CASE_FIXTURE(SyncFixture, "a pack without digests is followed, and what the player changed stays") {
    pack.has_digests = false;
    pack.files = {{"config/lamps.toml", "bright"}, {"mods/plain.jar", "plain"}};
    pack.add_mod("Lamps", "lamps-1.jar", "lamps 1");
    pack.publish("1");
    CHECK(sync().complete);
    write("config/lamps.toml", "mine");

    // The index stays the same.
    pack.metafiles.clear();
    pack.add_mod("Lamps", "lamps-2.jar", "lamps 2");
    pack.publish("1");
    CHECK(sync().complete);
    Tree expected = {{"config/lamps.toml", "mine"}, {"mods/plain.jar", "plain"}, {"mods/lamps-2.jar", "lamps 2"}};
    CHECK(tree(game) == expected);
    CHECK(server.requests("/pack/mods/plain.jar").empty());

    pack.files["mods/plain.jar"] = "plain 2";
    pack.publish("2");
    server.serve("/pack/mods/plain.jar", {.status = 404});
    CHECK(!sync().complete);
    CHECK(tree(game) == expected);
    pack.publish("2");
    CHECK(sync().complete);
    expected["mods/plain.jar"] = "plain 2";
    CHECK(tree(game) == expected);

    pack.files["mods/plain.jar"] = "plain 3";
    pack.publish("2");
    fs::remove(game / "mods/plain.jar");
    CHECK(sync().complete);
    expected["mods/plain.jar"] = "plain 3";
    CHECK(tree(game) == expected);

    pack.files["config/lamps.toml"] = "dark";
    pack.publish("2");
    CHECK(sync().complete);
    expected["config/lamps.toml"] = "dark";
    expected["config/lamps.toml.disabled"] = "mine";  // this disk has no trash
    CHECK(tree(game) == expected);
}

TEST_CASE_FIXTURE(SyncFixture, "a metafile that the pack lists but lacks holds up nothing, unless the pack is signed") {
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.add_mod("Doors", "doors-1.jar", "doors 1");
    pack.publish("1");
    sync();
    const Tree both = tree(game);

    pack.add_mod("Stairs", "stairs.jar", "stairs");
    pack.publish("2");
    for (const int status : {404, 410}) {
        server.serve("/pack/mods/Doors.pw.toml", {.status = status});
        const Manifest manifest = sync();
        CHECK(!manifest.complete);
        CHECK(manifest.is_playable());
        CHECK(manifest.failed == std::vector<std::string>{"mods/Doors.pw.toml"});
        CHECK(manifest.mods.size() == 3);
        CHECK(tree(game).size() == both.size() + 1);
    }
    // Its metafile is called after the version.
    auto doors = pack.metafiles.extract("mods/Doors.pw.toml");
    doors.key() = "mods/Doors-3.pw.toml";
    pack.metafiles.insert(std::move(doors));
    pack.publish("2b");
    server.serve("/pack/mods/Doors-3.pw.toml", {.status = 404});
    CHECK(sync().mods.size() == 3);
    CHECK(tree(game).size() == both.size() + 1);

    // The same mod under another name takes its place.
    pack.metafiles.clear();
    pack.files["mods/Doors.pw.toml"] = "";
    pack.entries["mods/Doors.pw.toml"] = "metafile = true";
    pack.add_mod("Better Doors", "doors-2.jar", "doors 2");
    pack.publish("3");
    server.serve("/pack/mods/Doors.pw.toml", {.status = 404});
    sync();
    CHECK(tree(game / "mods") == Tree{{"doors-2.jar", "doors 2"}});

    server.serve("/pack/mods/Doors.pw.toml", {.status = 503});
    CHECK_THROWS_AS(sync(), NetworkError);

    // Its author has uploaded the index first.
    pack.minecraft = "1.21.1";
    pack.files.clear();
    for (const std::string name : {"Lamps 2", "Better Doors", "Stairs"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("4");
    for (const auto& [path, text] : pack.metafiles)
        server.serve("/pack/" + base_url(path) + http::percent_encode(last_name(path)), {.status = 404});
    CHECK_THROWS_AS(sync(), NetworkError);
    CHECK(Manifest::load(options.manifest_path).pack_version == "3");
}

TEST_CASE_FIXTURE(SyncFixture, "what is the player's stays theirs though the pack brings it by a metafile") {
    const auto publish = [&](const std::string& version) {
        for (const std::string name : {"options.txt", "config/keep.txt", "config/free.txt"}) {
            const std::string file(last_name(name)), path = base_url(name) + file + ".pw.toml";
            pack.add_mod(file, file, "pack " + version);
            pack.metafiles[path] = std::move(pack.metafiles.extract("mods/" + file + ".pw.toml").mapped());
        }
        pack.entries["config/keep.txt.pw.toml"] = "preserve = true";
        pack.publish(version);
    };
    publish("1");
    sync();
    CHECK(tree(game) == Tree{{"options.txt", "pack 1"}, {"config/keep.txt", "pack 1"}, {"config/free.txt", "pack 1"}});
    write("options.txt", "mine");
    write("config/keep.txt", "mine");
    publish("2");
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"options.txt", "mine"}, {"config/keep.txt", "mine"}, {"config/free.txt", "pack 2"}});

    write("config/free.txt", "mine");
    pack.metafiles.clear();
    pack.publish("3");
    sync();
    CHECK(tree(game) == Tree{{"options.txt", "mine"}, {"config/keep.txt", "mine"}, {"config/free.txt", "mine"}});
}

TEST_CASE_FIXTURE(SyncFixture, "metafiles that are too long, alone or together, install nothing") {
    pack.add_mod(std::string(70'000, 'x'), "long.jar", "long");
    pack.publish("1");
    CHECK_THROWS_AS(sync(), NetworkError);

    pack.metafiles.clear();
    for (int i = 0; i < 150; ++i)
        pack.add_mod(std::to_string(i), std::to_string(i) + ".jar", "", "#" + std::string(60'000, ' '));
    pack.publish("2");
    std::vector<std::string> paths;
    for (const auto& [path, text] : pack.metafiles) paths.push_back(path);
    CHECK_THROWS_WITH_AS(sync(), "the pack's metafiles are too long", Error);
    CHECK_THROWS_WITH_AS(installer.fetch_metafiles(base_url(pack.url()), paths), "the pack's metafiles are too long",
                         Error);
    CHECK(tree(game).empty());
}

TEST_CASE_FIXTURE(SyncFixture, "nothing outside the game folder is written or deleted") {
    const std::string paths[] = {"../packed", "/packed", "a/../../packed", "..\\packed", "mods/", "./packed", "."};
    for (const std::string& path : paths) {
        pack.files[path] = "x";
        pack.metafiles["mods/" + std::to_string(pack.metafiles.size()) + ".pw.toml"] =
            "name = 'n'\nfilename = '" + ("../" + path) + "'\n[download]\nurl = '" + server.url("/x") + "'\n";
    }
    pack.metafiles["../../mods/up.pw.toml"] = "name = 'n'\nfilename = 'up.jar'\n[download]\nurl = 'x'\n";
    pack.publish("1");
    server.serve("/mods/up.pw.toml", {.body = pack.metafiles["../../mods/up.pw.toml"]});
    server.serve("/x", {.body = "x"});
    const fs::path victim = folder.path() / "victim", in_game = game / "victim";
    base::replace_file(victim, "v");
    write("victim", "v");
    write("saves/world/level.dat", "v");
    Manifest old;
    for (const std::string& path :
         {"../victim"s, victim.string(), "a/../victim"s, "./victim"s, "saves"s, "saves/world"s})
        old.files[path] = {"x", "sha1"};
    old.save(options.manifest_path);

    const Tree before = tree(folder.path());
    const Manifest manifest = sync();
    CHECK(manifest.files.empty());
    Tree after = tree(folder.path());
    after["packwiz.json"] = before.at("packwiz.json");
    CHECK(after == before);
}

TEST_CASE_FIXTURE(SyncFixture, "only a local pack may name local files, and only its own") {
    const fs::path local = folder.path() / "100%25 my pack";
    base::replace_file(folder.path() / "secret", "secret");
    base::create_folders(local / "jars");
    base::replace_file(local / "jars/own.jar", "own");
    REQUIRE(::mkfifo((local / "jars/pipe").c_str(), 0600) == 0);
    const std::pair<std::string, std::string> addresses[] = {
        {"own", local_url(local / "jars/own.jar")},
        {"outside", local_url(folder.path() / "secret")},
        {"up", local_url(local) + "/../secret"},
        {"pipe", local_url(local / "jars/pipe")},
    };
    for (const auto& [name, url] : addresses)
        pack.metafiles["mods/" + name + ".pw.toml"] =
            "name = 'n'\nfilename = '" + name + ".jar'\n[download]\nurl = '" + url + "'\n";
    pack.files["config/odd name%20 é.toml"] = "odd";
    pack.publish("1");
    CHECK(sync().failed.size() == std::size(addresses));

    std::vector<std::string> documents = {"pack.toml", "index.toml", "config/odd name%20 é.toml"};
    for (const auto& [path, text] : pack.metafiles) documents.push_back(path);
    for (const std::string& path : documents) {
        base::create_folders((local / path).parent_path());
        base::replace_file(local / path, installer.get(join_url(pack.url(""), path)));
    }
    options.pack_url = local_url(local / "pack.toml");
    CHECK(sync().failed == std::vector<std::string>{"mods/outside.jar", "mods/pipe.jar", "mods/up.jar"});
    CHECK(tree(game) == Tree{{"mods/own.jar", "own"}, {"config/odd name%20 é.toml", "odd"}});

    base::replace_file(local / "pack.toml", "name = 'n'\n[index]\nfile = '../secret'");
    CHECK_THROWS_AS(sync(), IoError);
}

}  // namespace
