// Updates of modpacks that the network, the user and kill -9 disturb.
#include "Vornick-core/packs/promises_fixture.h"

#include <atomic>
#include <random>

using namespace Vornick_core;

namespace {

struct BadNetwork : Disturbed {
    static constexpr int count = 10;  // mods, of every kind that an update can meet

    // Its download fails now and then, while the network is bad.
    PublishedFile unreliable(const PublishedFile& file, const std::string& bytes) {
        server.answer(file.url.substr(server.url().size()), [this, bytes](const testing::Request&) -> testing::Reply {
            switch (bad_network ? chance++ % 7 : 0) {
                case 2: return {.body = "something else"};
                case 4: return {.status = 403};
                case 5: return {.body = bytes, .delay = std::chrono::milliseconds(5)};
                default: return {.body = bytes};
            }
        });
        return file;
    }

    // Two versions of a pack: mods that stay, that get a new version under a new or the same name, that leave and come.
    void publish_versions(const std::string& provider) {
        std::vector<PublishedFile> files[2];
        for (int i = 0; i < count; ++i) {
            const std::string name = "mod" + std::to_string(i);
            const bool renamed = i % 5 == 1, changed = renamed || i % 5 == 2;
            const std::string old_bytes = name + std::string(i * 1000, '1'), bytes = name + std::string(i * 1000, '2');
            const auto mod = content.publish(
                provider,
                {.title = name,
                 .files = {{.name = name + ".jar", .bytes = old_bytes},
                           {.name = name + (renamed ? "-2.jar" : ".jar"), .bytes = changed ? bytes : old_bytes}}});
            if (i % 5 != 4) files[0].push_back(unreliable(mod.files[0], old_bytes));
            if (i % 5 != 3) files[1].push_back(unreliable(mod.files[changed ? 1 : 0], changed ? bytes : old_bytes));
        }
        for (int i = 0; i < 2; ++i) {
            const std::string version = std::to_string(i + 1);
            versions[i] = publish_pack({.provider = provider,
                                        .name = "Valley",
                                        .files = files[i],
                                        .overrides = {{"options.txt", "jump: space"},
                                                      {"config/changes", version},
                                                      {"config/only-in-" + version, version},
                                                      {"mods/local.jar", "local " + version},
                                                      {"saves/Hut/level.dat", version},
                                                      {"saves/New in " + version + "/level.dat", version}}},
                                       versions[0].project_id);
        }
    }

    void play() {
        write(id, "options.txt", "jump: enter");
        write(id, "saves/Hut/level.dat", "played");
        write(id, "mods/own.jar", "own");
        fs::rename(game(id) / "mods/mod1.jar", game(id) / "mods/mod1.jar.disabled");
        fs::remove_all(game(id) / "saves/New in 1");
    }

    void begin_again() {
        fs::remove_all(launcher.paths.instance_dir(id));
        fs::copy(folder.path() / "played", launcher.paths.instance_dir(id), fs::copy_options::recursive);
    }

    PackVersion versions[2];
    std::atomic<bool> bad_network = false;
    std::atomic<int> chance = 0;
};

}  // namespace

TEST_CASE_FIXTURE(
    BadNetwork,
    "however an update is disturbed, it is there as a whole or not at all, and the next one reaches the same end") {
    std::mt19937 random(1);
    for (const std::string provider : {"modrinth", "curseforge"}) {
        CAPTURE(provider);
        road = provider;
        versions[0] = {};
        publish_versions(provider);
        next = versions[1].version_id;
        id = install(versions[0]).id;
        play();
        const Tree before = tree(id);
        fs::remove_all(folder.path() / "played");
        fs::copy(launcher.paths.instance_dir(id), folder.path() / "played", fs::copy_options::recursive);

        update(id, versions[1].version_id);
        const Tree after = tree(id);
        const packwiz::Manifest installed = record(id);
        REQUIRE(installed.complete);

        begin_again();  // how long it takes now that the provider's answers are remembered
        const auto start = std::chrono::steady_clock::now();
        update(id, versions[1].version_id);
        const std::chrono::duration<double, std::micro> duration = std::chrono::steady_clock::now() - start;

        for (int round = 0; round < 12; ++round) {
            CAPTURE(round);
            begin_again();
            bad_network = true;
            for (int disturbance = 0; disturbance < 2; ++disturbance) {
                const std::chrono::microseconds moment(random() % static_cast<int>(duration.count() + 1));
                if (random() % 2) run_and_kill(moment);
                else run_and_cancel(moment);
                finish_installations(launcher);
                const Tree now = tree(id);
                CHECK((now == before || now == after));
            }
            bad_network = false;
            update(id, versions[1].version_id);
            CHECK(tree(id) == after);
            CHECK(record(id) == installed);
        }
    }
}
