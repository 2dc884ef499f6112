#include "base/zip_writer.h"

#include "base/file.h"
#include "base/zip.h"

#include <doctest/doctest.h>

using base::ArchiveError;
using base::ZipWriter;

TEST_CASE("files added to a zip archive, from memory or disk, are read again") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string large = std::string(700'000, 'x') + "end";
    base::replace_file(folder.path() / "large", large);
    base::PendingFile file(folder.path() / "a.zip");
    ZipWriter writer([&](std::string_view bytes) { file.write(bytes); });
    writer.add("mods/Ä 🎮.txt", "text");
    CHECK_THROWS_AS(writer.add_file("missing", folder.path() / "missing"), base::FileError);
    writer.add_file("large", folder.path() / "large");
    writer.add("empty", "");
    writer.finish();
    file.commit(base::Flush::no);

    const base::ZipFile zip(folder.path() / "a.zip");
    REQUIRE(zip.entries().size() == 3);
    CHECK(zip.read("mods/Ä 🎮.txt") == "text");
    CHECK(zip.read("large") == large);
    CHECK(zip.read("empty") == "");
    CHECK(std::filesystem::file_size(folder.path() / "a.zip") < 10'000);
}

TEST_CASE("a zip archive's names are in UTF-8 by its own word, and an empty one is whole") {
    std::string bytes;
    const auto append = [&](std::string_view more) { bytes += more; };
    {
        ZipWriter writer(append);
        writer.add("ä", "");
        writer.finish();
    }
    CHECK((bytes.at(7) & 0x08) != 0);  // bit 11 of the flags
    bytes.clear();
    ZipWriter(append).finish();
    CHECK(bytes.size() == 22);
    bytes.clear();
    { ZipWriter abandoned(append); }
    CHECK(bytes.empty());
}

TEST_CASE("a zip archive refuses a second file of the same name, and passes on what its sink throws") {
    ZipWriter writer([](std::string_view) { throw std::runtime_error("disk full"); });
    writer.add("a", "");
    CHECK_THROWS_AS(writer.add("a", ""), ArchiveError);
    CHECK_THROWS_WITH(writer.finish(), "disk full");
}
