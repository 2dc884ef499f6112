/*
 * Moves real files to the trash of whoever runs the tests, and tries a folder in memory for the
 * case where that fails.
 */
#include "base/trash.h"

#include "base/error.h"
#include "base/file.h"

#include <doctest/doctest.h>

#include <cstdlib>

TEST_CASE("what goes to the trash can be brought back") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const auto world = folder.path() / "My world";
    base::create_folders(world);
    base::replace_file(world / "level.dat", "seed");
    const base::fs::path trash = base::fs::path(std::getenv("HOME")) / ".local/share/Trash";

    CHECK(base::move_to_trash(world));
    CHECK_FALSE(base::fs::exists(world));
    CHECK(base::read_file(trash / "files/My world/level.dat") == "seed");
    // The record beside the trashed folder holds its old path with the space as %20; the line
    // break shows that the path ends there.
    CHECK(base::read_file(trash / "info/My world.trashinfo").find("/My%20world\n") != std::string::npos);
    CHECK_FALSE(base::move_to_trash(world));
}

TEST_CASE("what cannot go to the trash stays, unless it may be deleted for good") {
    const base::fs::path in_memory = "/dev/shm";  // has no trash
    if (!base::fs::exists(in_memory)) return;
    const base::PrivateFolder folder(in_memory);
    const auto file = folder.path() / "world";
    base::replace_file(file, "seed");
    try {
        base::move_to_trash(file, base::Removal::to_trash);
        // FAIL throws a type of doctest's own, so the handler below does not take it for the
        // expected Error.
        FAIL("it went to the trash");
    } catch (const base::Error& error) { CHECK(error.code() == "no-trash"); }
    CHECK(base::read_file(file) == "seed");
    CHECK_FALSE(base::move_to_trash(file));
    // A missing file is no failure, so even `Removal::to_trash` returns false and does not throw.
    CHECK_FALSE(base::move_to_trash(folder.path() / "gone", base::Removal::to_trash));
}
