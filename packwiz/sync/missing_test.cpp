// Files and documents that cannot be had.
#include "packwiz/sync/missing.h"
#include "base/services.h"
#include "packwiz/error.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/pack_files.h"
#include "packwiz/sync/sync_fixture.h"
#include "packwiz/unsup/signing.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;
using testing::Reply;
using Paths = std::vector<std::string>;

const std::string page = "<!DOCTYPE html><title>Welcome to our network</title>";
const std::string page_with_remark = "<?xml version='1.0'?>\n<!-- portal 2.1 -->\n<html><body>Welcome</body></html>";

struct LackingPack : SyncFixture {
    const std::string jar = testing::make_zip({{"lamps", std::string(2000, 'l')}});

    // "lamps-2.jar" is to replace "lamps-1.jar", and "stairs.jar" and "doors.jar" stay.
    void publish(const std::string& version) {
        pack.metafiles.clear();
        for (const std::string name : {"stairs", "doors"}) pack.add_mod(name, name + ".jar", name);
        pack.add_mod("lamps", "lamps-" + version + ".jar", jar + version);
        pack.publish(version);
    }
    void publish_without(const std::string& version, const Reply& reply = {.status = 403}) {
        publish(version);
        server.serve("/jars/lamps-" + version + ".jar", reply);
    }

    std::pair<std::string, std::string> refusal() {
        try {
            sync();
        } catch (const NetworkError& error) { return {std::string(error.code()), error.what()}; }
        return {};
    }

    Stopped stopped() const { return Stopped::load({game, options.manifest_path}); }
    Paths told() const {
        Paths paths;
        for (const FileFailure& failure : stopped().failures) paths.push_back(failure.path);
        return paths;
    }
    std::string installed() const { return Manifest::load(options.manifest_path).pack_version; }
};

TEST_CASE_FIXTURE(LackingPack, "an installation stops for what may come back, whatever keeps it away") {
    const struct {
        std::string what, code;
        Reply reply;
    } cases[] = {
        {"no answer", "unreachable", {.status = 0}},
        {"a cut answer", "unreachable", {.body = jar, .cut_at = jar.size() / 2}},
        {"nothing", "download", {.body = ""}},
        {"401", "download", {.status = 401}},
        {"403", "download", {.status = 403}},
        {"429", "busy", {.status = 429}},
        {"503", "busy", {.status = 503}},
        {"a page", "web-page", {.body = page, .type = "text/html"}},
        {"a page that begins with a remark", "web-page", {.body = page_with_remark, .type = "text/html"}},
        {"half of it", "download", {.body = jar.substr(0, jar.size() / 2)}},
    };
    publish("1");
    sync();
    const Tree before = tree(game);
    const Manifest record = Manifest::load(options.manifest_path);
    for (const auto& c : cases) {
        CAPTURE(c.what);
        publish_without("2", c.reply);
        const auto [code, text] = refusal();
        CHECK(code == c.code);
        CHECK(text.starts_with("network error: lamps-2.jar cannot be had now: "));
        CHECK(told() == Paths{"mods/lamps-2.jar"});
        CHECK(tree(game) == before);
        CHECK(Manifest::load(options.manifest_path) == record);

        // A first installation is none without it.
        const base::PrivateFolder other(folder.path());
        const SyncOptions first = std::exchange(
            options, {.pack_url = pack.url(), .game_dir = other.path() / "m", .manifest_path = other.path() / "r"});
        CHECK(refusal().first == c.code);
        CHECK(!Manifest::load(options.manifest_path).is_playable());
        options = first;
    }
    publish("2");
    CHECK(sync().complete);
    CHECK(tree(game).contains("mods/lamps-2.jar"));
    CHECK(told().empty());
}

