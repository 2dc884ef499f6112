/*
 * Runs listing, switching and removing on real files in a temporary folder, with the index written
 * by hand as JSON. Each case builds its own World, writes the files it needs and then compares the
 * shown names, the file contents or the index. The last case puts an edited copy beside the
 * installed one, so that the digest has to decide.
 */
#include "Vornick-core/worlds/datapacks.h"

#include "Vornick-core/error.h"
#include "Vornick-core/record_file.h"
#include "base/file.h"

#include <doctest/doctest.h>

using namespace Vornick_core;
using namespace Vornick_core::saves;

namespace {

// The members are initialised in the order they are declared, so `folder` has to stay first: the
// paths are made from it.
struct World {
    base::PrivateFolder folder{fs::temp_directory_path()};
    const fs::path saves = folder.path() / "saves", datapacks = datapacks_dir(saves, "w"),
                   index = folder.path() / "datapacks.json";

    // Makes the parent folders too, so "folder/pack.mcmeta" gives a datapack that is a folder.
    void write(const fs::path& name, std::string_view bytes = "") const {
        base::create_folders((datapacks / name).parent_path());
        base::replace_file(datapacks / name, bytes);
    }
    std::string names() const {  // as the page shows them
        std::string names;
        for (const DatapackInfo& one : list_datapacks(saves, index, "w"))
            names += one.name + (one.enabled ? "|" : " (off)|");
        return names;
    }
};

}  // namespace

TEST_CASE("datapacks are listed by what they are called") {
    const World world;
    // Nothing is written yet, so even the "datapacks" folder is missing.
    CHECK(world.names() == "");
    for (const char* name : {"Sky_Islands-pack.zip", "terrain/pack.mcmeta", "notes.txt", ".hidden", "old.zip.disabled",
                             "_.zip", "x.ZIP", "a.zip.zip"})
        world.write(name, "12");
    // The hidden file is left out, and the rest is sorted by the shown name in lower case, which
    // puts "_" before "a".
    CHECK(world.names() == "_.zip|a|notes.txt|old (off)|Sky Islands pack|terrain|x.ZIP|");
    // This path leads back to the same world, but a name with ".." or a separator is refused
    // before the disk is read.
    CHECK(list_datapacks(world.saves, world.index, "../saves/w").empty());

    // The entry is for "old.zip" while the file is "old.zip.disabled". It has no version_id and a
    // null icon, and still has to load.
    base::replace_file(world.index, R"({"worlds":{"w":[{"source":"modrinth","project_id":"P","filename":"old.zip",)"
                                    R"("title":"Zebra","icon_url":null}]}})");
    CHECK(world.names() == "_.zip|a|notes.txt|Sky Islands pack|terrain|x.ZIP|Zebra (off)|");
    // The size is that of the two bytes "12". version_id is there though empty, while the fields
    // without a value are missing.
    CHECK(json::to_text(list_datapacks(world.saves, world.index, "w").back()) ==
          R"({"filename":"old.zip.disabled","name":"Zebra","enabled":false,"is_dir":false,"size_bytes":2,)"
          R"("source":"modrinth","project_id":"P","version_id":"","title":"Zebra"})");
}

TEST_CASE("datapacks are switched off and on by their names") {
    const World world;
    const auto set = [&](const char* name, bool enabled) { set_datapack_enabled(world.saves, "w", name, enabled); };
    // Of the four calls below, the second alone renames. The others ask for a state the file
    // already has, or name a file that is not there.
    world.write("a.zip", "a");
    set("a.zip", true);
    set("a.zip", false);
    set("a.zip.disabled", false);
    set("none.zip", false);
    CHECK(base::read_file(world.datapacks / "a.zip.disabled") == "a");

    world.write("a.zip", "newer");
    CHECK_THROWS_WITH(set("a.zip.disabled", true), "Another datapack is called a.zip. Switch that off first.");
    set("a.zip", false);
    // The newer copy takes the name, and the older one is kept under a numbered name.
    CHECK(base::read_file(world.datapacks / "a.zip.disabled") == "newer");
    CHECK(base::read_file(world.datapacks / "a (2).zip.disabled") == "a");

    world.write("folder/pack.mcmeta");
    set("folder", false);
    CHECK_FALSE(fs::exists(world.datapacks / "folder.disabled/pack.mcmeta"));  // or the game would load it
    set("folder.disabled", true);
    CHECK(fs::exists(world.datapacks / "folder/pack.mcmeta"));

    world.write("b.zip.disabled.disabled");
    set("b.zip.disabled.disabled", true);
    CHECK(fs::exists(world.datapacks / "b.zip"));
    // "a..b" is refused as well, since the rule looks for ".." anywhere in the name.
    for (const char* name : {".", "..", "a/b", "a..b", ""})
        CHECK_THROWS_WITH(set(name, false), "modpack error: invalid datapack name");
}

TEST_CASE("removing a datapack forgets it, and no other") {
    const World world;
    world.write("a.zip.disabled");
    world.write("folder/data/x");
    const std::string entry = R"({"source":"modrinth","project_id":"P","filename":")";
    // "b.zip" has an entry but no file, so it shows in no list, and its entry has to outlast the
    // removals below.
    base::replace_file(world.index, R"({"worlds":{"w":[)" + entry + R"(a.zip"},)" + entry + R"(b.zip"}]}})");
    const auto remove = [&](const char* name) { remove_datapack(world.saves, "w", name, world.index); };
    CHECK_THROWS_WITH(remove("."), "modpack error: invalid datapack name");
    CHECK(world.names() == "a (off)|folder|");
    remove("a.zip.disabled");
    remove("folder");
    // Removing what is not there is no error.
    remove("gone");
    CHECK(world.names() == "");
    CHECK(base::read_file(world.index) == R"({
  "worlds": {
    "w": [
      {
        "source": "modrinth",
        "project_id": "P",
        "version_id": "",
        "filename": "b.zip"
      }
    ]
  }
})");
}

TEST_CASE("a copy that the player edited is no provider's, wherever it lies") {
    const World world;
    // The digest of the text that the installed copy gets below; the text "edited" does not match
    // it.
    const std::string sha1 = base::hex_digest(base::DigestKind::sha1, "as it came");
    const std::string record =
        R"({"worlds":{"w":[{"source":"modrinth","project_id":"P","filename":"a.zip","title":"A",)"
        R"("sha1":")" +
        sha1 + R"("}]}})";
    // Runs with the installed copy on and the edited one off, then the other way round, as the
    // plain name must not outweigh the digest.
    for (const bool is_on : {true, false}) {
        const std::string installed = is_on ? "a.zip" : "a.zip.disabled", edited = is_on ? "a.zip.disabled" : "a.zip";
        CAPTURE(installed);
        base::replace_file(world.index, record);
        world.write(installed, "as it came");
        world.write(edited, "edited");
        for (const DatapackInfo& one : list_datapacks(world.saves, world.index, "w"))
            CHECK(one.source.has_value() == (one.filename == installed));
        remove_datapack(world.saves, "w", edited, world.index);
        // The entry has to survive the removal of the edited copy, and goes with the installed one
        // below.
        CHECK(list_datapacks(world.saves, world.index, "w").at(0).source);
        remove_datapack(world.saves, "w", installed, world.index);
        CHECK(load_record<DatapackIndex>(world.index).worlds["w"].empty());
    }
}
