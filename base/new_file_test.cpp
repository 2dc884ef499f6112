#include "base/new_file.h"

#include <doctest/doctest.h>

using namespace base;

TEST_CASE("a new file takes a free name, and none before it is complete") {
    const PrivateFolder folder(fs::temp_directory_path());
    const auto write = [&](const std::string& name, std::string_view bytes) {
        NewFile file(folder.path() / name);
        file.write(bytes);
        return file.commit().filename().string();
    };
    CHECK(write("My.World.zip", "1") == "My.World.zip");
    CHECK(write("My.World.zip", "2") == "My.World (2).zip");
    CHECK(write("My.World.zip", "3") == "My.World (3).zip");
    CHECK(write("none", "4") == "none");
    CHECK(write("none", "5") == "none (2)");
    CHECK(read_file(folder.path() / "My.World.zip") == "1");
    CHECK(read_file(folder.path() / "My.World (3).zip") == "3");

    NewFile(folder.path() / "given up").write("half");
    CHECK(std::distance(fs::directory_iterator(folder.path()), {}) == 5);
    CHECK_THROWS_AS(NewFile(folder.path() / "no folder" / "file"), FileError);
}

TEST_CASE("renaming does not replace") {
    const PrivateFolder folder(fs::temp_directory_path());
    replace_file(folder.path() / "a", "a");
    replace_file(folder.path() / "b", "b");
    CHECK(!rename_if_free(folder.path() / "a", folder.path() / "b"));
    CHECK(read_file(folder.path() / "b") == "b");
    CHECK(rename_if_free(folder.path() / "a", folder.path() / "c"));
    CHECK_THROWS_AS(rename_if_free(folder.path() / "a", folder.path() / "c"), FileError);
}
