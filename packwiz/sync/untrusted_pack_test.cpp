// Packs that were changed on their way, or that want to do harm.
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/sync/sync_fixture.h"
#include "packwiz/unsup/signing.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <sys/stat.h>

namespace {

using namespace packwiz;
using namespace std::literals;

// Only pack.toml is signed. Its hash for index.toml, and the index's hashes for the metafiles,
// carry that trust further down, so a change at each level must be refused with its own message.
TEST_CASE_FIXTURE(SyncFixture, "a signed pack is installed only as it was signed") {
    const unsup::SigningKey key = unsup::SigningKey::make();
    options.unsup = true;
    options.public_key = unsup::public_key_text(key, unsup::SignFormat::signify);
    pack.files = {{"config/a.toml", "a"}};
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.publish("1");
    // Fetches what the server gives now, so that a case can put the true text back.
    const auto served = [&](const std::string& path) { return installer.get(pack.url(path)); };
    const std::string pack_toml = served("pack.toml"), index = served("index.toml"),
                      metafile = served("mods/Lamps.pw.toml");
    const std::string signature = unsup::sign(key, unsup::SignFormat::signify, pack_toml);
    const auto serve = [&](const std::string& path, const std::string& text) {
        server.serve("/pack/" + path, {.body = text});
    };

    // The signature is not served yet. With a key set, its absence must stop the sync and not
    // count as an unsigned pack.
    CHECK_THROWS_WITH_AS(sync(), doctest::Contains("unsup.sig -> 404 Not Found"), NetworkError);
    const char* const refusal = "unsup.sig does not match the configured public key — refusing to install";
    const struct {
        const char* path;
        std::string text;
        const char* error;
    } cases[] = {
        {"pack.toml", pack_toml + "\n", refusal},
        {"unsup.sig", unsup::sign(unsup::SigningKey::make(), unsup::SignFormat::signify, pack_toml), refusal},
        {"index.toml", index + "\n", "hash mismatch for index.toml"},
        {"mods/Lamps.pw.toml", metafile + "\n", "hash mismatch for mods/Lamps.pw.toml"},
    };
    // Each case changes one document by a newline at its end, or signs with a strange key, and
    // then restores it so that the next case fails for its own reason only.
    for (const auto& c : cases) {
        CAPTURE(c.path);
        serve("unsup.sig", signature);
        // Has to be read before the altered text is served. The signature is at hand already, so
        // it need not be fetched.
        const std::string good = std::string_view(c.path) == "unsup.sig" ? signature : served(c.path);
        serve(c.path, c.text);
        CHECK_THROWS_WITH_AS(sync(), doctest::Contains(c.error), Error);
        // A refusal comes before anything is written: neither a game file nor a manifest may
        // remain.
        CHECK(tree(game).empty());
        CHECK(!fs::exists(options.manifest_path));
        serve(c.path, good);
    }

    // A server that shows the signed pack file only when it is asked again.
    server.serve_in_turn("/pack/pack.toml", {{.body = pack_toml + "\n"}, {.body = pack_toml}});
    // The altered text comes first. A check that fetched pack.toml anew would see the signed text
    // and pass, though the sync went on with the other.
    CHECK_THROWS_WITH_AS(sync(), refusal, Error);

    CHECK(sync().complete);
    // These are config/a.toml and the jar of the one mod.
    CHECK(tree(game).size() == 2);
    // Its versions choose what the launcher installs, also when the files are the same.
    serve("pack.toml", pack_toml + "\n");
    CHECK_THROWS_WITH_AS(sync(), refusal, Error);
    serve("pack.toml", pack_toml);
    sync();
    CHECK(server.requests().size() == 4);
    // A key of spaces only counts as no key, so the missing signature no longer matters.
    options.public_key = "  ";
    server.serve("/pack/unsup.sig", {.status = 404});
    CHECK(sync(true).complete);
}

// A signed pack whose file has no digest that can be checked fails for that file. An unsigned pack
// may still install it, as the signature promises nothing there.
TEST_CASE_FIXTURE(SyncFixture, "files are checked by every digest that can be, and a signed pack has no others") {
    const unsup::SigningKey key = unsup::SigningKey::make();
    // The zip has other bytes than "lamps", so its md5 differs.
    const std::string md5 = hex_digest("md5", "lamps"), other = testing::make_zip({{"other", "lamps"}});
    const struct {
        std::string format, hash, served;
        bool is_signed;
        std::size_t failed;
    } cases[] = {
        {"md5", md5, "lamps", true, 0},       {"md5", md5, other, false, 1}, {"murmur2", "123", other, false, 0},
        {"murmur2", "123", "lamps", true, 1}, {"", "", "lamps", true, 1},
    };
    for (const auto& c : cases) {
        CAPTURE(c.format);
        CAPTURE(c.served);
        // Without this, the jar and the manifest of the case before would count in the checks of
        // the next.
        fs::remove_all(game);
        fs::remove(options.manifest_path);
        server.serve("/lamps.jar", {.body = c.served});
        pack.metafiles["mods/lamps.pw.toml"] = "name = 'l'\nfilename = 'l.jar'\n[download]\nurl = '" +
                                               server.url("/lamps.jar") + "'\nhash-format = '" + c.format +
                                               "'\nhash = '" + c.hash + "'\n";
        pack.publish("1");
        // Has to follow publish(), as each case has another metafile and so another pack.toml to
        // sign.
        const std::string signature = unsup::sign(key, unsup::SignFormat::signify, installer.get(pack.url()));
        server.serve("/pack/unsup.sig", {.body = signature});
        options.unsup = c.is_signed;
        options.public_key =
            c.is_signed ? std::optional(unsup::public_key_text(key, unsup::SignFormat::signify)) : std::nullopt;
        CHECK(sync().failed.size() == c.failed);
        // In the signed cases that fail, the jar is not even asked for. The unsigned md5 case asks
        // once and then refuses what came.
        CHECK(server.requests("/lamps.jar").size() == (c.is_signed && c.failed ? 0 : 1));
        // The pack has a single file, so either it is there or it has failed.
        CHECK(tree(game).size() == 1 - c.failed);
    }
}

// Two limits are tried: one metafile with a name of 70'000 characters, and 150 metafiles that are
// each shorter than that but come to more than 9'000'000 characters together.
TEST_CASE_FIXTURE(SyncFixture, "metafiles that are too long, alone or together, install nothing") {
    pack.add_mod(std::string(70'000, 'x'), "long.jar", "long");
    pack.publish("1");
    CHECK_THROWS_AS(sync(), NetworkError);

    // The long one must go, or its own refusal would hide the one for the sum.
    pack.metafiles.clear();
    for (int i = 0; i < 150; ++i)
        pack.add_mod(std::to_string(i), std::to_string(i) + ".jar", "", "#" + std::string(60'000, ' '));
    pack.publish("2");
    std::vector<std::string> paths;
    for (const auto& [path, text] : pack.metafiles) paths.push_back(path);
    CHECK_THROWS_WITH_AS(sync(), "the pack's metafiles are too long", Error);
    // The sum is also limited when metafiles are fetched without a sync.
    CHECK_THROWS_WITH_AS(installer.fetch_metafiles(base_url(pack.url()), paths), "the pack's metafiles are too long",
                         Error);
    CHECK(tree(game).empty());
}

// Tries to get out in three ways: by the paths of pack files, by the file names in metafiles, and
// by an old manifest whose entries a sync might clean away.
TEST_CASE_FIXTURE(SyncFixture, "nothing outside the game folder is written or deleted") {
    // Besides paths that lead up or start at the root, these are a backslash form, a folder
    // without a file name, and forms with a needless dot.
    const std::string paths[] = {"../packed", "/packed", "a/../../packed", "..\\packed", "mods/", "./packed", "."};
    for (const std::string& path : paths) {
        pack.files[path] = "x";
        // The count so far makes a new name for each metafile, so none replaces another.
        pack.metafiles["mods/" + std::to_string(pack.metafiles.size()) + ".pw.toml"] =
            "name = 'n'\nfilename = '" + ("../" + path) + "'\n[download]\nurl = '" + server.url("/x") + "'\n";
    }
    pack.metafiles["../../mods/up.pw.toml"] = "name = 'n'\nfilename = 'up.jar'\n[download]\nurl = 'x'\n";
    pack.publish("1");
    // Served where the path leads from /pack/, so that a 404 cannot be what keeps it out.
    server.serve("/mods/up.pw.toml", {.body = pack.metafiles["../../mods/up.pw.toml"]});
    server.serve("/x", {.body = "x"});
    const fs::path victim = folder.path() / "victim", in_game = game / "victim";
    base::replace_file(victim, "v");
    write("victim", "v");
    write("saves/world/level.dat", "v");
    // None of these paths is in the new pack, so a sync that believed the manifest would delete
    // them as leftovers. Two of them are folders with a world of the player inside.
    Manifest old;
    for (const std::string& path :
         {"../victim"s, victim.string(), "a/../victim"s, "./victim"s, "saves"s, "saves/world"s})
        old.files[path] = {"x", "sha1"};
    old.save(options.manifest_path);

    const Tree before = tree(folder.path());
    const Manifest manifest = sync();
    CHECK(manifest.files.empty());
    Tree after = tree(folder.path());
    // The manifest is the one file that the sync may rewrite, so its old text is put in before the
    // comparison.
    after["packwiz.json"] = before.at("packwiz.json");
    CHECK(after == before);
}

// The same four addresses are tried twice: from a pack on the server, where none may work, and
// from a copy in a local folder, where only the pack's own jar may.
TEST_CASE_FIXTURE(SyncFixture, "only a local pack may name local files, and only its own") {
    // The name has "%25" in it as plain characters. Decoding it once too often would give "100% my
    // pack", which does not exist.
    const fs::path local = folder.path() / "100%25 my pack";
    base::replace_file(folder.path() / "secret", "secret");
    base::create_folders(local / "jars");
    base::replace_file(local / "jars/own.jar", "own");
    // Opening a pipe that has no writer blocks, so a sync that tried to read it would hang here.
    REQUIRE(::mkfifo((local / "jars/pipe").c_str(), 0600) == 0);
    const std::pair<std::string, std::string> addresses[] = {
        {"own", local_url(local / "jars/own.jar")},
        {"outside", local_url(folder.path() / "secret")},
        {"up", local_url(local) + "/../secret"},
        {"pipe", local_url(local / "jars/pipe")},
    };
    for (const auto& [name, url] : addresses)
        pack.metafiles["mods/" + name + ".pw.toml"] =
            "name = 'n'\nfilename = '" + name + ".jar'\n[download]\nurl = '" + url + "'\n";
    pack.files["config/odd name%20 é.toml"] = "odd";
    pack.publish("1");
    CHECK_THROWS_AS(sync(), NetworkError);
    // Even the jar that exists fails, because this pack came over the network.
    CHECK(go_on().failed.size() == std::size(addresses));

    std::vector<std::string> documents = {"pack.toml", "index.toml", "config/odd name%20 é.toml"};
    for (const auto& [path, text] : pack.metafiles) documents.push_back(path);
    // Copies the published documents next to the jars, so that hashes and paths stay as they were.
    for (const std::string& path : documents) {
        base::create_folders((local / path).parent_path());
        base::replace_file(local / path, installer.get(join_url(pack.url(""), path)));
    }
    options.pack_url = local_url(local / "pack.toml");
    // The address "up" begins with the pack's folder as text but leaves it by "..", so comparing
    // beginnings would not do.
    CHECK(sync().failed == std::vector<std::string>{"mods/outside.jar", "mods/pipe.jar", "mods/up.jar"});
    CHECK(tree(game) == Tree{{"mods/own.jar", "own"}, {"config/odd name%20 é.toml", "odd"}});

    // The secret exists at that place, so the error cannot come from a missing file.
    base::replace_file(local / "pack.toml", "name = 'n'\n[index]\nfile = '../secret'");
    CHECK_THROWS_AS(sync(), IoError);
}

}  // namespace
