#include "base/trash.h"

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
    CHECK(base::read_file(trash / "info/My world.trashinfo").find("/My%20world\n") != std::string::npos);
    CHECK_FALSE(base::move_to_trash(world));
}
