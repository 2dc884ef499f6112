/*
 * Checks the names that exports get and that writing a document keeps to its folder and to a free
 * name.
 */
#include "Vornick-core/export/export_file.h"

#include "base/file.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("exports are named so that every system takes them") {
    const auto stem = [](const char* name) { return export_stem(name, "none"); };
    CHECK(stem("My World (old)") == "My-World--old");
    CHECK(stem("Ω Base #2") == "Ω-Base--2");
    CHECK(stem("__x__") == "x");
    // The virama is neither alphabetic nor a number, so it becomes "-", while vowel signs count as
    // alphabetic and stay. The Arabic digit stays too.
    CHECK(stem("हिन्दी ٣") == "हिन-दी-٣");
    CHECK(stem("!?") == "none");
    // 300 bytes go in, and longest_stem cuts them to 200.
    CHECK(stem(std::string(300, 'x').c_str()).size() == 200);
}

TEST_CASE("a document never takes another one's place, nor leaves its folder") {
    const base::PrivateFolder folder{fs::temp_directory_path()};
    const Paths paths(folder.path());
    // The name tries to climb out of the folder; its dots and slash become leading dashes, which
    // are trimmed, and "A-b" is left.
    const auto write = [&](const char* extension) { return write_export_file(paths, "../A b", extension, "text"); };
    const fs::path first = write("md");
    const fs::path second = write("md");
    CHECK(first.parent_path() == export_folder(paths));
    CHECK(first.filename() == "A-b.md");
    CHECK(second.filename() == "A-b (1).md");
    CHECK(base::read_file(first) == "text");
    CHECK_THROWS_WITH(write("x/../../y"), "modpack error: unsafe file extension");
    // The export folder may be the user's real downloads and not the temporary folder, so the test
    // clears up by itself.
    fs::remove(first);
    fs::remove(second);
}
