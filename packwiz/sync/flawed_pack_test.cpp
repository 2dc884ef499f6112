// Packs whose authors, tools or hosts got something wrong.
#include "base/http.h"
#include "base/services.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/sync/sync_fixture.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;
using namespace std::literals;

TEST_CASE_FIXTURE(SyncFixture, "a file with an empty address comes from its project") {
    base::use_services(server.services());
    pack.metafiles["mods/lamps.pw.toml"] = "name = 'Lamps'\nfilename = 'lamps 1.jar'\n[download]\nhash = '" +
                                           hex_digest("sha1", "lamps") +
                                           "'\nhash-format = 'sha1'\nmode = 'metadata:curseforge'\nurl = ''\n"
                                           "[update.curseforge]\nfile-id = 5423087\nproject-id = 228525\n";
    pack.publish("1");
    server.serve("/curseforge-cdn/files/5423/87/lamps%201.jar", {.body = "lamps"});
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"mods/lamps 1.jar", "lamps"}});
}

TEST_CASE_FIXTURE(SyncFixture, "an unsigned pack whose server still has an old metafile is looked at again") {
    pack.add_mod("Lamps", "lamps-1.jar", "1");
    pack.publish("1");
    const std::string old = pack.metafiles.at("mods/Lamps.pw.toml");
    pack.add_mod("Lamps", "lamps-2.jar", "2");
    pack.publish("2");
    server.serve("/pack/mods/Lamps.pw.toml", {.body = old});
    CHECK(!sync().complete);
    CHECK(tree(game / "mods") == Tree{{"lamps-1.jar", "1"}});
    pack.publish("2");
    CHECK(sync().complete);
    CHECK(tree(game / "mods") == Tree{{"lamps-2.jar", "2"}});
}

TEST_CASE_FIXTURE(SyncFixture, "an unsigned pack whose texts have other line ends than its index says is complete") {
    pack.add_mod("Lamps", "lamps.jar", "1");
    pack.publish("1");
    std::string windows;
    for (const char c : pack.metafiles.at("mods/Lamps.pw.toml")) windows += c == '\n' ? "\r\n" : std::string(1, c);
    server.serve("/pack/mods/Lamps.pw.toml", {.body = windows});
    CHECK(sync().complete);
    sync();
    CHECK(server.requests().size() == 2);
}

TEST_CASE_FIXTURE(SyncFixture, "texts come with the line ends that their author's digests are of") {
    const std::string binary("a\0\n", 3);
    pack.files = {{"config/windows", "a\r\nb\r\n"}, {"config/unix", "a\nb\n"}, {"config/binary", "a\0\r\n"s}};
    pack.publish("1");
    server.serve("/pack/config/windows", {.body = "a\nb\n"});
    server.serve("/pack/config/unix", {.body = "a\r\nb\r\n"});
    server.serve("/pack/config/binary", {.body = binary});
    CHECK(sync().failed == std::vector<std::string>{"config/binary"});
    Tree expected = pack.files;
    expected.erase("config/binary");
    CHECK(tree(game) == expected);

    // With others they are still what the pack brought: they neither come again nor count as the player's.
    server.serve("/pack/config/binary", {.body = pack.files.at("config/binary")});
    write("config/windows", "a\nb\n");
    CHECK(sync().complete);
    CHECK(server.requests("/pack/config/*").size() == 1);
    pack.files = {{"config/windows", "c\r\n"}};
    pack.publish("2");
    server.serve("/pack/config/windows", {.body = "c\n"});
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"config/windows", "c\r\n"}});
    CHECK(sync(true).complete);
    CHECK(tree(game) == Tree{{"config/windows", "c\r\n"}});

    // An attempt that had to wait leaves what had arrived by then.
    pack.files = {{"config/windows", "d\n"}};
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.publish("3");
    server.serve("/jars/lamps.jar", {.status = 403});
    CHECK_THROWS_AS(sync(), NetworkError);
    pack.files = {{"config/windows", "d\r\n"}};
    pack.metafiles.clear();
    pack.publish("4");
    CHECK(sync().complete);
    CHECK(tree(game) == Tree{{"config/windows", "d\r\n"}});
}

