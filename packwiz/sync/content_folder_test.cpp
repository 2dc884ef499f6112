/*
 * Tries ContentFolder on real files in temporary folders, and PackFiles where the two have to
 * agree on names. The cases cover which paths are accepted, how switching and stepping aside treat
 * files already there, whose file is whose, what removal spares, and that turns exclude each
 * other. Tables of cases are used where many inputs share one check.
 */
#include "packwiz/sync/content_folder.h"

#include "base/cancelled.h"
#include "base/names.h"
#include "packwiz/sync/pack_files.h"

#include <doctest/doctest.h>

#include <map>
#include <thread>

namespace {

using namespace packwiz;
namespace fs = base::fs;

TEST_CASE("paths that records may name") {
    // "..c" is an ordinary name, as only a whole ".." leads upwards. The last path gives its
    // length of 8 because a plain literal would end at the zero byte and be read as "mods/a",
    // which is accepted.
    const struct {
        std::string_view path;
        bool accepted;
    } cases[] = {
        {"mods/a.jar", true},
        {"options.txt", true},
        {"config/a:b/..c", true},
        {"../a", false},
        {"/etc/passwd", false},
        {"a/../../b", false},
        {"..\\a", false},
        {"mods\\a.jar", false},
        {"C:/a", false},
        {"", false},
        {".", false},
        {"./a", false},
        {"mods//a.jar", false},
        {"mods/", false},
        {"mods/./a.jar", false},
        {"mods/..", false},
        {{"mods/a\0b", 8}, false},
    };
    const base::PrivateFolder folder(fs::temp_directory_path());
    const ContentFolder content(folder.path());
    for (const auto& c : cases) {
        CAPTURE(c.path);
        CHECK(ContentFolder::accepts(c.path) == c.accepted);
        if (c.accepted) CHECK(content.plain(c.path) == folder.path() / c.path);
        else CHECK_THROWS_AS(content.plain(c.path), base::UnsafePath);
    }
}

TEST_CASE("a pack's switched-off file and the player's own do not get in each other's way") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const ContentFolder content(folder.path());
    const fs::path file = folder.path() / "a.jar", off = folder.path() / "a.jar.disabled";
    CHECK(!content.switch_off("a.jar"));
    base::replace_file(file, "pack");
    CHECK(content.switch_off("a.jar"));

    // The pack's file is off and the player puts one of the same name in its place. Switching off
    // again must refuse, or the pack's copy would be overwritten.
    base::replace_file(file, "own");
    CHECK(!content.switch_off("a.jar"));
    CHECK(base::read_file(off) == "pack");
    CHECK(base::read_file(file) == "own");

    // Switching on replaces the player's file, and the second call finds nothing left to switch
    // on.
    CHECK(content.switch_on("a.jar"));
    CHECK(!content.switch_on("a.jar"));
    CHECK(base::read_file(file) == "pack");
}

TEST_CASE("a file steps aside under a free name that nobody loads") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const ContentFolder content(folder.path());
    // "1" gets the bare ending, "2" finds that taken and becomes (2), and "3" becomes (3).
    for (const char* text : {"1", "2", "3"}) {
        base::replace_file(folder.path() / "a-1.2.jar", text);
        content.step_aside("a-1.2.jar");
    }
    // Now "1", which is off already, has to move again. (2) and (3) are taken, so it becomes (4),
    // and the name with the bare ending is free.
    content.step_aside("a-1.2.jar.disabled");
    std::map<std::string, std::string> files;
    for (const auto& file : fs::directory_iterator(folder.path()))
        files[file.path().filename()] = base::read_file(file.path());
    CHECK(files == std::map<std::string, std::string>{{"a-1.2 (4).jar.disabled", "1"},
                                                      {"a-1.2 (2).jar.disabled", "2"},
                                                      {"a-1.2 (3).jar.disabled", "3"}});
}

// The pack's record always lists a.jar. If the player has no record of that name, the plain file
// is the pack's and the switched-off one counts only without it. If the player has one, the plain
// file is theirs and only the switched-off one can be the pack's.
TEST_CASE("whose a file is") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const ContentFolder content(folder.path());
    Manifest record;
    record.files = {{"a.jar", {}}};
    const struct {
        std::string_view there;  // "p": in plain, "d": switched off
        bool is_own;             // on the player's record
        std::optional<std::string> of_pack;
    } cases[] = {
        {"p", false, "a.jar"},          {"d", false, "a.jar.disabled"}, {"pd", false, "a.jar"},
        {"", false, std::nullopt},      {"p", true, std::nullopt},      {"d", true, "a.jar.disabled"},
        {"pd", true, "a.jar.disabled"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.there);
        for (const std::string name : {"a.jar", "a.jar.disabled"}) {
            // Each name is removed first, so that no file of the previous case is left over.
            fs::remove(folder.path() / name);
            if (c.there.find(name == "a.jar" ? 'p' : 'd') != c.there.npos) base::replace_file(folder.path() / name, "");
        }
        const UserContent own{c.is_own ? std::vector<UserItem>{{.path = "a.jar"}} : std::vector<UserItem>()};
        CHECK(PackFiles(record, own).find(content, "a.jar") == c.of_pack);
        // With an empty pack record nothing is the pack's, whatever lies in the folder.
        CHECK(!PackFiles(Manifest(), own).find(content, "a.jar"));
    }
}

TEST_CASE("only files are removed") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    fs::create_directory(folder.path() / "saves");
    fs::create_symlink(folder.path() / "saves", folder.path() / "link");
    // The folder stays, yet the answer is true, since it says that no file is left under the name.
    CHECK(ContentFolder::remove(folder.path() / "saves"));
    CHECK(ContentFolder::remove(folder.path() / "none"));
    CHECK(ContentFolder::remove(folder.path() / "link"));
    CHECK(fs::exists(folder.path() / "saves"));
    // Asks about the link itself, not about the folder it leads to.
    CHECK(!fs::exists(fs::symlink_status(folder.path() / "link")));
}

TEST_CASE("content is changed by one at a time") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    // A plain int without a lock of its own: only the turn keeps increments from getting lost, so
    // 8 threads with 100 rounds each must give exactly 800.
    int content = 0;
    {
        // The threads are joined at the end of this block, before the count is read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([&] {
                for (int round = 0; round < 100; ++round) {
                    const ContentFolder turn(folder.path());
                    ++content;
                }
            });
        }
    }
    CHECK(content == 800);
    // This turn stays held, so the next one could not be had by waiting. With the stop already
    // requested, the constructor has to throw instead.
    const ContentFolder turn(folder.path());
    std::stop_source stop;
    stop.request_stop();
    CHECK_THROWS_AS(ContentFolder(folder.path(), stop.get_token()), base::Cancelled);
}

}  // namespace
