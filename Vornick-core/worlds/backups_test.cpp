/*
 * Checks backups on real files: worlds are written below a temporary folder, packed, and then
 * unpacked or counted. The cases cover what goes into an archive, that a failed or cancelled
 * backup leaves no file, and how the list is filtered and sorted.
 */
#include "Vornick-core/worlds/backups.h"

#include "Vornick-core/error.h"
#include "base/archive.h"
#include "base/cancelled.h"
#include "base/file.h"

#include <doctest/doctest.h>

#include <regex>
#include <thread>

#include <sys/stat.h>
#include <unistd.h>

using namespace Vornick_core;
using namespace Vornick_core::saves;

namespace {

// The members are built from top to bottom, each path from the one before, so their order matters.
struct Instance {
    base::PrivateFolder folder{fs::temp_directory_path()};
    const Paths paths{folder.path()};
    const fs::path saves = paths.instance_saves_dir("i"), backups = paths.instance_game_dir("i") / "backups";

    void write(const fs::path& name, std::string_view bytes) const {
        base::create_folders((saves / name).parent_path());
        base::replace_file(saves / name, bytes);
    }
};

// A folder that is missing counts as empty, since the iterator is then at its end from the start.
std::size_t entries(const fs::path& folder) {
    std::error_code none;
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder, none), {}));
}

}  // namespace

TEST_CASE("a backup unpacks to the same world") {
    const Instance in;
    const std::string region(3'000'000, 'r');
    in.write("New Wörld \U0001F30D/level.dat", "level");
    in.write("New Wörld \U0001F30D/region/r.0.0.mca", region);
    in.write("New Wörld \U0001F30D/session.lock", "\u2603");
    in.write("New Wörld \U0001F30D/old \xE9.txt", "");  // a name that is not UTF-8
    fs::create_symlink("/etc/passwd", in.saves / "New Wörld \U0001F30D/link");
    fs::create_directory_symlink("/etc", in.saves / "New Wörld \U0001F30D/folder link");
    // A pipe must be left out by its type: opening it to read would wait for a writer that never
    // comes.
    REQUIRE(::mkfifo((in.saves / "New Wörld \U0001F30D/pipe").c_str(), 0600) == 0);

    const std::string first = backup_world(in.paths, "i", "New Wörld \U0001F30D");
    CHECK(std::regex_match(first, std::regex(".*_\\d{4}-\\d\\d-\\d\\d_\\d\\d-\\d\\d-\\d\\d\\.zip")));
    // Both usually fall into the same second and want the same name, so the second must not
    // replace the first.
    CHECK(backup_world(in.paths, "i", "New Wörld \U0001F30D") != first);
    CHECK(entries(in.backups) == 2);
    // 255 bytes is the usual limit for a file name on Linux. With the time and the ending it would
    // be 279, so the backup's name has to be cut.
    in.write(std::string(255, 'n') + "/level.dat", "");
    CHECK(backup_world(in.paths, "i", std::string(255, 'n')).starts_with("nnn"));

    const fs::path out = in.folder.path() / "out";
    base::unpack(in.backups / first, out);
    CHECK(base::read_file(out / "New Wörld \U0001F30D/region/r.0.0.mca") == region);
    CHECK(base::read_file(out / "New Wörld \U0001F30D/level.dat") == "level");
    // Seven entries were made: level.dat, region, session.lock and the old text are left, without
    // the two links and the pipe.
    CHECK(entries(out / "New Wörld \U0001F30D") == 4);
}

TEST_CASE("a backup is complete or not there") {
    const Instance in;
    CHECK_THROWS_WITH(backup_world(in.paths, "i", "none"), "modpack error: world not found");
    in.write("w/a", "a");
    // All of these lead to folders that exist, so a look at the disk would not refuse them; the
    // name itself must be checked.
    for (const char* name : {"", ".", "w/..", "../saves/w"})
        CHECK_THROWS_WITH(backup_world(in.paths, "i", name), "modpack error: invalid world folder");
    CHECK_FALSE(fs::exists(in.backups));

    std::stop_source cancelled;
    cancelled.request_stop();
    CHECK_THROWS_AS(backup_world(in.paths, "i", "w", cancelled.get_token()), base::Cancelled);
    CHECK(entries(in.backups) == 0);

    // In the middle of a file that takes much longer.
    fs::resize_file(in.saves / "w/a", std::uintmax_t(200) << 30);
    std::stop_source stop;
    const std::jthread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        stop.request_stop();
    });
    // There is just one file, and the check between files is already past when the stop comes. The
    // packing of a file must therefore look at the token too.
    CHECK_THROWS_AS(backup_world(in.paths, "i", "w", stop.get_token()), base::Cancelled);
    CHECK(entries(in.backups) == 0);
    // Small again, so that the next backup does not read 200 GiB.
    fs::resize_file(in.saves / "w/a", 1);

    if (::geteuid() != 0) {  // who may read everything
        // A file that is there but cannot be read must fail the backup, unlike one that has
        // vanished.
        fs::permissions(in.saves / "w/a", fs::perms::none);
        CHECK_THROWS_WITH(backup_world(in.paths, "i", "w"),
                          ("i/o error on " + (in.saves / "w/a").string() + ": Permission denied").c_str());
        CHECK(entries(in.backups) == 0);
    }
}

TEST_CASE("backups of all worlds are listed, the newest first") {
    const Instance in;
    CHECK(list_backups(in.paths, "i").empty());
    base::create_folders(in.backups);
    for (const char* name : {"OLD.ZIP", "new.zip", "c.zip.bak"}) base::replace_file(in.backups / name, "123");
    // Set back by an hour, so the order does not depend on how quickly the two were written.
    fs::last_write_time(in.backups / "OLD.ZIP", fs::file_time_type::clock::now() - std::chrono::hours(1));
    const auto backups = list_backups(in.paths, "i");
    REQUIRE(backups.size() == 2);
    CHECK(backups[0].filename == "new.zip");
    CHECK(backups[1].filename == "OLD.ZIP");
    CHECK(backups[1].size_bytes == 3);
    CHECK(backups[0].modified > backups[1].modified);
}
