#include "Vornick-core/content/changes.h"

#include "Vornick-core/content/content_fixture.h"
#include "Vornick-core/content/records.h"
#include "Vornick-core/packs/installed_pack.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace Vornick_core;

namespace {

using Rows = std::vector<std::string>;
using Files = std::map<std::string, std::string>;

packwiz::ManagedMod pack_mod(const std::string& name, const std::string& project) {
    return {.name = name,
            .filename = name + ".jar",
            .path = "mods/" + name + ".jar",
            .side = "both",
            .category = "mods",
            .modrinth_id = project};
}

// Its file is as it came while it holds these bytes.
UserItem own_mod(const std::string& name, const std::string& project, const std::string& bytes = "") {
    return {.name = name,
            .filename = name + ".jar",
            .path = "mods/" + name + ".jar",
            .category = "mods",
            .modrinth_id = project,
            .source = "modrinth",
            .hash = base::hex_digest(base::DigestKind::sha1, bytes),
            .hash_format = "sha1"};
}

std::string error_of(const auto& action) {
    try {
        action();
        return "";
    } catch (const CoreError& error) { return error.what(); }
}

}  // namespace

TEST_CASE_FIXTURE(ContentFixture, "the list shows what pack, player and others put there") {
    CHECK(list().empty());

    record_pack({pack_mod("zeta", "Z"), pack_mod("gone", "G"), pack_mod("off", "O")});
    record_own({own_mod("Élan", "E"), own_mod("vanished", "V"), own_mod("mine-off", "M")});
    for (const char* path :
         {"mods/zeta.jar", "mods/off.jar.disabled", "mods/Élan.jar", "mods/mine-off.jar.disabled", "mods/Beta.jar",
          "mods/free.jar.disabled", "mods/twin.jar", "mods/twin.jar.disabled", "mods/Example.JAR", "mods/notes.txt",
          "mods/.disabled", "mods/folder.jar/inner.jar", "shaderpacks/sun.zip.disabled"})
        write(path);
    fs::create_symlink(game / "mods/Beta.jar", game / "resourcepacks.jar");
    fs::create_directory(game / "resourcepacks");
    fs::create_symlink(game / "mods/Beta.jar", game / "resourcepacks/link.zip");
    fs::create_symlink(game / "nowhere", game / "resourcepacks/broken.zip");
    CHECK(list() == Rows{"+mods/Beta.jar", "-mods/free.jar", "-mods/gone.jar pack", "+resourcepacks/link.zip",
                         "-mods/mine-off.jar", "-mods/off.jar pack", "-shaderpacks/sun.zip", "+mods/twin.jar",
                         "+mods/zeta.jar pack", "+mods/Élan.jar"});

    base::replace_file(launcher.paths.user_content("a"), "{");
    CHECK(list().size() == 10);  // the file of the lost record is still there
    base::replace_file(launcher.paths.modpack_manifest("a"), "{");
    CHECK(error_of([&] { list(); }).starts_with("modpack error: parse manifest: "));
}

TEST_CASE_FIXTURE(ContentFixture, "files are switched off and on, and removed") {
    record_pack({pack_mod("pack", "P")});
    record_own({own_mod("mine", "M"), own_mod("other", "O")});
    for (const char* path : {"mods/pack.jar", "mods/mine.jar", "mods/other.jar", "mods/dropped.jar"}) write(path, path);

    for (const char* path : {"mods/pack.jar", "mods/mine.jar", "mods/dropped.jar", "mods/none.jar"})
        for (const bool enabled : {true, false, false}) set_content_enabled(launcher, "a", path, enabled);
    CHECK(list() == Rows{"-mods/dropped.jar", "-mods/mine.jar", "+mods/other.jar", "-mods/pack.jar pack"});
    set_content_enabled(launcher, "a", "mods/mine.jar", true);

    write("mods/mine.jar.disabled", "other");
    set_content_enabled(launcher, "a", "mods/mine.jar", true);  // as it is
    CHECK(files()["mods/mine.jar"] == "mods/mine.jar");
    fs::remove(game / "mods/mine.jar.disabled");

    set_modpack_locked(launcher, "a", true);
    set_content_enabled(launcher, "a", "mods/mine.jar", false);
    for (const bool enabled : {true, false})
        CHECK(error_of([&] { set_content_enabled(launcher, "a", "mods/pack.jar", enabled); }) ==
              "modpack error: Unlock the modpack to disable its content");
    CHECK(error_of([&] { remove_content(launcher, "a", "mods/pack.jar"); }) ==
          "modpack error: Modpack content can't be removed");
    for (const char* path : {"../instance.json", "/etc/passwd", "", "mods/../../instance.json"}) {
        CHECK(error_of([&] { remove_content(launcher, "a", path); }) == "modpack error: unsafe content path");
        CHECK(error_of([&] { set_content_enabled(launcher, "a", path, false); }) ==
              "modpack error: unsafe content path");
    }

    for (const char* path : {"mods/mine.jar", "mods/dropped.jar", "mods/none.jar"}) remove_content(launcher, "a", path);
    CHECK(list() == Rows{"+mods/other.jar", "+mods/pack.jar pack"});
    CHECK(own() == std::vector{own_mod("other", "O")});
}

