/*
 * Builds lists of items, calls pack_entries and compares paths, documents and errors with exact
 * expectations; later cases read the results back through the signature check, the flavour
 * resolver, the installer and a zip reader. The helper embedded makes a real file in the shared
 * folder, while sodium and lamps are sources that are only described. Documents are held in memory
 * and embedded files lie on disk, so text_of works for the former alone.
 */
#include "packwiz/writer.h"

#include "base/file.h"
#include "base/zip.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/format/pack.h"
#include "packwiz/format/read.h"
#include "packwiz/sync/installer.h"

#include <doctest/doctest.h>

#include <algorithm>

using namespace packwiz;
using namespace std::string_literals;

namespace {

using Files = std::vector<PackFile>;

std::vector<std::string> paths(const Files& files) {
    std::vector<std::string> list;
    for (const PackFile& file : files) list.push_back(file.path);
    return list;
}
std::string text_of(const Files& files, const std::string& path) {
    const auto found = std::find_if(files.begin(), files.end(), [&](const PackFile& f) { return f.path == path; });
    // A missing path ends the test case here, before found is used. Below, std::get throws for a
    // file that lies on disk.
    REQUIRE(found != files.end());
    return std::get<std::string>(found->content);
}

// Lives for the whole run, as the items hold only paths into it. A path used twice is overwritten.
const base::PrivateFolder disk(std::filesystem::temp_directory_path());

PackItem embedded(const std::string& path, const std::string& bytes) {
    const auto file = disk.path() / path;
    base::create_folders(file.parent_path());
    base::replace_file(file, bytes);
    return {.path = path,
            .file = file,
            .size = bytes.size(),
            .source = Embedded{base::hex_digest(base::DigestKind::sha256, bytes)}};
}

const ModrinthSource sodium{"AANobbMI", "v1", "https://example.org/sodium.jar", "", "ab"};
// The file id is beyond the 32-bit limit of 4294967295, so a narrower type on its way would show.
const CurseforgeSource lamps{"cd", 12, 4980000000};

PackItem sodium_at(const std::string& path) { return {.path = path, .name = "Sodium", .source = sodium}; }

}  // namespace

TEST_CASE("files from a provider become metafiles") {
    // The flavour leaves no trace, as no UnsupExport is given. The files keep the order of the
    // items, though the index sorts lamps before sodium.
    const Files files = pack_entries({"Pack", "", "1", "1.21.1", PackLoader::fabric, ""},
                                     {{.path = "mods/sodium.jar", .name = "Sodium", .side = "client", .source = sodium},
                                      {.path = "mods/Lamps!.jar",
                                       .name = "Lamps",
                                       .source = lamps,
                                       .option = model::ModOption{true, true, "bright"},
                                       .flavors = {"a"}}},
                                     {}, {});
    CHECK(paths(files) ==
          std::vector<std::string>{"pack.toml", "index.toml", "mods/sodium.pw.toml", "mods/lamps.pw.toml"});
    // The whole text is compared, so the order of keys and the blank lines count. Of a Modrinth
    // source's two digests, only the SHA-512 is written.
    CHECK(text_of(files, "mods/sodium.pw.toml") == R"(name = "Sodium"
filename = "sodium.jar"
side = "client"

[download]
url = "https://example.org/sodium.jar"
hash-format = "sha512"
hash = "ab"

[update.modrinth]
mod-id = "AANobbMI"
version = "v1"
)");
    // The "!" is lost in the metafile's own name but kept in the filename of the mod.
    CHECK(text_of(files, "mods/lamps.pw.toml") == R"(name = "Lamps"
filename = "Lamps!.jar"
side = "both"

[download]
hash-format = "sha1"
hash = "cd"
mode = "metadata:curseforge"

[update.curseforge]
project-id = 12
file-id = 4980000000

[option]
optional = true
default = true
description = "bright"
)");
    const std::string index = text_of(files, "index.toml");
    // The hash is taken from the index as handed out, so a change made to it after pack.toml was
    // built would show. A loader with an empty version still gets its line.
    CHECK(text_of(files, "pack.toml") == R"(name = "Pack"
author = ""
version = "1"
pack-format = "packwiz:1.1.0"

[index]
file = "index.toml"
hash-format = "sha256"
hash = ")" + base::hex_digest(base::DigestKind::sha256, index) +
                                             R"("

[versions]
minecraft = "1.21.1"
fabric = ""
)");
}