TEST_CASE_FIXTURE(SyncFixture, "a pack without digests is followed, and what the player changed stays") {
    const auto plain = [](const std::string& bytes) { return testing::make_zip({{"plain", bytes}}); };
    pack.has_digests = false;
    pack.files = {{"config/lamps.toml", "bright"}, {"mods/plain.jar", plain("1")}};
    pack.add_mod("Lamps", "lamps-1.jar", "lamps 1");
    pack.publish("1");
    CHECK(sync().complete);
    write("config/lamps.toml", "mine");

    // The index stays the same.
    pack.metafiles.clear();
    pack.add_mod("Lamps", "lamps-2.jar", "lamps 2");
    pack.publish("1");
    CHECK(sync().complete);
    Tree expected = {{"config/lamps.toml", "mine"}, {"mods/plain.jar", plain("1")}, {"mods/lamps-2.jar", "lamps 2"}};
    CHECK(tree(game) == expected);
    CHECK(server.requests("/pack/mods/plain.jar").empty());

    pack.files["mods/plain.jar"] = plain("2");
    pack.publish("2");
    server.serve("/pack/mods/plain.jar", {.status = 404});
    CHECK(!sync().complete);
    CHECK(tree(game) == expected);
    pack.publish("2");
    CHECK(sync().complete);
    expected["mods/plain.jar"] = plain("2");
    CHECK(tree(game) == expected);

    pack.files["mods/plain.jar"] = plain("3");
    pack.publish("2");
    fs::remove(game / "mods/plain.jar");
    CHECK(sync().complete);
    expected["mods/plain.jar"] = plain("3");
    CHECK(tree(game) == expected);

    pack.files["config/lamps.toml"] = "dark";
    pack.publish("2");
    CHECK(sync().complete);
    expected["config/lamps.toml"] = "dark";
    expected["config/lamps.toml.disabled"] = "mine";  // this disk has no trash
    CHECK(tree(game) == expected);
}

TEST_CASE_FIXTURE(SyncFixture, "a metafile that the pack lists but lacks holds up nothing, unless the pack is signed") {
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.add_mod("Doors", "doors-1.jar", "doors 1");
    pack.publish("1");
    sync();
    const Tree both = tree(game);

    pack.add_mod("Stairs", "stairs.jar", "stairs");
    pack.publish("2");
    for (const int status : {404, 410}) {
        server.serve("/pack/mods/Doors.pw.toml", {.status = status});
        const Manifest manifest = sync();
        CHECK(!manifest.complete);
        CHECK(manifest.is_playable());
        CHECK(manifest.failed == std::vector<std::string>{"mods/Doors.pw.toml"});
        CHECK(tree(game).size() == both.size() + 1);
    }
    // Its metafile is called after the version.
    auto doors = pack.metafiles.extract("mods/Doors.pw.toml");
    doors.key() = "mods/Doors-3.pw.toml";
    pack.metafiles.insert(std::move(doors));
    pack.publish("2b");
    server.serve("/pack/mods/Doors-3.pw.toml", {.status = 404});
    CHECK(sync().failed == std::vector<std::string>{"mods/Doors-3.pw.toml"});
    CHECK(tree(game).size() == both.size() + 1);

    // The same mod under another name takes its place.
    pack.metafiles.clear();
    pack.files["mods/Doors.pw.toml"] = "";
    pack.entries["mods/Doors.pw.toml"] = "metafile = true";
    pack.add_mod("Better Doors", "doors-2.jar", "doors 2");
    pack.publish("3");
    server.serve("/pack/mods/Doors.pw.toml", {.status = 404});
    sync();
    CHECK(tree(game / "mods") == Tree{{"doors-2.jar", "doors 2"}});

    server.serve("/pack/mods/Doors.pw.toml", {.status = 503});
    CHECK(!sync().complete);  // the installed version is played without it

    // Its author has uploaded the index first.
    pack.minecraft = "1.21.1";
    pack.files.clear();
    for (const std::string name : {"Lamps 2", "Better Doors", "Stairs"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("4");
    for (const auto& [path, text] : pack.metafiles)
        server.serve("/pack/" + base_url(path) + http::percent_encode(last_name(path)), {.status = 404});
    CHECK_THROWS_AS(sync(), NetworkError);
    CHECK(Manifest::load(options.manifest_path).pack_version == "3");
}

}  // namespace
