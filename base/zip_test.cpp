#include "base/zip.h"

#include "base/file.h"

#include <doctest/doctest.h>

#include <archive.h>
#include <archive_entry.h>

TEST_CASE("a zip archive's files are listed and read by name") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const auto file = folder.path() / "a.jar";
    const std::string large(300'000, 'x');

    archive* out = archive_write_new();
    archive_write_set_format_zip(out);
    REQUIRE(archive_write_open_filename(out, file.c_str()) == ARCHIVE_OK);
    for (const auto& [name, text] :
         {std::pair<std::string, std::string>{"folder/", ""}, {"folder/a", large}, {"b", ""}}) {
        archive_entry* entry = archive_entry_new();
        archive_entry_set_pathname(entry, name.c_str());
        archive_entry_set_filetype(entry, name.ends_with('/') ? AE_IFDIR : AE_IFREG);
        archive_entry_set_perm(entry, 0644);
        archive_entry_set_size(entry, static_cast<la_int64_t>(text.size()));
        archive_write_header(out, entry);
        archive_write_data(out, text.data(), text.size());
        archive_entry_free(entry);
    }
    archive_write_free(out);

    const base::ZipFile zip(file);
    REQUIRE(zip.entries().size() == 2);
    CHECK(zip.entries()[0].name == "folder/a");
    CHECK(zip.entries()[0].size == large.size());
    CHECK(zip.read("folder/a") == large);
    CHECK(zip.read("b") == "");
    CHECK(!zip.read("c"));

    const std::string bytes = base::read_file(file);
    base::replace_file(file, bytes.substr(0, bytes.size() / 2));
    CHECK_THROWS_AS(base::ZipFile{file}, base::ZipError);
    CHECK_THROWS_AS(base::ZipFile{folder.path() / "missing"}, base::ZipError);
}
