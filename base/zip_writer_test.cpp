/*
 * Writes archives with ZipWriter and reads them back with ZipFile, unpack() and Python. The cases
 * cover what depends on size or order: more than one buffer of content, gaps of zeros, more than
 * 65535 files, content that shrinks extremely well, and failures between files.
 */
#include "base/zip_writer.h"

#include "base/archive.h"
#include "base/digest.h"
#include "base/file.h"
#include "base/process.h"
#include "base/zip.h"

#include <doctest/doctest.h>

using base::ArchiveError;
using base::ZipWriter;

TEST_CASE("files added to a zip archive, from memory or disk, are read again") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    // Longer than the 256 KiB buffer of add_file(), so it takes several rounds; the different end
    // would show a lost last piece.
    const std::string large = std::string(700'000, 'x') + "end";
    base::replace_file(folder.path() / "large", large);
    base::PendingFile file(folder.path() / "a.zip");
    ZipWriter writer([&](std::string_view bytes) { file.write(bytes); });
    writer.add("mods/Ä 🎮.txt", "text");
    // The failure comes before the entry's header is put, so the files after it still make a whole
    // archive with four entries.
    CHECK_THROWS_AS(writer.add_file("missing", folder.path() / "missing"), base::FileError);
    writer.add_file("large", folder.path() / "large");
    writer.add("empty", "");
    std::string region;
    // Sizes 1, 3, 9 up to 59049, each as random bytes, a run of 0 to 49 zeros, an "x" and a long
    // run of zeros. That gives gaps below and above the shortest one that is compressed, some
    // across the borders between reads.
    for (std::size_t size = 1; size < 100'000; size *= 3)
        region += base::random_bytes(size) + std::string(size % 50, '\0') + "x" + std::string(size, '\0');
    base::replace_file(folder.path() / "region", region);
    writer.add_file("region", folder.path() / "region", {}, ZipWriter::Packing::gaps);
    writer.finish();
    file.commit(base::Flush::no);

    const base::ZipFile zip(folder.path() / "a.zip");
    REQUIRE(zip.entries().size() == 4);
    CHECK(zip.read("mods/Ä 🎮.txt") == "text");
    CHECK(zip.read("large") == large);
    CHECK(zip.read("empty") == "");
    CHECK(zip.read("region") == region);
    // The random half of the region, some 88 KB, cannot shrink, so this holds only if the zeros
    // nearly vanish.
    CHECK(std::filesystem::file_size(folder.path() / "a.zip") < region.size() / 2 + 10'000);

    // Other people's programs read it, too.
    CHECK(base::run({{"python3", "-m", "zipfile", "-t", folder.path() / "a.zip"}}).out == "Done testing\n");
}

TEST_CASE("a zip archive's names are in UTF-8 by its own word, and an empty one is whole") {
    std::string bytes;
    const auto append = [&](std::string_view more) { bytes += more; };
    {
        ZipWriter writer(append);
        writer.add("ä", "");
        writer.finish();
    }
    // The flags stand at bytes 6 and 7, the lower one first, so bit 11 is bit 3 of byte 7.
    CHECK((bytes.at(7) & 0x08) != 0);  // bit 11 of the flags
    bytes.clear();
    ZipWriter(append).finish();
    // Without files there is no directory, and the end record alone has 22 bytes.
    CHECK(bytes.size() == 22);
    bytes.clear();
    { ZipWriter abandoned(append); }
    // A writer dropped without finish() hands nothing to its sink.
    CHECK(bytes.empty());
}

TEST_CASE("a zip archive refuses a second file of the same name, and passes on what its sink throws") {
    ZipWriter writer([](std::string_view) { throw std::runtime_error("disk full"); });
    // Does not throw yet: so few bytes wait in the writer, and the sink is first called in
    // finish().
    writer.add("a", "");
    CHECK_THROWS_AS(writer.add("a", ""), ArchiveError);
    CHECK_THROWS_WITH(writer.finish(), "disk full");
}

TEST_CASE("a zip archive of more files than the old format knows, and of what does not get smaller, is read again") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    // Random bytes have hardly a run of zeros, so they go out as plain blocks, ten of them for
    // 600000 bytes.
    const std::string jar = base::random_bytes(600'000);
    base::replace_file(folder.path() / "a.jar", jar);
    base::PendingFile file(folder.path() / "a.zip");
    ZipWriter writer([&](std::string_view bytes) { file.write(bytes); });
    writer.add_file("a.jar", folder.path() / "a.jar", {}, ZipWriter::Packing::gaps);
    // Together with the jar 70001 files, more than the 16 bits of the old end record can count.
    for (int i = 0; i < 70'000; ++i) writer.add(std::to_string(i), "x");
    writer.finish();
    file.commit(base::Flush::no);

    const base::ZipFile zip(folder.path() / "a.zip");
    CHECK(zip.entries().size() == 70'001);
    CHECK(zip.read("a.jar") == jar);
    CHECK(zip.read("69999") == "x");
}

TEST_CASE("an archive of a long and very repetitive file is not refused") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string part(1 << 20, 'x');
    base::PendingFile file(folder.path() / "a.zip"), log(folder.path() / "log");
    // 150 MiB of one letter would deflate to a few hundred KB, so write() has to store some of it
    // plainly to keep the archive in proportion.
    for (int i = 0; i < 150; ++i) log.write(part);
    log.commit(base::Flush::no);
    ZipWriter writer([&](std::string_view bytes) { file.write(bytes); });
    writer.add_file("log", folder.path() / "log");
    writer.finish();
    file.commit(base::Flush::no);
    // The limit shows that most of the content is still compressed; unpack() then has to accept
    // the result.
    CHECK(std::filesystem::file_size(folder.path() / "a.zip") < 5 << 20);
    base::unpack(folder.path() / "a.zip", folder.path() / "out");
    CHECK(base::file_digest(base::DigestKind::sha1, folder.path() / "out/log") ==
          base::file_digest(base::DigestKind::sha1, folder.path() / "log"));
}
