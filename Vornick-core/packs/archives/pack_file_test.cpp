#include "Vornick-core/packs/archives/pack_file.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "base/file.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("what kind of pack a file is") {
    const base::PrivateFolder folder(base::fs::temp_directory_path());
    const base::fs::path file = folder.path() / "pack.zip";
    const PackFileKind mrpack{"mrpack", "modrinth"};
    const struct {
        std::vector<std::string> names;
        PackFileKind kind;
    } cases[] = {
        {{"My Pack/pack.toml", "manifest.json"}, {"packwiz"}},
        {{"a/pack.toml", "a/unsup.toml", "a/old/pack.toml"}, {"packwiz", {}, true}},
        {{"modrinth.index.json", "manifest.json"}, mrpack},
        {{"manifest.json", "unsup.toml"}, {"curseforge", "curseforge"}},
        {{"manifest.json", "overrides/old/pack.toml"}, {"curseforge", "curseforge"}},
        {{"pack-main/manifest.json", "pack-main/overrides/a/manifest.json"}, {"curseforge", "curseforge"}},
    };
    for (const auto& c : cases) {
        std::vector<std::pair<std::string, std::string>> entries;
        for (const std::string& name : c.names) entries.emplace_back(name, "");
        base::replace_file(file, testing::make_zip(entries));
        CHECK(detect_pack_file(file) == c.kind);
    }
    CHECK(detect_pack_file("/nowhere/Pack.MRPACK") == mrpack);

    base::replace_file(file, testing::make_zip({{"Pack.toml", ""}, {"../pack.toml", ""}}));
    CHECK_THROWS_WITH_AS(detect_pack_file(file),
                         "modpack error: unrecognized pack file (expected a packwiz, CurseForge, or Modrinth pack)",
                         ModpackError);
    base::replace_file(file, testing::make_zip({{"packs/1.20/pack.toml", ""}, {"packs/new/1.21/pack.toml", ""}}));
    CHECK_THROWS_WITH_AS(detect_pack_file(file),
                         "modpack error: the file holds several packs: packs/1.20/, packs/new/1.21/. Put the folder of "
                         "the one that you want into a ZIP of its own, and open that",
                         ModpackError);
    base::replace_file(file, "text");
    CHECK_THROWS_AS(detect_pack_file(file), BadPackFile);
    CHECK_THROWS_AS(PackArchive(file, packwiz::Source::modrinth), BadPackFile);
    CHECK_THROWS_AS(detect_pack_file(folder.path() / "missing.zip"), IoError);
}
