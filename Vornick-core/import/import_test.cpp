#include "Vornick-core/import/database.h"
#include "Vornick-core/import/importer.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/record_file.h"
#include "base/cancelled.h"

#include <doctest/doctest.h>
#include <sqlite3.h>
#include <nlohmann/json.hpp>

#include <algorithm>

using namespace Vornick_core;
using namespace Vornick_core::import;

namespace {

void write(const fs::path& file, const std::string& text) {
    base::create_folders(file.parent_path());
    base::replace_file(file, text);
}

const char components[] = R"({"components":[{"uid":"net.minecraft","version":"1.20.1"},
    {"uid":"net.minecraftforge","version":"47.1"},{"uid":"net.neoforged","version":"20.4.1"}]})";

struct Fixture {
    const base::PrivateFolder folder{fs::temp_directory_path()};
    const fs::path prism = folder.path() / "prism", app = folder.path() / "app";
    const Places places{{folder.path() / "missing", prism}, {app}};

    void prism_instance(const std::string& name, const std::string& settings, const std::string& pack = components) {
        write(prism / "instances" / name / "instance.cfg", settings);
        write(prism / "instances" / name / "mmc-pack.json", pack);
    }
    // As the app leaves it: its last changes stand in the log beside the database.
    void database(const std::string& statements) {
        base::create_folders(app);
        sqlite3* opened = nullptr;
        REQUIRE(sqlite3_open((app / "app.db").c_str(), &opened) == SQLITE_OK);
        REQUIRE(sqlite3_exec(opened, ("PRAGMA journal_mode = WAL;" + statements).c_str(), nullptr, nullptr, nullptr) ==
                SQLITE_OK);
        writer.reset(opened);
    }
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> writer{nullptr, sqlite3_close};
};

const std::string profiles =
    "CREATE TABLE profiles (path, name, icon_path, game_version, mod_loader, mod_loader_version, groups, "
    "linked_project_id, linked_version_id);";

}  // namespace

TEST_CASE_FIXTURE(Fixture, "the instances of one launcher, with what its settings say") {
    prism_instance(
        "town",
        "name=lost\n[General]\r\nname=\"Ann's \\\"Town\\\" \\x41\\xd83d\\xde00\"\r\nnotes=\"one\\ntwo\"\niconKey=cat\n"
        "ManagedPack=true\nManagedPackType=flame\nManagedPackID=12\nManagedPackVersionID=34\n");
    prism_instance("bare", "[general]\nname=\nManagedPack=True\nManagedPackType=modrinth\nManagedPackID=a\n", "{");
    write(prism / "instances/no-pack/instance.cfg", "[General]");
    prism_instance("old", "InstanceType=OneSix\nname=An old one\n[UI]\nname=other\n", R"({"components":[
        {"uid":"org.lwjgl","cachedName":"LWJGL 2"},{"uid":"net.minecraft","version":"b1.7.3"},
        {"uid":"net.fabricmc.intermediary"},{"uid":"net.fabricmc.fabric-loader","cachedName":"Babric","version":"0.15"},
        {"uid":"some.jar.mod"}]})");
    write(prism / "instances/old/patches/net.fabricmc.fabric-loader.json", "{}");
    prism_instance("deep", "", R"({"components":)" + std::string(200'000, '[') + std::string(200'000, ']') + "}");
    write(prism / "instances/instgroups.json",
          R"({"groups":{"b":{"instances":["town"]},"a":{"instances":["town"]},"c":7}})");
    write(prism / "icons/cat.png", "picture");
    write(prism / "icons/cat.jpg", "another");

    const auto found = scan(places);
    REQUIRE(found.size() == 4);
    CHECK(found[0].name == "An old one");
    CHECK(found[0].unsupported == std::vector<std::string>{"Babric", "some.jar.mod"});
    CHECK(found[3].name == "deep");
    CHECK(found[2].name == "bare");
    CHECK(found[2].minecraft == "1.21.1");
    CHECK(found[2].loader == "vanilla");
    CHECK_FALSE(found[2].pack_provider);
    const Candidate& town = found[1];
    CHECK(town.unsupported.empty());
    CHECK(town.name == "Ann's \"Town\" A😀");
    CHECK(town.notes == "one\ntwo");
    CHECK(town.loader == "neoforge");
    CHECK(town.loader_version == "20.4.1");
    CHECK(town.group == "b");
    CHECK(town.icon == "data:image/png;base64,cGljdHVyZQ==");
    CHECK(town.pack_provider == "curseforge");
    CHECK(town.pack_version == "34");
}

