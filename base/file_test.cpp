#include "base/file.h"

#include <doctest/doctest.h>

#include <sys/stat.h>

namespace {

using namespace base;

std::size_t entries(const fs::path& folder) {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder), {}));
}

mode_t mode_of(const fs::path& path) {
    struct stat status = {};
    REQUIRE(::stat(path.c_str(), &status) == 0);
    return status.st_mode & 07777;
}

TEST_CASE("a file is replaced as a whole or not at all") {
    const PrivateFolder folder(fs::temp_directory_path());
    const fs::path target = folder.path() / "settings.json";
    replace_file(target, "old", 0600);
    const fs::path hard_link = folder.path() / "seen by a running game";
    fs::create_hard_link(target, hard_link);
    {
        PendingFile pending(target);
        pending.write("half");
        CHECK(read_file(target) == "old");
    }
    CHECK(read_file(target) == "old");
    CHECK(entries(folder.path()) == 2);
    CHECK(mode_of(target) == 0600);

    const std::string large(300'000, 'x');
    PendingFile first(target);
    PendingFile moved(std::move(first));
    moved.write(large);
    moved.commit(Flush::no);
    CHECK(read_file(target) == large);
    CHECK(read_file(hard_link) == "old");
    CHECK(entries(folder.path()) == 2);
}

TEST_CASE("what a killed run left behind can be removed") {
    const PrivateFolder folder(fs::temp_directory_path());
    for (const char* name : {".0123456789abcdef-12.part", ".config.part", "a.part", ".0123-1.part"})
        replace_file(folder.path() / name, "");
    PendingFile of_this_run(folder.path() / "file");
    remove_leftovers(folder.path());
    remove_leftovers(folder.path() / "none");
    CHECK(entries(folder.path()) == 4);
    CHECK(!fs::exists(folder.path() / ".0123456789abcdef-12.part"));
    of_this_run.commit_as(folder.path() / "another", Flush::no);
    CHECK(fs::exists(folder.path() / "another"));
}

TEST_CASE("only a missing file reads as absent") {
    const PrivateFolder folder(fs::temp_directory_path());
    CHECK(mode_of(folder.path()) == 0700);
    CHECK(!read_file_if_present(folder.path() / "none"));
    CHECK_THROWS_WITH_AS(read_file(folder.path() / "none"), "No such file or directory", FileError);
    CHECK_THROWS_WITH_AS(read_file_if_present(folder.path()), "Is a directory", FileError);
    CHECK(!read_file("/proc/self/status").empty());
    try {
        replace_file(folder.path() / "no folder" / "file", "");
        FAIL("written without a folder");
    } catch (const FileError& error) { CHECK(error.path() == folder.path() / "no folder" / "file"); }
}

TEST_CASE("damaged files are set aside under free names") {
    const PrivateFolder folder(fs::temp_directory_path());
    const fs::path file = folder.path() / "skins.json";
    replace_file(file, "first");
    const fs::path first = set_aside(file);
    replace_file(file, "second");
    const fs::path second = set_aside(file);
    CHECK(!fs::exists(file));
    CHECK(read_file(first) == "first");
    CHECK(read_file(second) == "second");
    CHECK_THROWS_AS(set_aside(file), FileError);
}

TEST_CASE("a private folder goes with all it holds") {
    fs::path path;
    {
        const PrivateFolder folder(fs::temp_directory_path());
        path = folder.path();
        create_folders(path / "a" / "b");
        create_folders(path / "a" / "b");
        replace_file(path / "a" / "b" / "file", "");
        CHECK_THROWS_AS(create_folders(path / "a" / "b" / "file" / "c"), FileError);
    }
    CHECK(!fs::exists(path));
}

}  // namespace