TEST_CASE_FIXTURE(LackingPack, "without a digest, too, neither a page nor half a file takes the place of a mod") {
    pack.has_digests = false;
    pack.files = {{"mods/lamps.jar", jar}, {"config/lamps.json", "{}"}};
    pack.publish("1");
    CHECK(sync().complete);
    const Tree before = tree(game);
    pack.publish("2");
    for (const std::string& bytes : {page, page_with_remark, jar.substr(0, jar.size() / 2)}) {
        CAPTURE(bytes);
        server.serve("/pack/mods/lamps.jar", {.body = bytes});
        CHECK(!refusal().first.empty());
        CHECK(tree(game) == before);
    }
    server.serve("/pack/mods/lamps.jar", {.body = jar});
    server.serve("/pack/config/lamps.json", {.body = page_with_remark});
    CHECK(refusal().first == "web-page");
    CHECK(tree(game) == before);
}

TEST_CASE_FIXTURE(LackingPack, "the player goes on without what they were told of, and no later version waits for it") {
    publish("1");
    sync();
    publish_without("2");
    CHECK(refusal().first == "download");
    // Something else fails by now, which they have not been told of.
    server.serve("/jars/stairs.jar", {.status = 403});
    fs::remove(game / "mods/stairs.jar");
    CHECK_THROWS_AS(go_on(), NetworkError);
    CHECK(told() == Paths{"mods/lamps-2.jar", "mods/stairs.jar"});
    server.serve("/jars/stairs.jar", {.body = "stairs"});
    server.serve("/jars/lamps-2.jar", {.hang = true});  // nobody waits for it again
    CHECK(go_on().failed == Paths{"mods/lamps-2.jar"});
    CHECK(server.requests("/jars/lamps-2.jar").size() == 1);
    CHECK(told().empty());
    CHECK(tree(game).contains("mods/lamps-1.jar"));  // in its place

    for (const std::string version : {"2", "3", "4"}) {
        publish_without(version);
        const Manifest manifest = sync();
        CHECK(manifest.pack_version == version);
        CHECK(manifest.failed == Paths{"mods/lamps-" + version + ".jar"});
        CHECK(tree(game).size() == 3);
    }
    // Its last version would be switched off.
    const Tree before = tree(game);
    pack.minecraft = "1.21";
    publish_without("5");
    CHECK(refusal().first == "download");
    CHECK(tree(game) == before);
    publish("5");
    CHECK(sync().complete);
    CHECK(tree(game).size() == 3);
    publish_without("6");
    CHECK(refusal().first == "download");  // they have it again
}

TEST_CASE_FIXTURE(LackingPack, "the last version of a missing mod rests while the pack is of another game version") {
    const auto mods = [&] {
        Paths names;
        for (const auto& [name, bytes] : tree(game / "mods")) names.push_back(name);
        return names;
    };
    const Reply gone{.status = 404};
    publish("1");
    sync();
    pack.minecraft = "1.21";
    publish_without("2", gone);
    CHECK(refusal().first == "download");  // the player is asked first
    CHECK(told() == Paths{"mods/lamps-2.jar"});
    CHECK(mods() == Paths{"doors.jar", "lamps-1.jar", "stairs.jar"});
    go_on();
    for (const std::string version : {"2", "3"}) {
        publish_without(version, gone);
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-1.jar.disabled", "stairs.jar"});
    }
    CHECK(has_all_mods(ContentFolder(game), Manifest::load(options.manifest_path), {}));
    SUBCASE("its next version is on") {
        publish("4");
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-4.jar", "stairs.jar"});
    }
    SUBCASE("so is itself, once the pack returns to it") {
        pack.minecraft = "1.20.1";
        publish("1");
        server.serve("/jars/lamps-1.jar", gone);
        CHECK(sync().complete);
        CHECK(mods() == Paths{"doors.jar", "lamps-1.jar", "stairs.jar"});
    }
    SUBCASE("or only to its game version") {
        pack.minecraft = "1.20.1";
        publish_without("4", gone);
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-1.jar", "stairs.jar"});
    }
    SUBCASE("its next version is on, too, where it rested beside the player's own file") {
        write("mods/lamps-1.jar", "mine");
        publish("1");
        CHECK(sync().complete);
        CHECK(mods() == Paths{"doors.jar", "lamps-1.jar", "lamps-1.jar.disabled", "stairs.jar"});
        publish("4");
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-1.jar", "lamps-4.jar", "stairs.jar"});
    }
    SUBCASE("what the player switched off before stays off") {
        publish("4");
        sync();
        fs::rename(game / "mods/lamps-4.jar", game / "mods/lamps-4.jar.disabled");
        pack.minecraft = "1.22";
        publish_without("5", gone);
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-4.jar.disabled", "stairs.jar"});
        publish("6");
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-6.jar.disabled", "stairs.jar"});
    }
    SUBCASE("one that leaves the pack comes back switched on") {
        const auto lamps = pack.metafiles.extract("mods/lamps.pw.toml");
        pack.publish("4");
        sync();
        CHECK(mods() == Paths{"doors.jar", "stairs.jar"});
        publish("5");
        sync();
        CHECK(mods() == Paths{"doors.jar", "lamps-5.jar", "stairs.jar"});
    }
}

