/*
 * Checks reading and unpacking of archives. Most of them are tar.gz files that make_tar writes
 * directly with libarchive, so that they can hold paths, links and kinds of entries that unpack
 * has to refuse. The zips are raw bytes or the output of a ZipWriter that is altered afterwards.
 * Tests of limits and names use Archive itself, the others go through unpack and look at the
 * folder it leaves. For a disk without links, the program starts itself again with a preloaded
 * library, and a test that is otherwise skipped does the unpacking there.
 */
#include "base/archive.h"

#include "base/cancelled.h"
#include "base/file.h"
#include "base/process.h"
#include "base/zip_writer.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <map>
#include <vector>

#include <archive.h>
#include <archive_entry.h>

using namespace base;
using Kind = ArchiveEntry::Kind;

namespace {

// A tar.gz with entries as an attacker would write them; a file's target is its content.
fs::path make_tar(const fs::path& folder, const std::vector<ArchiveEntry>& entries) {
    // The name is fixed, so a second call for the same folder replaces the first archive.
    const fs::path path = folder / "made.tar.gz";
    archive* out = archive_write_new();
    archive_write_set_format_pax_restricted(out);
    archive_write_add_filter_gzip(out);
    REQUIRE(archive_write_open_filename(out, path.c_str()) == ARCHIVE_OK);
    for (const ArchiveEntry& from : entries) {
        archive_entry* entry = archive_entry_new();
        archive_entry_set_pathname(entry, from.name.c_str());
        archive_entry_set_perm(entry, from.mode);
        // A hard link has no type of its own: it is a regular entry that gets a link target below.
        archive_entry_set_filetype(entry, from.kind == Kind::folder  ? AE_IFDIR
                                          : from.kind == Kind::link  ? AE_IFLNK
                                          : from.kind == Kind::other ? AE_IFIFO
                                                                     : AE_IFREG);
        if (from.kind == Kind::link) archive_entry_set_symlink(entry, from.target.c_str());
        if (from.kind == Kind::hard_link) archive_entry_set_hardlink(entry, from.target.c_str());
        // The header comes before the content and states its length, so the size must be set by
        // now. It is taken from target; the size field of the given entry is not used.
        if (from.kind == Kind::file) archive_entry_set_size(entry, static_cast<la_int64_t>(from.target.size()));
        REQUIRE(archive_write_header(out, entry) >= ARCHIVE_WARN);  // warns of names outside of ASCII
        if (from.kind == Kind::file) archive_write_data(out, from.target.data(), from.target.size());
        archive_entry_free(entry);
    }
    // This also closes the archive and writes out what is still buffered. Until then the file is
    // not complete.
    archive_write_free(out);
    return path;
}

}  // namespace

TEST_CASE("an archive is unpacked with modes and links") {
    const PrivateFolder folder(fs::temp_directory_path());
    // "./" is the root itself, which unpack passes over. The link LICENSE stands three folders
    // deep, in jre/legal/a, so its two ".." stay inside and lead to jre/lib.
    const fs::path tar = make_tar(folder.path(), {{"./", Kind::folder, 0755},
                                                  {"./jre/lib/größe", Kind::file, 0444, 0, "text"},
                                                  {"./jre/bin/java", Kind::file, 04755, 0, "#!"},
                                                  {"./jre/legal/a/LICENSE", Kind::link, 0777, 0, "../../lib/größe"},
                                                  {"./jre/current", Kind::link, 0777, 0, "lib"},
                                                  {"./jre/java", Kind::hard_link, 0755, 0, "./jre/bin/java"},
                                                  {"./jre/empty/", Kind::folder, 0500}});
    const fs::path out = folder.path() / "out";
    unpack(tar, out);
    CHECK(read_file(out / "jre/legal/a/LICENSE") == "text");
    CHECK(read_file(out / "jre/current/größe") == "text");
    // Equivalent means one and the same file, so a copy would not pass where the disk has hard
    // links.
    CHECK(fs::equivalent(out / "jre/java", out / "jre/bin/java"));
    CHECK(fs::is_directory(out / "jre/empty"));
    const fs::perms java = fs::status(out / "jre/bin/java").permissions();
    // unpack keeps mode & 0777 and adds 0600: 04755 becomes 0755, which leaves the owner all
    // rights and drops the set-uid bit.
    CHECK((java & fs::perms::owner_all) == fs::perms::owner_all);
    CHECK((java & fs::perms::set_uid) == fs::perms::none);

    std::stop_source stop;
    // The stop is requested beforehand, so unpack throws at the first entry, before it creates
    // anything.
    stop.request_stop();
    CHECK_THROWS_AS(unpack(tar, folder.path() / "other", stop.get_token()), Cancelled);
}

