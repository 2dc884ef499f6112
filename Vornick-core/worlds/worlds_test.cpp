/*
 * Checks how worlds are listed, described and deleted, on real folders in a temporary place. A
 * test builds a Saves, which holds the saves of an instance "a", fills it with files as the game
 * or an accident would leave them, and calls list_worlds, world_icon or delete_world on it. Level
 * files are given as lines of text, one tag each, that testing::write_nbt turns into a file;
 * damaged ones are written as raw bytes. Each lookup through world() lists the folder anew, so a
 * test can change a file between two checks.
 */
#include "Vornick-core/worlds/worlds.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "testing/java_nbt.h"

#include <doctest/doctest.h>

#include <unistd.h>

using namespace Vornick_core;
using namespace Vornick_core::saves;
using namespace std::literals;

namespace {

// The members build on each other in the order they stand, paths from folder and path from paths,
// so they must not be reordered. The tests that delete have to name the instance "a" as well.
struct Saves {
    base::PrivateFolder folder{fs::temp_directory_path()};
    const Paths paths{folder.path()};
    const fs::path path = paths.instance_saves_dir("a");

    void write(const fs::path& name, std::string_view bytes = "") const {
        base::create_folders((path / name).parent_path());
        base::replace_file(path / name, bytes);
    }
    // As the game does; "gz" packs it.
    void write_level(const std::string& world, const std::vector<std::string>& data, const char* kind = "gz") const {
        base::create_folders(path / world);
        // A tag ahead of Data makes the reader skip something in the root first. The "end" added
        // below closes Data; compounds that a caller opens need an "end" of their own.
        std::vector<std::string> tags{"string Before=x", "compound Data"};
        tags.insert(tags.end(), data.begin(), data.end());
        tags.push_back("end");
        // The kind is passed on only as the ending of the file's name. So the file is made beside
        // the worlds, as level.gz or level.plain, and then moved into its world as level.dat.
        testing::write_nbt(path / (std::string("level.") + kind), tags);
        fs::rename(path / (std::string("level.") + kind), path / world / "level.dat");
    }
    WorldInfo world(const std::string& name) const {
        for (WorldInfo& world : list_worlds(path))
            if (world.folder == name) return std::move(world);
        throw std::runtime_error(name + " is not listed");
    }
};

}  // namespace

TEST_CASE("worlds are read from the files that the game writes") {
    const Saves saves;
    // The name tries UTF-16 units: d83c and df0d are a pair and become U+1F30D, while d800 has no
    // partner and becomes U+FFFD. A hardcore of 2 shows that it need not be 1 to count.
    saves.write_level("old",
                      {"string LevelName=Caf\\u00e9 \\ud83c\\udf0d\\u0000\\ud800!", "long LastPlayed=1700000000000",
                       "int GameType=1", "byte hardcore=2", "byte Difficulty=-1", "long RandomSeed=5",
                       "compound Version", "string Name=1.12.2", "int Id=1343", "end"},
                      "plain");
    // Two values stand in two places each: the player's mode 3 has to win over the world's 1, and
    // the seed in WorldGenSettings over RandomSeed. The player's mode is a long here, so the width
    // of a number must not matter.
    saves.write_level("new", {"string LevelName=", "long LastPlayed=1800000000000", "int GameType=1", "compound Player",
                              "long playerGameType=3", "end", "long RandomSeed=5", "compound WorldGenSettings",
                              "long seed=-4172144997902289642", "end"});
    saves.write("new/icon.png");
    saves.write("new/datapacks/one.zip", "1234");
    saves.write("new/datapacks/two/pack.mcmeta");
    saves.write("new/datapacks/.hidden");
    saves.write("no world/file");

    const auto worlds = list_worlds(saves.path);
    REQUIRE(worlds.size() == 2);
    CHECK(worlds[0].folder == "new");
    CHECK(worlds[0].name == "new");
    CHECK(worlds[0].icon);
    CHECK(worlds[0].game_mode == 3);
    CHECK(worlds[0].difficulty == -1);
    CHECK(worlds[0].datapack_count == 2);
    CHECK(worlds[0].size_bytes == fs::file_size(saves.path / "new/level.dat") + 4);
    // A double is exact for whole numbers only up to 2^53, about 9.0e15, and this seed is near
    // 4.2e18. Hence the same digits are wanted as text too.
    CHECK(json::to_text(worlds[0]).find(R"("seed":-4172144997902289642,)") != std::string::npos);
    CHECK(worlds[0].seed_text == "-4172144997902289642");

    // The s suffix keeps what follows the \0; a plain literal would end there in the comparison.
    CHECK(worlds[1].name == "Café \U0001F30D\0\uFFFD!"s);
    CHECK(worlds[1].last_played == 1700000000000);
    CHECK(worlds[1].game_mode == 1);
    CHECK(worlds[1].hardcore);
    CHECK(worlds[1].version_name == "1.12.2");
    CHECK(worlds[1].seed == 5);
    CHECK_FALSE(worlds[1].icon);
}