TEST_CASE("a pack has no more files than can be installed") {
    const auto index = [file = embedded("a", "")](int count) {
        std::vector<PackItem> items(static_cast<std::size_t>(count), file);
        // Counts down to 0, so that 3 gives config/2, config/1 and config/0. With one shared path,
        // only the first item would be kept. The file on disk may be the same for them.
        for (PackItem& item : items) item.path = "config/" + std::to_string(--count);
        return text_of(pack_entries({}, items, {}, {}), "index.toml");
    };
    CHECK(read_document<model::Index>(index(30'000), "index.toml").files.size() == 30'000);
    CHECK_THROWS_WITH_AS(index(50'000),
                         "50000 files are more than launchers can install from such a pack. Leave some of them out",
                         Error);
}

TEST_CASE("a pack describes its mods no longer than can be installed") {
    const auto pack = [](int mods, std::size_t length) {
        std::vector<PackItem> items;
        for (int i = 0; i < mods; ++i) {
            items.push_back(sodium_at("mods/" + std::to_string(i) + ".jar"));
            items.back().option = model::ModOption{true, true, std::string(length, 'x')};
        }
        return pack_entries({}, items, {}, {}).size();
    };
    const char* const error =
        "the descriptions of this pack's mods are longer than launchers can install. Shorten that of Sodium";
    // 100 metafiles and two documents make 102. Their descriptions come to 6,000,000 characters,
    // which is accepted; 150 of that length come to 9,000,000 and break the limit for the sum,
    // while a single one of 70,000 breaks the limit for one metafile.
    CHECK(pack(100, 60'000) == 102);
    CHECK_THROWS_WITH_AS(pack(1, 70'000), error, Error);
    CHECK_THROWS_WITH_AS(pack(150, 60'000), error, Error);
}

TEST_CASE("metafiles get plain names of their own") {
    std::vector<PackItem> mods;
    // The mods share one project, so numbers settle the clashes. "sodium-2.jar" has the stem
    // "sodium" too, its 2 being read as a version, and gets the next free number, 3. The last two
    // names leave nothing usable and fall back to "mod".
    for (const char* name :
         {"sodium.jar", "Sodium!.jar", "sodium-2.jar", "My Mod (Fabric) 1.2.jar", "--.jar", "ÄÖ.zip"})
        mods.push_back(sodium_at("mods/"s + name));
    std::vector<std::string> names = paths(pack_entries({}, mods, {}, {}));
    names.erase(names.begin(), names.begin() + 2);
    CHECK(names == std::vector<std::string>{"mods/sodium.pw.toml", "mods/sodium-2.pw.toml", "mods/sodium-3.pw.toml",
                                            "mods/my-mod.pw.toml", "mods/mod.pw.toml", "mods/mod-2.pw.toml"});

    // They stay when the mods get new versions, also where two projects use one name.
    const auto names_of = [](const std::string& first, const std::string& second) {
        PackItem other = sodium_at("mods/" + second);
        std::get<ModrinthSource>(other.source).project_id = "other";
        const std::vector<std::string> list = paths(pack_entries({}, {sodium_at("mods/" + first), other}, {}, {}));
        return std::set<std::string>(list.begin() + 2, list.end());
    };
    const std::set<std::string> both = {"mods/sodium-aanobbmi.pw.toml", "mods/sodium-other.pw.toml"};
    CHECK(names_of("sodium-1.0.jar", "sodium-2.0.jar") == both);
    CHECK(names_of("sodium-2.0.jar", "sodium-1.0.jar") == both);
    // Stems that differ get no project id. The loader's name and the version both go from
    // "lamps-forge-1.0".
    CHECK(names_of("sodium-1.0.jar", "lamps-forge-1.0.jar") ==
          std::set<std::string>{"mods/sodium.pw.toml", "mods/lamps.pw.toml"});
}

TEST_CASE("other files travel in the pack, the first of each path, and never in place of its documents") {
    // The second item sets no source, so it counts as embedded with an empty hash, which the index
    // below would show if it replaced the first. The items at pack.toml and icon.png meet reserved
    // names and are dropped.
    const Files files = pack_entries({},
                                     {embedded("mods/b.jar", "1"),
                                      {.path = "mods/b.jar"},
                                      embedded("config/a", "bytes"),
                                      embedded("pack.toml", ""),
                                      embedded("icon.png", "own")},
                                     "icon", {});
    CHECK(paths(files) == std::vector<std::string>{"pack.toml", "index.toml", "icon.png", "mods/b.jar", "config/a"});
    CHECK(text_of(files, "icon.png") == "icon");
    const auto sha256 = [](const char* bytes) { return base::hex_digest(base::DigestKind::sha256, bytes); };
    // The rows are sorted by path, config/a first, and the pack's documents have none.
    CHECK(text_of(files, "index.toml") == "hash-format = \"sha256\"\n\n[[files]]\nfile = \"config/a\"\nhash = \"" +
                                              sha256("bytes") + "\"\n\n[[files]]\nfile = \"mods/b.jar\"\nhash = \"" +
                                              sha256("1") + "\"\n");

    // When the pack has no icon, the name is not reserved and an embedded file may use it.
    CHECK(paths(pack_entries({}, {embedded("icon.png", "own")}, {}, {})).back() == "icon.png");
}

TEST_CASE("a signed pack with flavours can be verified and chosen from") {
    const UnsupExport options{
        {{"g", "Group", {}, "both", {{"a", "A"}, {"b", "B"}}}}, unsup::SignFormat::signify, unsup::SigningKey::make()};
    PackItem mod = sodium_at("mods/sodium.jar");
    mod.flavors = {"a"};
    const Files files = pack_entries({}, {mod}, {}, options);
    CHECK(paths(files) ==
          std::vector<std::string>{"unsup.sig", "unsup.toml", "pack.toml", "index.toml", "mods/sodium.pw.toml"});
    const std::string pack = text_of(files, "pack.toml");
    CHECK(unsup::PublicKey(unsup::public_key_text(options.key, unsup::SignFormat::signify))
              .verifies(pack, text_of(files, "unsup.sig")));
    CHECK(model::read_pack(pack).versions.unsup == "1.2.5");
    // unsup.toml names the metafile with a "/" in front; resolving has to match that with the bare
    // path given here.
    const auto resolution =
        unsup::resolve(unsup::read_unsup_toml(text_of(files, "unsup.toml")),
                       {{"mods/sodium.pw.toml", model::read_metafile(text_of(files, "mods/sodium.pw.toml"), "")}});
    CHECK(resolution.groups.at(0).choices.at(1).name == "B");
    CHECK(resolution.flavors_of("mods/sodium.pw.toml") == std::vector<std::string>{"a"});

    // A default UnsupExport has no format, so no signature is made and unsup.toml comes first.
    CHECK(paths(pack_entries({}, {}, {}, UnsupExport{}))[0] == "unsup.toml");
}

TEST_CASE("a signed pack that was written to a folder installs from there as it was") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    // The "%25" is part of the folder's name. It has to come through local_url and back unchanged,
    // not as a lone "%".
    const auto pack = folder.path() / "My 100%25 'Päck'";
    const UnsupExport unsup{{}, unsup::SignFormat::ed25519, unsup::SigningKey::make()};
    const std::map<std::string, std::string> odd = {
        {"mods/a \"b\" #1.jar", "jar"}, {"config/ä/🎮 +&=?.txt", "text"}, {"config/tab\there", ""}};
    std::vector<PackItem> items;
    for (const auto& [path, bytes] : odd) items.push_back(embedded(path, bytes));
    for (const PackFile& file : pack_entries({"Pack", "", "1", "1.21"}, items, {}, unsup)) {
        base::create_folders((pack / file.path).parent_path());
        const auto* const text = std::get_if<std::string>(&file.content);
        base::replace_file(pack / file.path,
                           text ? *text : base::read_file(std::get<std::filesystem::path>(file.content)));
    }

    SyncOptions options{.pack_url = local_url(pack / "pack.toml"),
                        .game_dir = folder.path() / "game",
                        .manifest_path = folder.path() / "packwiz.json",
                        .unsup = true,
                        .public_key = unsup::public_key_text(unsup.key, unsup::SignFormat::ed25519)};
    CHECK(Installer().sync(options, false, [](const SyncProgress&) {}).manifest.complete);
    for (const auto& [path, bytes] : odd) CHECK(base::read_file(options.game_dir / path) == bytes);

    // The pack on disk is the same as before, but it was signed with another key than this one.
    options.public_key = unsup::public_key_text(unsup::SigningKey::make(), unsup::SignFormat::ed25519);
    CHECK_THROWS_AS(Installer().sync(options, true, [](const SyncProgress&) {}), Error);
}

TEST_CASE("a pack's files become a zip archive") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    base::replace_file(folder.path() / "b", "bytes");
    std::string bytes;
    const auto append = [&](std::string_view more) { bytes += more; };
    std::uint64_t written = 0;
    // The s suffix picks std::string, as a bare literal would fit the variant's path just as well.
    // Only b has a size, so written ends at 0 + 5 = 5.
    write_zip({{"config/a", "text"s}, {"b", folder.path() / "b", 5}}, append, {},
              [&](std::uint64_t size) { written += size; });
    CHECK(written == 5);
    base::replace_file(folder.path() / "a.zip", bytes);
    const base::ZipFile zip(folder.path() / "a.zip");
    CHECK(zip.read("config/a") == "text");
    CHECK(zip.read("b") == "bytes");
    // write_zip does not sort out equal paths itself; the archive refuses the second entry, and
    // the error is given that entry's name.
    CHECK_THROWS_WITH(write_zip({{"a", ""s}, {"a", ""s}}, append),
                      "zip entry a: the archive has a file of this name already");
}