TEST_CASE_FIXTURE(LackingPack,
                  "the last version rests and returns also where all are called the same, even the player's own file") {
    const base::PrivateFolder disk(fs::temp_directory_path());  // has a trash, where that does not belong
    options.game_dir = disk.path();
    const fs::path mods = disk.path() / "mods";
    pack.add_mod("lamps", "lamps.jar", "1");
    pack.files = {{"mods/lamps.jar.disabled", "older"}};
    pack.publish("1");
    sync();
    pack.files.clear();
    pack.minecraft = "1.21";
    pack.add_mod("lamps", "lamps.jar", "2");
    pack.publish("2");
    server.serve("/jars/lamps.jar", {.status = 404});
    refusal();
    go_on();
    CHECK(tree(mods) == Tree{{"lamps.jar.disabled", "1"}});
    base::replace_file(mods / "lamps.jar", "mine");
    server.serve("/jars/lamps.jar", {.body = "2"});
    CHECK(sync().complete);
    CHECK(tree(mods) == Tree{{"lamps (2).jar.disabled", "mine"}, {"lamps.jar", "2"}});
}

TEST_CASE_FIXTURE(LackingPack, "a first installation stops, too, and documents count like files") {
    publish_without("1", {.status = 503});
    for (const Reply& reply :
         {Reply{.status = 403}, Reply{.body = page}, Reply{.body = "name = "}, Reply{.status = 0}}) {
        server.serve("/pack/mods/doors.pw.toml", reply);
        CHECK(refusal().first == (reply.body == page ? "web-page" : reply.status == 0 ? "unreachable" : "busy"));
        CHECK(told() == Paths{"mods/doors.pw.toml", "mods/lamps-1.jar"});
    }
    server.serve("/pack/mods/doors.pw.toml", {.status = 403});
    refusal();
    const Manifest manifest = go_on();
    CHECK(manifest.is_playable());
    CHECK(!manifest.complete);
    CHECK(manifest.failed == Paths{"mods/doors.pw.toml", "mods/lamps-1.jar"});
    CHECK(tree(game).size() == 1);
    CHECK(sync().failed.size() == 2);
    // The document is there now, but not the file.
    publish_without("2", {.status = 503});
    server.serve("/jars/doors.jar", {.status = 503});
    CHECK(sync().failed == Paths{"mods/doors.jar", "mods/lamps-2.jar"});
    publish("2");
    CHECK(sync().complete);
}

