// What is the player's, and what becomes of it when a pack brings files of the same name.
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/sync_fixture.h"
#include "packwiz/sync/user_content.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;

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

TEST_CASE_FIXTURE(SyncFixture, "the player's version of a pack's mod stays when the pack brings more of its project") {
    const std::string project = "[update.modrinth]\nmod-id = 'AAA'";
    pack.add_mod("Lamps", "lamps.jar", "1", project);
    pack.publish("1");
    sync();
    fs::rename(game / "mods/lamps.jar", game / "mods/lamps.jar.disabled");
    write("mods/lamps.jar", "chosen");
    base::replace_file(folder.path() / "user_content.json",
                       R"({"items":[{"name":"Lamps","filename":"lamps.jar","path":"mods/lamps.jar",)"
                       R"("category":"mods","source":"modrinth","modrinth_id":"AAA","hash":")" +
                           hex_digest("sha1", "chosen") + R"(","hash_format":"sha1"}]})");
    pack.add_mod("More lamps", "more-lamps.jar", "more", project);
    pack.publish("2");
    CHECK(sync().complete);
    CHECK(tree(game / "mods") ==
          Tree{{"lamps.jar", "chosen"}, {"lamps.jar.disabled", "1"}, {"more-lamps.jar", "more"}});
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

    // Nor does it lose that when somebody else goes on with it.
    for (const std::string project : {"a", "b"}) {
        const std::string bytes = jar("lamps", project);
        pack.files.clear();
        pack.metafiles.clear();
        pack.add_mod("by " + project, project + ".jar", bytes, "[update.modrinth]\nmod-id = '" + project + "'");
        pack.publish(project);
        sync();
        CHECK(tree(game / "mods") == Tree{{project + ".jar.disabled", bytes}});
    }
}

TEST_CASE_FIXTURE(SyncFixture, "content of any folder stays as long as its next version cannot be had") {
    const auto publish = [&](const std::string& version) {
        const std::string name = "tiles-" + version + ".zip";
        pack.add_mod("tiles", name, version);
        pack.metafiles["resources/resourcepacks/tiles.pw.toml"] =
            std::move(pack.metafiles.extract("mods/tiles.pw.toml").mapped());
        pack.publish(version);
    };
    publish("1");
    sync();
    publish("2");
    server.serve("/jars/tiles-2.zip", {.status = 404});
    for (int i = 0; i < 2; ++i) {
        CHECK(!sync().complete);
        CHECK(tree(game) == Tree{{"resources/resourcepacks/tiles-1.zip", "1"}});
    }
    server.serve("/jars/tiles-2.zip", {.body = "2"});
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"resources/resourcepacks/tiles-2.zip", "2"}});
}

TEST_CASE_FIXTURE(SyncFixture, "the player's own build of a pack's mod outlives the pack's") {
    const std::string jar = testing::make_zip({{"lamps", "pack's"}});
    const auto metafile = [&](const std::string& format, const std::string& hash) {
        server.serve("/lamps.jar", {.body = jar});
        pack.metafiles = {{"mods/lamps.pw.toml", "name = 'l'\nfilename = 'lamps.jar'\n[download]\nurl = '" +
                                                     server.url("/lamps.jar") + "'\nhash-format = '" + format +
                                                     "'\nhash = '" + hash + "'\n"}};
    };
    for (const std::string format : {"sha256", "murmur2"}) {
        CAPTURE(format);
        fs::remove_all(game);
        fs::remove(options.manifest_path);
        metafile(format, format == "sha256" ? hex_digest("sha256", jar) : "123");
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

}  // namespace
