/*
 * Reads short TOML texts as packs, indexes and metafiles, and checks what arrives in the records
 * and how errors are worded. The good documents also carry unknown keys and tables, which have to
 * be passed over. The last case compares error texts, so new wording in the TOML reader or in
 * TomlError has to be followed here.
 */
#include "packwiz/error.h"
#include "packwiz/format/metafile.h"
#include "packwiz/format/pack.h"

#include <doctest/doctest.h>

using namespace packwiz::model;

TEST_CASE("pack.toml is read; what it leaves out is empty") {
    const Pack pack = read_pack(R"(name = "A pack"
index = {file = "files/index.toml", hash-format = "sha256", hash = "00", other = [1]}
[versions]
minecraft = ""
neoforge = "21.1.90"
[options]
acceptable-game-versions = ["1.20"]
)");
    CHECK(pack.name == "A pack");
    CHECK(pack.version == "");
    CHECK(pack.index.file == "files/index.toml");
    CHECK(pack.index.hash == "00");
    // The key is there, so the optional holds an empty text; "forge" is absent and its optional
    // holds nothing.
    CHECK(pack.versions.minecraft == "");
    CHECK(pack.versions.neoforge == "21.1.90");
    CHECK(!pack.versions.forge);
}

TEST_CASE("an index lists files in its own or their own hash format, as tables or lists") {
    // With an underscore, `hash_format` is an unknown key, so "md5" is passed over and the default
    // stays. The second file is a list in the order of IndexFile's fields, and its seventh item
    // belongs to none.
    const Index index = read_index(R"(hash_format = "md5"
files = [{file = "a", metafile = true}, ["b", "01", "sha1", "alias", false, true, "more"]])");
    CHECK(index.hash_format == "sha256");
    REQUIRE(index.files.size() == 2);
    CHECK(index.files[0].metafile);
    CHECK(index.hash_format_of(index.files[0]) == "sha256");
    CHECK(index.files[1].hash == "01");
    CHECK(index.files[1].preserve);
    CHECK(index.hash_format_of(index.files[1]) == "sha1");
    CHECK(read_index("").files.empty());
    // The same metafile twice leaves one entry. Without `metafile = true` both would stay.
    CHECK(read_index("files = [{file = 'a', metafile = true}, {file = 'a', metafile = true}]").files.size() == 1);
}

TEST_CASE("a metafile is read; an absent address differs from an empty one") {
    // This is the least that is accepted: `[download]` must be there, even with nothing in it.
    const MetaFile least = read_metafile("name = 'a'\nfilename = 'b.jar'\n[download]", "a");
    CHECK(least.side == "both");
    CHECK(!least.download.url);
    CHECK(!least.update);
    CHECK(!least.option);

    // `download` is a list here: its first item is an address that is present but empty, its
    // second the hash format.
    const MetaFile file = read_metafile(R"(name = "Sodium"
filename = "sodium.jar"
side = ""
download = ["", "sha512"]
[update.modrinth]
mod-id = "AANobbMI"
[update.curseforge]
file-id = 4980000000
[update.elsewhere]
id = 1
[option]
default = true
)",
                                        "a");
    CHECK(file.side == "");
    CHECK(file.download.url == "");
    CHECK(file.download.hash_format == "sha512");
    CHECK(file.update->modrinth->mod_id == "AANobbMI");
    // This number does not fit into 32 bits, so the member has to be wider.
    CHECK(file.update->curseforge->file_id == 4980000000);
    // The document gives only "default", so `optional` keeps its initial false.
    CHECK(!file.option->optional);
    CHECK(file.option->chosen);
}

TEST_CASE("a bad document is refused by its name and the failing key") {
    // These lambdas capture nothing, so they convert to the function pointer in the table. The
    // first two leave the document's name to the default argument.
    const auto pack = [](const char* text) { read_pack(text); };
    const auto index = [](const char* text) { read_index(text); };
    const auto metafile = [](const char* text) { read_metafile(text, "mods/a.pw.toml"); };
    struct {
        void (*read)(const char*);
        const char* text;
        const char* error;
    } const cases[] = {
        {pack, "", "pack.toml: missing field `name`"},
        {pack, "name = 'a'", "pack.toml: missing field `index`"},
        {pack, "name = 'a'\nindex = []", "pack.toml: index: invalid length 0, expected struct PackIndex"},
        {index, "files = {}", "index.toml: files: invalid type: map, expected a sequence"},
        {index, "[[files]]\nfile = 'a'\nmetafile = 'true'",
         "index.toml: files[0].metafile: invalid type: string \"true\", expected a boolean"},
        {metafile, "Name = 'a'\nfilename = 'b'\n[download]", "mods/a.pw.toml: missing field `name`"},
        {metafile, "name = 'a'\nfilename = 'b'", "mods/a.pw.toml: missing field `download`"},
        {metafile, "name = 'a'\nfilename = 'b'\n[download]\n[update.modrinth]",
         "mods/a.pw.toml: update.modrinth: missing field `mod-id`"},
        {metafile, "name = 'a'\nfilename = 'b'\n[download]\n[update.curseforge]\nfile-id = 1.0",
         "mods/a.pw.toml: update.curseforge.file-id: invalid type: floating point `1.0`"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        try {
            c.read(c.text);
            // FAIL ends the case with an exception of doctest's own, which the handler for
            // TomlError does not catch.
            FAIL("was read");
        } catch (const packwiz::TomlError& error) {
            // Only the beginning is compared, which leaves open what follows the expected text.
            CHECK(std::string(error.what()).starts_with(std::string("failed to parse ") + c.error));
        }
    }
    // 5 << 20 bytes are over the limit of 4 << 20, so the text is refused before it is parsed;
    // otherwise the error would be the missing `name`.
    CHECK_THROWS_WITH(read_pack(std::string(5 << 20, '\n')), "failed to parse pack.toml: too long");
}