TEST_CASE_FIXTURE(LackingPack,
                  "a signed pack stops, too, and its player goes on without what is not as it was signed") {
    const unsup::SigningKey key = unsup::SigningKey::make();
    options.unsup = true;
    options.public_key = unsup::public_key_text(key, unsup::SignFormat::signify);
    const auto publish_signed = [&](const std::string& version) {
        publish(version);
        const std::string signature = unsup::sign(key, unsup::SignFormat::signify, installer.get(pack.url()));
        server.serve("/pack/unsup.sig", {.body = signature});
    };
    publish_signed("1");
    sync();
    const Tree before = tree(game);
    const std::string path = "mods/lamps.pw.toml", old = pack.metafiles.at(path);
    publish_signed("2");
    for (const Reply& reply : {Reply{.status = 403}, Reply{.body = page}, Reply{.body = old}}) {
        CAPTURE(reply.body);
        server.serve("/pack/" + path, reply);
        CHECK(!refusal().second.empty());
        CHECK(told() == Paths{path});
        CHECK(tree(game) == before);
    }
    CHECK(go_on().failed == Paths{path});
    CHECK(installed() == "2");
    CHECK(tree(game) == before);
    publish_signed("3");
    CHECK(sync().complete);
    publish_signed("4");
    server.serve("/pack/" + path, {.status = 404});
    CHECK(sync().failed == Paths{path});
}

TEST_CASE_FIXTURE(LackingPack, "a pack in a folder stops for what cannot be read, and not for what is not there") {
    const fs::path local = folder.path() / "pack";
    pack.files = {{"mods/lamps.jar", jar}};
    pack.add_mod("doors", "doors.jar", "doors");
    for (const auto& [path, text] : pack.documents("1")) {
        base::create_folders((local / path).parent_path());
        base::replace_file(local / path, text);
    }
    options.pack_url = local_url(local / "pack.toml");
    for (const std::string path : {"mods/lamps.jar", "mods/doors.pw.toml"}) {
        CAPTURE(path);
        fs::rename(local / path, local / "kept");
        fs::create_symlink("/proc/self/mem", local / path);  // reading it fails, as on a damaged disk
        CHECK(refusal().first == "download");
        CHECK(told() == Paths{path});
        CHECK(tree(game).empty());
        CHECK(go_on().failed == Paths{path});
        fs::remove(local / path);
        CHECK(sync().failed == Paths{path});
        fs::rename(local / "kept", local / path);
        CHECK(sync().complete);
        fs::remove_all(game);
        fs::remove(options.manifest_path);
    }
}