TEST_CASE("a file that is switched off leaves another one that is off already") {
    for (const bool on_disk : {true, false}) {
        const ContentFixture in(on_disk);
        in.record_own({own_mod("mine", "M", "mine")});
        for (const std::string name : {"dropped", "mine"}) {
            in.write("mods/" + name + ".jar.disabled", name);
            in.write("mods/" + name + ".jar", "newer");
            set_content_enabled(in.launcher, "a", "mods/" + name + ".jar", false);
        }
        Files files = {{"mods/dropped.jar.disabled", "newer"}, {"mods/mine.jar.disabled", "newer"}};
        const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files/dropped.jar.disabled";
        if (in.folder.path().parent_path() == "/dev/shm") files["mods/dropped (2).jar.disabled"] = "dropped";
        else CHECK(base::read_file(trash) == "dropped");
        CHECK(in.files() == files);
    }
}

TEST_CASE("only what nobody else has goes to the trash") {
    const ContentFixture in(true);
    in.record_own({own_mod("mine", "M")});
    for (const std::string path : {"mods/mine.jar", "mods/dropped.jar"}) {
        in.write(path);
        remove_content(in.launcher, "a", path);
    }
    const fs::path trash = fs::path(std::getenv("HOME")) / ".local/share/Trash/files";
    CHECK(fs::exists(trash / "dropped.jar"));
    CHECK_FALSE(fs::exists(trash / "mine.jar"));
}

TEST_CASE_FIXTURE(ContentFixture, "a pack's mod that is off is told from one that is gone") {
    record_pack({{.filename = "gone.jar", .path = "mods/gone.jar"}, {.filename = "off.jar", .path = "mods/off.jar"}});
    write("mods/off.jar.disabled");
    for (const InstalledMod& mod : list_mods(launcher, "a")) CHECK(mod.missing == (mod.path == "mods/gone.jar"));
    CHECK(list().size() == 2);
}

TEST_CASE_FIXTURE(ContentFixture, "files whose names are not UTF-8 are reached by what the page shows of them") {
    write("mods/caf\xE9.jar", "1");
    write("mods/b\xFF.jar", "2");
    write("mods/b\xFE.jar", "3");
    const auto shown = json::to_text(list_mods(launcher, "a"));
    const std::string cafe = "mods/caf\uFFFD.jar", either = "mods/b\uFFFD.jar";
    CHECK(shown.find('"' + cafe + '"') != shown.npos);
    set_content_enabled(launcher, "a", cafe, false);
    CHECK(files()["mods/caf\xE9.jar.disabled"] == "1");
    set_content_enabled(launcher, "a", cafe, true);
    remove_content(launcher, "a", cafe);
    CHECK(files().size() == 2);
    for (const std::string& path : {either, cafe})
        CHECK(error_of([&] { remove_content(launcher, "a", path); }).starts_with("modpack error: it cannot be told"));
    CHECK(files().size() == 2);
}

TEST_CASE_FIXTURE(ContentFixture, "a file that cannot be removed keeps its record") {
    const std::string name(300, 'x');
    record_own({own_mod(name, "M")});
    write("mods/other.jar");
    CHECK(error_of([&] { remove_content(launcher, "a", "mods/" + name + ".jar"); }).ends_with(": File name too long"));
    CHECK(own().size() == 1);
}

TEST_CASE_FIXTURE(ContentFixture, "of two files of one name the pack's stays") {
    struct {
        const char* name;
        std::function<void()> change;
        Rows rows;
    } cases[] = {
        {"the player's is switched off",
         [&] { set_content_enabled(launcher, "a", "mods/x.jar", false); },
         {"-mods/x.jar pack"}},
        {"the player's is removed", [&] { remove_content(launcher, "a", "mods/x.jar"); }, {"-mods/x.jar pack"}},
        {"the pack's is switched on",
         [&] { set_content_enabled(launcher, "a", "mods/x.jar", true); },
         {"+mods/x.jar pack"}},
        {"the pack is locked", [&] { set_modpack_locked(launcher, "a", true); }, {"+mods/x.jar pack"}},
    };
    for (const auto& c : cases) {
        CAPTURE(c.name);
        record_pack({pack_mod("x", "X")});
        record_own({own_mod("x", "X", "player's")});
        write("mods/x.jar", "player's");
        write("mods/x.jar.disabled", "pack's");
        CHECK(list() == Rows{"-mods/x.jar pack", "+mods/x.jar"});
        c.change();
        CHECK(list() == c.rows);
        CHECK(own().empty());
        REQUIRE(files().size() == 1);
        CHECK(files().begin()->second == "pack's");
        fs::remove_all(game);
        set_modpack_locked(launcher, "a", false);
    }
}