// Only the next test runs this, in a child process that sets both variables. They are needed,
// since a path cannot be made from the null that getenv gives for a missing one.
TEST_CASE("unpacks an archive for another test, on a disk without links" * doctest::skip()) {
    unpack(std::getenv("ARCHIVE"), std::getenv("DISK_FAULT_IN"));
}

TEST_CASE("where a disk has no links, there are copies of what they name") {
    const PrivateFolder folder(fs::temp_directory_path());
    // Links come before their targets and lead through other links: chain goes to
    // legal/base/LICENSE and from there to legal/LICENSE, and man/far passes through the link
    // man/current. The last four point to their own folder, to each other and to nothing.
    const fs::path tar = make_tar(folder.path(), {{"chain", Kind::link, 0777, 0, "legal/base/LICENSE"},
                                                  {"legal/base/LICENSE", Kind::link, 0777, 0, "../LICENSE"},
                                                  {"legal/LICENSE", Kind::file, 0644, 0, "text"},
                                                  {"man/current", Kind::link, 0777, 0, "../legal/"},
                                                  {"man/far", Kind::link, 0777, 0, "current/base/LICENSE"},
                                                  {"hard", Kind::hard_link, 0644, 0, "legal/LICENSE"},
                                                  {"man/itself", Kind::link, 0777, 0, "."},
                                                  {"circle/a", Kind::link, 0777, 0, "../circle/b"},
                                                  {"circle/b", Kind::link, 0777, 0, "a"},
                                                  {"gone", Kind::link, 0777, 0, "nothing"}});
    const fs::path out = folder.path() / "out";
    // LD_PRELOAD takes effect only when a program starts, hence the child. -ns lets skipped tests
    // run. The filter stops before the comma in the test's name, because doctest reads a comma as
    // the start of another filter. The ASAN option lets a build with that sanitizer start although
    // another library is loaded first.
    const Finished done = run({{"/proc/self/exe", "-ns", "-tc=unpacks an archive for another test*"},
                               {},
                               {{"LD_PRELOAD", DISK_FAULTS},
                                {"ASAN_OPTIONS", "verify_asan_link_order=0"},
                                {"ARCHIVE", tar},
                                {"DISK_FAULT", "links"},
                                {"DISK_FAULT_IN", out}}});
    REQUIRE_MESSAGE(done.code == 0, done.out);
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(out)) {
        CHECK(!entry.is_symlink());
        if (entry.is_regular_file()) files[entry.path().lexically_relative(out)] = read_file(entry);
    }
    const std::string text = "text";
    // No file comes of man/itself, circle/a, circle/b and gone, yet they do not make unpacking
    // fail. The map holds regular files only, so it would not show an empty folder.
    CHECK(files == std::map<std::string, std::string>{{"chain", text},
                                                      {"hard", text},
                                                      {"legal/LICENSE", text},
                                                      {"legal/base/LICENSE", text},
                                                      {"man/current/LICENSE", text},
                                                      {"man/current/base/LICENSE", text},
                                                      {"man/far", text}});
}

TEST_CASE("nothing is written outside of the folder") {
    const PrivateFolder folder(fs::temp_directory_path());
    const fs::path outside = folder.path() / "outside", out = folder.path() / "out";
    // The cases fail at different steps. Paths with ".." and absolute ones are refused by name.
    // a/link is one folder deep and goes up twice. In the pair with far, d/e/up is allowed alone,
    // as it ends at the root, but a ".." after it would leave the folder. The two with link and
    // link/x need the same place as a link and as a folder, in either order.
    const std::vector<ArchiveEntry> cases[] = {
        {{"../outside/x", Kind::file, 0644, 0, "x"}},
        {{"a/../../outside/x", Kind::file, 0644, 0, "x"}},
        {{(outside / "x").string(), Kind::file, 0644, 0, "x"}},
        {{"link", Kind::link, 0777, 0, outside.string()}},
        {{"a/link", Kind::link, 0777, 0, "../../outside"}},
        {{"d/e/up", Kind::link, 0777, 0, "../.."}, {"far", Kind::link, 0777, 0, "d/e/up/../outside"}},
        {{"link", Kind::link, 0777, 0, "other"}, {"link/x", Kind::file, 0644, 0, "x"}},
        {{"link/x", Kind::file, 0644, 0, "x"}, {"link", Kind::link, 0777, 0, "other"}},
        {{"hard", Kind::hard_link, 0644, 0, "../outside/secret"}},
        {{"pipe", Kind::other, 0644}},
    };
    for (const auto& entries : cases) {
        CAPTURE(entries[0].name);
        // A failed unpack leaves a part behind, which would otherwise be there for the next case.
        fs::remove_all(out);
        fs::create_directories(outside);
        replace_file(outside / "secret", "");
        CHECK_THROWS(unpack(make_tar(folder.path(), entries), out));
        // The one entry is secret itself. The count of its hard links is checked as well, since a
        // second name for it inside out would not show up here.
        CHECK(std::distance(fs::directory_iterator(outside), {}) == 1);
        CHECK(fs::hard_link_count(outside / "secret") == 1);
    }
}