TEST_CASE_FIXTURE(LackingPack,
                  "nobody goes on without most mods during an outage, but without those that are refused") {
    publish("1");
    sync();
    const Tree before = tree(game);
    pack.metafiles.clear();
    for (const std::string name : {"a", "b", "c"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("2");
    const auto serve = [&](const Reply& reply) {
        for (const std::string name : {"a", "b"}) server.serve("/jars/" + name + ".jar", reply);
    };
    for (const Reply& outage : {Reply{.status = 503}, Reply{.status = 0}, Reply{.body = page}}) {
        serve(outage);
        CHECK(!refusal().first.empty());
        CHECK(!stopped().can_go_on);
        CHECK_THROWS_AS(go_on(), NetworkError);
        CHECK(tree(game) == before);
    }
    serve({.status = 403});
    CHECK(refusal().first == "download");
    CHECK(stopped().can_go_on);
    CHECK(go_on().failed.size() == 2);
}

TEST_CASE_FIXTURE(LackingPack, "an update asks while most of its mods are not there yet") {
    publish("1");
    sync();
    pack.metafiles.clear();
    for (const std::string name : {"a", "b", "c", "d"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("2");
    for (const std::string name : {"a", "b", "c"}) server.serve("/jars/" + name + ".jar", {.status = 404});
    CHECK(refusal().first == "busy");
    CHECK(told() == Paths{"mods/a.jar", "mods/b.jar", "mods/c.jar"});
    CHECK(installed() == "1");
    SUBCASE("the player goes on") { CHECK(go_on().failed.size() == 3); }
    SUBCASE("they come") {
        server.serve("/jars/a.jar", {.body = "a"});
        CHECK(sync().failed.size() == 2);
    }
}

TEST_CASE_FIXTURE(LackingPack, "a server that does not answer is not asked for each of its files") {
    installer.workers = 16;
    for (int i = 0; i < 100; ++i) pack.add_mod(std::to_string(i), std::to_string(i) + ".jar", "");
    for (const std::string place : {"/jars/", "/pack/mods/"}) {
        pack.publish("1");
        server.serve(place + "*", {.status = 0});
        for (int i = 0; i < 100; ++i)
            server.serve(place + std::to_string(i) + (place == "/jars/" ? ".jar" : ".pw.toml"), {.status = 0});
        CHECK(refusal().first == "unreachable");
        CHECK(server.requests(place + "*").size() < 100);
    }
}

TEST_CASE_FIXTURE(LackingPack, "who waits to play waits once for a server that is silent") {
    publish("1");
    sync();
    const Tree before = tree(game);
    for (int i = 0; i < 40; ++i) pack.add_mod(std::to_string(i), std::to_string(i) + ".jar", "");
    std::size_t most_asked = 1;
    int servers = 0;
    SUBCASE("that has all of it") {}
    SUBCASE("and no longer for forty") {
        for (auto& [path, text] : pack.metafiles)
            text.replace(text.find("//"), 2, "//" + std::to_string(++servers) + "@");
        most_asked = 32;
    }
    pack.publish("2");
    server.disturb("/jars/*", {.hang = true});
    options.is_awaited = true;
    CHECK(refusal().first == "unreachable");
    CHECK(server.requests("/jars/*").size() <= most_asked);
    CHECK(tree(game) == before);
    server.disturb("/jars/*", {});
    CHECK(sync().complete);
}

TEST_CASE_FIXTURE(LackingPack, "an update asks while its host still has documents of the installed version") {
    pack.minecraft = "1.20.1";
    publish("1");
    sync();
    const Tree before = tree(game);
    const auto old = pack.documents("1");
    pack.minecraft = "1.21";
    for (const std::string path : {"pack.toml", "index.toml"}) {
        CAPTURE(path);
        publish("2");
        server.serve("/pack/" + path, {.body = old.at(path)});
        CHECK(refusal().first == "busy");
        CHECK(told() == Paths{"pack.toml"});
        CHECK(tree(game) == before);
    }
    SUBCASE("the player goes on, and is not asked again") {
        go_on();
        CHECK(Manifest::load(options.manifest_path).minecraft_version == "1.21");
        CHECK(refusal().first.empty());
        publish("2");
        CHECK(sync().complete);
        CHECK(tree(game).contains("mods/lamps-2.jar"));
    }
    SUBCASE("a wrong digest is its author's slip") {
        for (const std::string version : {"2", "3"}) {
            publish(version);
            server.serve("/pack/index.toml", {.body = pack.documents(version).at("index.toml") + "# edited"});
            CHECK(sync().complete);
            CHECK(installed() == version);
        }
    }
    SUBCASE("an index that has not arrived lists nothing, and removes nothing") {
        publish("2");
        server.serve("/pack/index.toml", {.body = ""});
        CHECK(refusal().first == "busy");
        CHECK(tree(game) == before);
    }
}

TEST_CASE_FIXTURE(LackingPack, "a player without a CurseForge key reads that it wants one") {
    base::use_services(server.services());
    const auto opens = [&](const std::string& path, const std::string& body) {
        server.answer(path, [body](const testing::Request& request) -> Reply {
            if (request.header("x-api-key") != "right") return {.status = 403};
            return {.body = body};
        });
    };
    const auto add = [&](const std::string& name, int file) {
        pack.metafiles["mods/" + name + ".pw.toml"] = "name = 'x'\nfilename = '" + name +
                                                      ".jar'\n[download]\nmode = 'metadata:curseforge'\n"
                                                      "[update.curseforge]\nproject-id = 1\nfile-id = " +
                                                      std::to_string(file) + "\n";
        const std::string path = "/curseforge-cdn/files/0/" + std::to_string(file) + "/" + name + ".jar";
        opens(path, jar);
        return path;
    };
    publish("1");
    add("a", 1);
    const std::string refused = add("b", 2);
    opens("/curseforge/games", "{}");
    pack.publish("1");
    for (const std::string key : {"", "wrong"}) {
        installer.curseforge_key = key;
        CHECK(refusal() ==
              std::pair<std::string, std::string>("curseforge-key",
                                                  "network error: a.jar and 1 more cannot be had now: CurseForge wants "
                                                  "an API key: Settings → Launcher"));
    }
    // With the right key, a file that is refused says nothing about it, not even where it is the only one.
    installer.curseforge_key = "right";
    server.serve(refused, {.status = 403});
    CHECK(refusal().first == "download");
    CHECK(go_on().failed == Paths{"mods/b.jar"});
}

TEST_CASE_FIXTURE(LackingPack, "somebody who waits to play waits for no second attempt at what is still missing") {
    publish("1");
    sync();
    publish_without("2", {.status = 503});
    CHECK(refusal().first == "busy");
    options.is_awaited = true;
    CHECK(refusal().first == "busy");
    CHECK(server.requests().size() == 3);  // two documents, and once the file
    SUBCASE("it is back") {
        server.serve("/jars/lamps-2.jar", {.body = jar + "2"});
        CHECK(sync().complete);
    }
    SUBCASE("a network's own page comes in its place") {
        server.serve("/jars/lamps-2.jar", {.body = page, .type = "text/html"});
        CHECK(refusal().first == "busy");
        CHECK(server.requests().size() == 3);
    }
    SUBCASE("there is another version") {
        publish("3");
        CHECK(sync().complete);
    }
    SUBCASE("the installed version lacks it") {
        options.is_awaited = false;
        CHECK(go_on().failed.size() == 1);
        options.is_awaited = true;
        CHECK(refusal().first == "busy");
        CHECK(server.requests().size() == 3);
        server.serve("/jars/lamps-2.jar", {.body = jar + "2"});
        CHECK(sync().complete);
    }
}

TEST_CASE_FIXTURE(LackingPack, "somebody who waits to play waits only for what time alone may bring") {
    publish("1");
    sync();
    publish_without("2", {.body = testing::make_zip({{"other", "jar"}})});
    SUBCASE("not for a file that is another one than its pack tells") {
        CHECK(sync().failed == Paths{"mods/lamps-2.jar"});
        options.is_awaited = true;
        CHECK(refusal().first == "busy");
        CHECK(server.requests().size() == 2);  // the documents
    }
    SUBCASE("but for a file that was still of the last version") {
        std::string what_tells;
        SUBCASE("by its ETag") { what_tells = "ETag"; }
        SUBCASE("by its date") { what_tells = "Last-Modified"; }
        pack.files = {{"config/lamps", "1"}};
        pack.publish("2");
        sync();
        pack.files = {{"config/lamps", "2"}};
        pack.publish("3");
        server.serve("/pack/config/lamps", {.body = "1", .headers = {{what_tells, "one"}}});
        CHECK(sync().failed.size() == 2);
        options.is_awaited = true;
        CHECK(refusal().first == "busy");
        CHECK(server.requests().size() == 3);  // two documents, and whether it is still the last version
        server.serve("/pack/config/lamps", {.body = "2", .headers = {{what_tells, "two"}}});
        CHECK(sync().failed == Paths{"mods/lamps-2.jar"});
        CHECK(tree(game).at("config/lamps") == "2");
    }
    SUBCASE("but for a document that was still of the last version, whatever else is missing") {
        server.serve("/jars/lamps-2.jar", {.status = 404});
        const std::string old = pack.metafiles.at("mods/doors.pw.toml");
        pack.add_mod("doors", "doors-2.jar", "doors 2");
        pack.publish("2");
        server.serve("/pack/mods/doors.pw.toml", {.body = old});
        CHECK(sync().failed == Paths{"mods/lamps-2.jar"});
        CHECK(tree(game).contains("mods/doors.jar"));
        pack.publish("2");
        options.is_awaited = true;
        sync();
        CHECK(tree(game).contains("mods/doors-2.jar"));
    }
}

}  // namespace
