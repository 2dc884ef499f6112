// Files that cannot be had now, and may come back.
#include "packwiz/sync/late_files.h"
#include "base/record_file.h"
#include "base/services.h"
#include "packwiz/error.h"
#include "packwiz/sync/sync_fixture.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;
using testing::Reply;

struct LatePack : SyncFixture {
    const std::string jar = testing::make_zip({{"lamps", std::string(2000, 'l')}});

    // "lamps-2.jar" is to replace "lamps-1.jar", and "stairs.jar" and "doors.jar" stay.
    void publish(const std::string& version) {
        pack.metafiles.clear();
        for (const std::string name : {"stairs", "doors"}) pack.add_mod(name, name + ".jar", name);
        pack.add_mod("lamps", "lamps-" + version + ".jar", jar + version);
        pack.minecraft = "1.2" + version;
        pack.publish(version);
    }

    std::pair<std::string, std::string> refusal() {
        try {
            sync();
        } catch (const NetworkError& error) { return {std::string(error.code()), error.what()}; }
        return {};
    }

    void let_pass(std::chrono::hours time) const {
        base::change_record<LateFiles>(folder.path() / "late_files.json", [&](auto& files) {
            for (auto& [address, file] : files)
                if (file.since) *file.since -= time;
        });
    }
};

TEST_CASE_FIXTURE(LatePack, "a pack waits for what may come back, whatever keeps it away") {
    const std::string page = "<!DOCTYPE html><title>Welcome to our network</title>";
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
        {"half of it", "download", {.body = jar.substr(0, jar.size() / 2)}},
    };
    publish("1");
    sync();
    const Tree before = tree(game);
    const Manifest record = Manifest::load(options.manifest_path);
    for (const auto& c : cases) {
        CAPTURE(c.what);
        publish("2");
        server.serve("/jars/lamps-2.jar", c.reply);
        const auto [code, text] = refusal();
        CHECK(code == c.code);
        CHECK(text.starts_with("network error: lamps-2.jar cannot be had now: "));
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
}

TEST_CASE_FIXTURE(LatePack, "what has failed for a day counts as gone, until it is back") {
    publish("1");
    server.serve("/jars/lamps-1.jar", {.status = 503});
    CHECK(refusal().first == "busy");
    let_pass(std::chrono::hours(23));
    CHECK(refusal().first == "busy");
    let_pass(std::chrono::hours(1));
    Manifest manifest = sync();
    CHECK(manifest.is_playable());
    CHECK(manifest.failed == std::vector<std::string>{"mods/lamps-1.jar"});
    CHECK(sync().failed.size() == 1);  // without another day

    publish("2");
    server.serve("/jars/lamps-2.jar", {.status = 503});
    CHECK(refusal().first == "busy");
    let_pass(std::chrono::hours(24));
    manifest = sync();
    CHECK(manifest.pack_version == "2");
    CHECK(manifest.failed == std::vector<std::string>{"mods/lamps-2.jar"});

    publish("2");
    CHECK(sync().complete);
    CHECK(!fs::exists(folder.path() / "late_files.json"));
}

TEST_CASE_FIXTURE(LatePack, "an update waits for what the installed version has, however long it takes") {
    publish("1");
    sync();
    const Tree before = tree(game);
    publish("2");
    server.serve("/jars/lamps-2.jar", {.status = 503});
    for (int i = 0; i < 2; ++i) {
        CHECK(refusal().first == "busy");
        CHECK(tree(game) == before);
        let_pass(std::chrono::hours(100));
    }
    // What is lost of the installed version keeps nobody from playing.
    publish("1");
    server.serve("/jars/lamps-1.jar", {.status = 503});
    fs::remove(game / "mods/lamps-1.jar");
    CHECK(refusal().first == "busy");
    let_pass(std::chrono::hours(24));
    CHECK(sync().failed == std::vector<std::string>{"mods/lamps-1.jar"});
}

TEST_CASE_FIXTURE(LatePack, "most of a pack's mods are waited for, however long it takes") {
    publish("1");
    for (const std::string name : {"stairs", "doors"}) server.serve("/jars/" + name + ".jar", {.status = 503});
    for (int i = 0; i < 2; ++i) {
        CHECK(refusal().first == "busy");
        let_pass(std::chrono::hours(100));
    }
}