TEST_CASE_FIXTURE(Fixture, "profiles are read while their app writes, and a bad one spoils no other") {
    // The list ["Evenings"] in SQLite's binary form.
    database(profiles + R"(
        INSERT INTO profiles VALUES ('sky', 'Sky', 'icon.png', '1.21.1', 'Fabric', '0.16', X'9B874576656E696E6773', 'p', NULL);
        INSERT INTO profiles VALUES ('old', 'Old', NULL, '1.12.2', 'forge', '', '["Old ones"]', 'p', 'v');
        INSERT INTO profiles VALUES ('bad', 'Bad', NULL, '1.12.2', 'forge', '', 'no list', NULL, NULL);
        INSERT INTO profiles VALUES ('none', NULL, NULL, '1.12.2', 'forge', '', '[]', NULL, NULL);)");
    write(app / "profiles/sky/icon.png", "p");
    const auto found = scan(places);
    REQUIRE(found.size() == 3);
    CHECK(found[0].name == "Bad");
    CHECK_FALSE(found[0].group);
    CHECK(found[1].group == "Old ones");
    CHECK(found[1].pack_id == "p");
    CHECK(found[2].loader == "fabric");
    CHECK(found[2].group == "Evenings");
    CHECK(found[2].icon == "data:image/png;base64,cA==");
    CHECK_FALSE(found[2].pack_id);
}

TEST_CASE("SQLite's binary JSON") {
    using namespace std::string_literals;
    const struct {
        std::string bytes, json;
    } cases[] = {
        {"\x00"s, "null"},
        {"\x13\x37", "7"},
        {"\x4C\x17"
         "a\x13"
         "1",
         R"({"a":1})"},
        {"\x4C\x17"
         "a\x13"
         "1\x01",
         "null"},  // more than it says
        {"\x5C\x17"
         "a\x13"
         "1",
         "null"},  // less
        {"\x5B\x17"
         "a\x13"
         "1\x01",
         R"(["a",1,true])"},
        {"\xCB\x03\x28\\n", R"(["\n"])"},
        {"\xFF\xFF", "null"},
        {"", "null"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.json);
        CHECK(json::compact(read_jsonb(c.bytes)) == c.json);
    }
}