TEST_CASE("what is no whole archive is an error") {
    const PrivateFolder folder(fs::temp_directory_path());
    const fs::path file = folder.path() / "file", out = folder.path() / "out";
    // The file does not exist yet: a missing archive gives the same error as a damaged one.
    CHECK_THROWS_AS(unpack(file, out), ArchiveError);
    for (const char* text : {"", "<html>not found</html>"}) {
        replace_file(file, text);
        CHECK_THROWS_AS(unpack(file, out), ArchiveError);
    }
    std::string large;
    // The digits hardly repeat, so they stay long when packed and half of the file ends within the
    // content, not in the header. The largest product, 49999 * 7919 = 395942081, fits an int.
    for (int i = 0; i < 50'000; ++i) large += std::to_string(i * 7919);
    const std::string whole = read_file(make_tar(folder.path(), {{"a", Kind::file, 0644, 0, large}}));
    replace_file(file, whole.substr(0, whole.size() / 2));
    CHECK_THROWS_AS(unpack(file, out), ArchiveError);

    // Without a format only zip is accepted, so the constructor already throws for a whole tar.gz.
    CHECK_THROWS_AS(Archive(folder.path() / "made.tar.gz"), ArchiveError);  // it is no zip
    Archive archive(folder.path() / "made.tar.gz", Archive::Format::any);
    REQUIRE(archive.next());
    CHECK_THROWS_WITH_AS(archive.read(1000), "a is too long", ArchiveError);
    replace_file(file, whole);
    // The limit is one byte less than the content. unpack lowers it with each piece and throws at
    // the one that no longer fits.
    CHECK_THROWS_WITH_AS(unpack(file, out, {}, large.size() - 1), "the archive holds too much", ArchiveError);
}

TEST_CASE("an archive cannot be full of names") {
    const PrivateFolder folder(fs::temp_directory_path());
    // The names come to 1500 * 100000 = 150 million bytes. most_content allows 64 MiB, about 67
    // million, plus 100 times the size of the file, so this file would have to be over 828 kB to
    // pass. Equal letters pack far smaller. No content is read: next() alone has to count the
    // names.
    const std::vector<ArchiveEntry> entries(1500, {std::string(100'000, 'x'), Kind::file, 0644});
    Archive archive(make_tar(folder.path(), entries), Archive::Format::any);
    const auto read_all = [&] {
        while (archive.next()) {}
    };
    CHECK_THROWS_WITH_AS(read_all(), "it holds far more than its size allows", ArchiveError);
}

TEST_CASE("a zip without files is an archive") {
    const PrivateFolder folder(fs::temp_directory_path());
    // The record that ends a zip is 22 bytes long: the signature and 18 more, which at zero say
    // that there are no entries and no comment.
    replace_file(folder.path() / "empty.zip", std::string("PK\5\6") + std::string(18, '\0'));
    CHECK(!Archive(folder.path() / "empty.zip").next());
}

TEST_CASE("names of a zip from before UTF-8") {
    // In the first name the bytes from 0x80 on come in pairs above 0xA0, so it is read as Chinese.
    // In the second, 0x82 is below that and a space follows, so code page 437 is used. The third
    // is valid UTF-8 and must stay as it is.
    const struct {
        std::string stored, name;
    } cases[] = {
        {"\xC9\xE8\xD6\xC3.txt", "设置.txt"},
        {"caf\x82 \x81.txt", "café ü.txt"},
        {"设置 é.txt", "设置 é.txt"},
    };
    const PrivateFolder folder(fs::temp_directory_path());
    for (const auto& c : cases) {
        std::string zip;
        ZipWriter writer([&](std::string_view bytes) { zip += bytes; });
        // It is as long as the stored name, so the lengths and offsets in the zip still hold after
        // the exchange.
        const std::string placeholder(c.stored.size(), '_');  // a ZipWriter writes UTF-8 alone
        writer.add(placeholder, "text");
        writer.finish();
        // The name stands both in the entry's own header and in the directory at the end, so all
        // places are replaced.
        for (std::size_t at; (at = zip.find(placeholder)) != zip.npos;) zip.replace(at, c.stored.size(), c.stored);
        // Bit 11 of the flags marks a name as UTF-8. It lies in the upper flag byte, at offset 7
        // of the entry's header and offset 9 of its record in the directory, which begins with
        // PK\1\2.
        zip[7] = zip[zip.find("PK\1\2") + 9] = 0;  // nothing is said of the encoding
        replace_file(folder.path() / "old.zip", zip);
        CHECK(Archive(folder.path() / "old.zip").next()->name == c.name);
    }
}