TEST_CASE_FIXTURE(LatePack, "an update waits while most of its mods are not there yet") {
    publish("1");
    sync();
    pack.metafiles.clear();
    for (const std::string name : {"a", "b", "c", "d"}) pack.add_mod(name, name + ".jar", name);
    pack.publish("2");
    for (const std::string name : {"a", "b", "c"}) server.serve("/jars/" + name + ".jar", {.status = 404});
    CHECK(refusal().first == "busy");
    CHECK(Manifest::load(options.manifest_path).pack_version == "1");
    server.serve("/jars/a.jar", {.body = "a"});
    CHECK(sync().failed.size() == 2);
}

TEST_CASE_FIXTURE(LatePack, "a server that does not answer is not asked for each of its files") {
    installer.workers = 16;
    for (int i = 0; i < 100; ++i) pack.add_mod(std::to_string(i), std::to_string(i) + ".jar", "");
    pack.publish("1");
    for (int i = 0; i < 100; ++i) server.serve("/jars/" + std::to_string(i) + ".jar", {.status = 0});
    CHECK(refusal().first == "unreachable");
    CHECK(server.requests("/jars/*").size() < 100);
}

TEST_CASE_FIXTURE(LatePack, "a pack waits while its host has documents of two versions, or an empty index") {
    publish("1");
    sync();
    const Tree before = tree(game);
    const auto old = pack.documents("1");
    for (const std::string path : {"pack.toml", "index.toml", "mods/lamps.pw.toml", ""}) {
        publish("2");
        server.serve("/pack/" + (path.empty() ? "index.toml" : path), {.body = path.empty() ? "" : old.at(path)});
        CHECK(refusal().first == "busy");
        CHECK(tree(game) == before);
    }
    // Its author has not numbered the versions.
    publish("2");
    pack.publish("1");
    server.serve("/pack/index.toml", {.body = old.at("index.toml")});
    CHECK(refusal().first == "busy");
    CHECK(Manifest::load(options.manifest_path).minecraft_version == "1.21");
    // Some authors leave it so.
    publish("2");
    server.serve("/pack/pack.toml", {.body = old.at("pack.toml") + "# edited"});
    CHECK(refusal().first == "busy");
    let_pass(std::chrono::hours(24));
    CHECK(sync().mods.size() == 3);
    CHECK(tree(game) != before);

    server.serve("/pack/index.toml", {.body = ""});
    options.game_dir = folder.path() / "other";
    options.manifest_path = folder.path() / "other.json";
    CHECK(refusal().first == "busy");
    publish("2");
    CHECK(sync().mods.size() == 3);
}

TEST_CASE_FIXTURE(LatePack, "a player without a CurseForge key reads that it wants one") {
    base::use_services(server.services());
    const auto add = [&](const std::string& name, int file) {
        pack.metafiles["mods/" + name + ".pw.toml"] = "name = 'x'\nfilename = '" + name +
                                                      ".jar'\n[download]\nmode = 'metadata:curseforge'\n"
                                                      "[update.curseforge]\nproject-id = 1\nfile-id = " +
                                                      std::to_string(file) + "\n";
        const std::string path = "/curseforge-cdn/files/0/" + std::to_string(file) + "/" + name + ".jar";
        server.answer(path, [name](const testing::Request& request) -> Reply {
            if (request.header("x-api-key") != "right") return {.status = 401};
            return {.body = name};
        });
        return path;
    };
    publish("1");
    add("a", 1);
    const std::string removed = add("b", 2);
    pack.publish("1");
    for (const std::string key : {"", "wrong"}) {
        installer.curseforge_key = key;
        CHECK(refusal().first == "curseforge-key");
        let_pass(std::chrono::hours(100));  // which does not help
    }
    // The key is right where it opens other files.
    installer.curseforge_key = "right";
    server.serve(removed, {.status = 403});
    CHECK(refusal().first == "download");
    let_pass(std::chrono::hours(24));
    CHECK(sync().failed == std::vector<std::string>{"mods/b.jar"});
}

}  // namespace