TEST_CASE_FIXTURE(Fixture, "an import takes over the game, its group and where the mods come from") {
    prism_instance(
        "town",
        "[General]\nname=Town\nManagedPack=true\nManagedPackType=modrinth\nManagedPackID=p\nManagedPackVersionID=v\n");
    prism_instance("farm", "[General]\nname=Farm\n");
    write(prism / "instances/instgroups.json", R"({"groups":{"With Friends!":{"instances":["town","farm"]}}})");
    const fs::path game = prism / "instances/town/.minecraft";
    write(game / "saves/World/level.dat", "world");
    write(game / "logs/latest.log", "noise");
    write(game / "saves/logs/datapacks/d/data/d/recipes/logs/oak.json", "recipe");
    write(game / "mods/lamps.jar", "jar");
    write(game / "mods/.index/lamps.pw.toml",
          "name = \"Lamps\"\nfilename = \"lamps.jar\"\n[download]\nhash-format = \"sha1\"\n"
          "hash = \"" +
              base::hex_digest(base::DigestKind::sha1, "jar") +
              "\"\n[update.curseforge]\nproject-id = 12\nfile-id = 34\n");
    write(game / "mods/.index/evil.pw.toml", "filename = \"../../x\"\n[update.modrinth]\nmod-id = \"x\"\n");
    fs::create_directory_symlink(game, game / "saves/round");

    Launcher launcher(folder.path() / "data");
    launcher.paths.ensure_base();
    const fs::path somebodys = launcher.paths.instance_saves_dir("town") / "Old/level.dat";  // without an instance
    write(somebodys, "old");
    const auto made = import_external(launcher, places, {"prism:gone", "prism:town", "prism:farm"}, {});
    REQUIRE(made.size() == 2);
    CHECK(made[0].pack == PackSource(ModrinthPack{"p", "v"}));
    CHECK(made[0].modpack_locked);
    CHECK_FALSE(launcher.instances.get(made[0].id).installing);
    CHECK(made[0].loader == LoaderKind::neo_forge);
    CHECK_FALSE(made[1].modpack_locked);
    const auto folders = launcher.settings().instance_folders;
    REQUIRE(folders.size() == 1);
    CHECK(folders[0].id == "f-with-friends");
    CHECK(made[0].folder_id == "f-with-friends");
    CHECK(made[1].folder_id == "f-with-friends");

    const fs::path copy = launcher.paths.instance_game_dir(made[0].id);
    CHECK(base::read_file(copy / "saves/World/level.dat") == "world");
    CHECK(fs::last_write_time(copy / "mods/lamps.jar") == fs::last_write_time(game / "mods/lamps.jar"));
    CHECK_FALSE(fs::exists(copy / "logs"));
    CHECK(fs::exists(copy / "saves/logs/datapacks/d/data/d/recipes/logs/oak.json"));
    CHECK(base::read_file(somebodys) == "old");
    CHECK_FALSE(fs::exists(copy / "saves/Old"));
    CHECK_FALSE(fs::exists(copy / "saves/round/saves"));
    const auto items = load_record<UserContent>(launcher.paths.user_content(made[0].id)).items;
    REQUIRE(items.size() == 1);
    CHECK(items[0].path == "mods/lamps.jar");
    CHECK(items[0].curseforge_file == 34);
    CHECK(packwiz::is_as_it_came(items[0], copy / "mods/lamps.jar"));
    CHECK(fs::is_empty(launcher.paths.removed_dir()));

    std::stop_source stop;
    stop.request_stop();
    CHECK_THROWS_AS(import_external(launcher, places, {"prism:town"}, stop.get_token()), base::Cancelled);
    CHECK(launcher.instances.list().instances.size() == 2);
}

TEST_CASE_FIXTURE(Fixture, "the app knows which project each of its files belongs to") {
    database(profiles + R"(CREATE TABLE cache (id, data_type, data);
        INSERT INTO cache VALUES ('p1', 'project', '{"title":"Lamps"}');
        INSERT INTO cache VALUES ('x', 'file_hash', '{"path":"sky/mods/lamps.jar","hash":"h1"}');
        INSERT INTO cache VALUES ('y', 'file_hash', '{"path":"skyline/mods/other.jar","hash":"h1"}');
        INSERT INTO cache VALUES ('z', 'file_hash', '{"path":"sky/config/a.json","hash":"h1"}');
        INSERT INTO cache VALUES ('h1', 'file', '{"project_id":"p1","version_id":"v1"}');)");
    const Candidate sky{.source = "modrinth", .key = "sky", .path = (app / "profiles/sky").string()};
    const auto items = known_content(sky, sky.path);
    REQUIRE(items.size() == 1);
    CHECK(items[0] == UserItem{.name = "Lamps",
                               .filename = "lamps.jar",
                               .path = "mods/lamps.jar",
                               .category = "mods",
                               .modrinth_id = "p1",
                               .modrinth_version = "v1",
                               .source = "modrinth",
                               .hash = "h1",
                               .hash_format = "sha1"});
}