TEST_CASE_FIXTURE(ContentFixture, "locking brings the pack's content back") {
    record_pack({pack_mod("a-1", "A"), pack_mod("off", "O"), pack_mod("../../x", "X")});
    UserItem elsewhere = own_mod("c", "");
    elsewhere.modrinth_id.reset();
    elsewhere.curseforge_id = 5;
    record_own({own_mod("a-2", "A", "mine"), own_mod("mine", "M"), elsewhere});
    const Files before = {{"mods/a-1.jar.disabled", "pack"},
                          {"mods/a-2.jar", "mine"},
                          {"mods/off.jar.disabled", "off"},
                          {"mods/mine.jar.disabled", ""},
                          {"mods/c.jar", ""}};
    for (const auto& [path, bytes] : before) write(path, bytes);

    const auto damaged = base::read_file(launcher.paths.modpack_manifest("a")).substr(1);
    const auto good = base::read_file(launcher.paths.modpack_manifest("a"));
    base::replace_file(launcher.paths.modpack_manifest("a"), damaged);
    set_modpack_locked(launcher, "a", true);
    CHECK(is_modpack_locked(launcher, "a"));
    CHECK(files() == before);

    base::replace_file(launcher.paths.modpack_manifest("a"), good);
    set_modpack_locked(launcher, "a", false);
    CHECK(files() == before);
    set_modpack_locked(launcher, "a", true);
    CHECK(files() ==
          Files{{"mods/a-1.jar", "pack"}, {"mods/off.jar", "off"}, {"mods/mine.jar.disabled", ""}, {"mods/c.jar", ""}});
    CHECK(own() == std::vector{own_mod("mine", "M"), elsewhere});
}

TEST_CASE_FIXTURE(ContentFixture, "locking switches off what has the pack's mods under other names") {
    const std::string jar = testing::make_zip({{"fabric.mod.json", R"({"id": "lamps"})"}});
    record_pack({pack_mod("lamps", "L")});
    for (const char* path : {"mods/lamps.jar.disabled", "mods/mine.jar"}) write(path, jar);
    write("mods/other.jar", "");
    set_modpack_locked(launcher, "a", true);
    CHECK(files() == Files{{"mods/lamps.jar", jar}, {"mods/mine.jar.disabled", jar}, {"mods/other.jar", ""}});
}

TEST_CASE_FIXTURE(ContentFixture, "locking takes nothing of the player's for a pack's mod that is gone") {
    const packwiz::FileRecord file{.hash = base::hex_digest(base::DigestKind::sha512, "pack"), .hash_format = "sha512"};
    packwiz::Manifest pack{.mods = {pack_mod("lamps", "L"), pack_mod("doors", "D")}};
    pack.files = {{"mods/lamps.jar", file}, {"mods/doors.jar", file}};
    pack.save(launcher.paths.modpack_manifest("a"));
    write("mods/lamps.jar.disabled", "mine");
    write("mods/doors.jar", "pack");
    set_content_enabled(launcher, "a", "mods/doors.jar", false);
    fs::remove(game / "mods/doors.jar.disabled");
    set_modpack_locked(launcher, "a", true);
    CHECK(files() == Files{{"mods/lamps.jar.disabled", "mine"}});
    CHECK(installed_pack(launcher, "a").files == pack.files);  // and what comes again is on
}

TEST_CASE_FIXTURE(ContentFixture, "locking leaves the player's version of a mod that the pack could not bring") {
    packwiz::Manifest pack{.failed = {"mods/a-1.jar"}, .mods = {pack_mod("a-1", "A")}};
    pack.save(launcher.paths.modpack_manifest("a"));
    record_own({own_mod("a-2", "A")});
    write("mods/a-2.jar", "mine");
    write("mods/a-1.jar.disabled", "old");
    set_modpack_locked(launcher, "a", true);
    CHECK(files() == Files{{"mods/a-2.jar", "mine"}, {"mods/a-1.jar.disabled", "old"}});
    CHECK(own().size() == 1);
}

TEST_CASE_FIXTURE(ContentFixture, "all that is off is switched on, unless its place is taken") {
    for (const char* path : {"mods/a.jar.disabled", "mods/b.jar", "mods/b.jar.disabled", "mods/.disabled",
                             "mods/c.jar.DISABLED", "shaderpacks/d.zip.disabled"})
        write(path, path);
    const std::string jar = testing::make_zip({{"fabric.mod.json", R"({"id": "lamps"})"}});
    write("mods/lamps-1.jar.disabled", jar);
    write("mods/lamps-2.jar", jar);
    enable_all_content(launcher, "a");
    CHECK(files() == Files{{"mods/a.jar", "mods/a.jar.disabled"},
                           {"mods/b.jar", "mods/b.jar"},
                           {"mods/b.jar.disabled", "mods/b.jar.disabled"},
                           {"mods/.disabled", "mods/.disabled"},
                           {"mods/c.jar.DISABLED", "mods/c.jar.DISABLED"},
                           {"mods/lamps-1.jar.disabled", jar},
                           {"mods/lamps-2.jar", jar},
                           {"shaderpacks/d.zip", "shaderpacks/d.zip.disabled"}});
}