TEST_CASE("difficulty, hardcore and the player's mode are also found where newer games keep them") {
    const Saves saves;
    const std::string level[] = {"int GameType=0",
                                 "ints singleplayer_uuid=1,-1,0,305419896",
                                 "compound difficulty_settings",
                                 "string difficulty=hard",
                                 "byte hardcore=1",
                                 "end"};
    saves.write_level("w", {std::begin(level), std::end(level)});
    CHECK(saves.world("w").difficulty == 3);
    CHECK(saves.world("w").hardcore);
    CHECK(saves.world("w").game_mode == 0);  // the world's
    // The file name is the four ints of singleplayer_uuid in hexadecimal, joined and cut
    // 8-4-4-4-12: 1 is 00000001, -1 is ffffffff, 0 is 00000000 and 305419896 is 12345678.
    const fs::path player = saves.path / "w/players/data/00000001-ffff-ffff-0000-000012345678.dat";
    saves.write(player, "damaged");
    CHECK(saves.world("w").game_mode == 0);
    testing::write_nbt(player, {"int playerGameType=2"});
    CHECK(saves.world("w").game_mode == 2);
}

TEST_CASE("the seed is also found where newer games keep it") {
    const Saves saves;
    saves.write_level("w", {"string LevelName=Newest"});
    base::create_folders(saves.path / "w/data/minecraft");
    testing::write_nbt(saves.path / "w/data/minecraft/gz",
                       {"int DataVersion=4700", "compound data", "long seed=42", "end"});
    fs::rename(saves.path / "w/data/minecraft/gz", saves.path / "w/data/minecraft/world_gen_settings.dat");
    CHECK(saves.world("w").seed == 42);
}

TEST_CASE("a damaged level file costs its world only the details") {
    const Saves saves;
    saves.write_level("good", {"string LevelName=Good", "int GameType=0"});
    const std::string good = base::read_file(saves.path / "good/level.dat");
    saves.write("cut/level.dat", good.substr(0, good.size() / 2));
    saves.write("empty/level.dat");
    // GameType has the wrong type here, and the loop below expects the folder's name "wrong", not
    // "Wrong": the good tag before it is dropped too.
    saves.write_level("wrong", {"string LevelName=Wrong", "float GameType=1"});
    saves.write("folder/level.dat/file");
    // Each three bytes open one more compound with a name of length 0, and none is closed. A
    // reader that calls itself for each level would run out of stack. The length is passed because
    // the bytes hold zeros.
    std::string nested("\x0A\0\0", 3);
    for (int i = 0; i < 100'000; ++i) nested.append("\x0A\0\0", 3);
    saves.write("nested/level.dat", nested);

    CHECK(list_worlds(saves.path).size() == 6);
    CHECK(saves.world("good").name == "Good");
    for (const std::string name : {"cut", "empty", "wrong", "folder", "nested"}) {
        CAPTURE(name);
        CHECK(saves.world(name).name == name);
        CHECK(saves.world(name).game_mode == -1);
        CHECK(saves.world(name).seed == std::nullopt);
    }
}

TEST_CASE("deleting a world never touches another") {
    const Saves saves;
    saves.write("a/level.dat");
    saves.write("b c.d/level.dat");
    saves.write("file");
    base::create_folders(saves.folder.path() / "outside/kept");
    fs::create_directory_symlink(saves.folder.path() / "outside", saves.path / "link");
    // Some of these would lead to the existing world "a" and are refused all the same. Without its
    // s suffix the last would end at the zero and be plain "a", a valid name whose world would be
    // deleted.
    for (const std::string& name : {""s, "."s, ".."s, "../saves/a"s, "a/"s, "a\\b"s, "a..b"s, "a\0b"s}) {
        CAPTURE(name);
        CHECK_THROWS_WITH_AS(delete_world(saves.paths, "a", name), "modpack error: invalid world folder", ModpackError);
        CHECK(world_icon(saves.path, name) == std::nullopt);
    }
    CHECK(list_worlds(saves.path).size() == 2);
    // Valid names that are no world must not throw: nothing happens to "file", and of "link" only
    // the link itself goes, not the folder it points to.
    delete_world(saves.paths, "a", "gone already");
    delete_world(saves.paths, "a", "file");
    delete_world(saves.paths, "a", "b c.d");
    delete_world(saves.paths, "a", "link");
    CHECK(list_worlds(saves.path).size() == 1);
    CHECK(fs::exists(saves.path / "file"));
    CHECK(fs::exists(saves.folder.path() / "outside/kept"));
    CHECK_FALSE(fs::exists(saves.path / "link"));
}

TEST_CASE("a world that cannot be deleted completely is gone all the same") {
    if (::geteuid() == 0) return;  // who may delete everything
    const Saves saves;
    saves.write("w/level.dat");
    saves.write("w/region/r");
    // Without write permission on region, the file in it cannot be removed, so deleting for good
    // has to stop half way.
    fs::permissions(saves.path / "w/region", fs::perms::owner_read | fs::perms::owner_exec);
    delete_world(saves.paths, "a", "w", base::Removal::for_good);
    CHECK(list_worlds(saves.path).empty());
    CHECK_FALSE(fs::exists(saves.path / "w"));
    // What could not be deleted is expected in removed_dir(). It gets its permissions back, as
    // nobody but root could empty it otherwise.
    for (const auto& left : fs::directory_iterator(saves.paths.removed_dir()))
        fs::permissions(left.path() / "region", fs::perms::owner_all);
}
