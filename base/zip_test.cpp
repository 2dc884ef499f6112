/*
 * Builds a small archive, reads it through ZipFile, then tries a damaged and a missing one.
 */
#include "base/zip.h"

#include "base/file.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

TEST_CASE("a zip archive's files are listed and read by name") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const auto file = folder.path() / "a.jar";
    const std::string large(300'000, 'x');
    const std::string bytes = testing::make_zip({{"folder/", ""}, {"folder/a", large}, {"b", ""}});
    base::replace_file(file, bytes);

    const base::ZipFile zip(file);
    // Two of three: the entry "folder/" ends in a slash and is not listed.
    REQUIRE(zip.entries().size() == 2);
    CHECK(zip.entries()[0].name == "folder/a");
    CHECK(zip.entries()[0].size == large.size());
    CHECK(zip.read("folder/a") == large);
    CHECK(zip.read("b") == "");
    CHECK(!zip.read("c"));

    // The first half lacks the end record, without which the constructor finds no directory.
    base::replace_file(file, bytes.substr(0, bytes.size() / 2));
    CHECK_THROWS_AS(base::ZipFile{file}, base::ZipError);
    CHECK_THROWS_AS(base::ZipFile{folder.path() / "missing"}, base::ZipError);
}
