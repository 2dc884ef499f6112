// Installations that are cancelled or killed at every point, again and again.
#include "base/cancelled.h"
#include "base/process.h"
#include "packwiz/sync/sync_fixture.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <random>
#include <thread>

namespace {

using namespace packwiz;

struct Interrupted : SyncFixture {
    void publish(const std::string& version) {
        pack.files = {{"config/a.toml", version}, {"config/same.toml", "same"}};
        pack.files["config/only-in-" + version] = version;
        pack.metafiles.clear();
        for (const std::string name : {"Lamps", "Doors", "Stairs", "Roofs"})
            pack.add_mod(name, name + "-" + version + ".jar",
                         name + std::string(name == "Lamps" ? 300'000 : 0, version[0]));
        pack.add_mod("Same", "same.jar", "same");
        pack.add_mod("Changed", "changed.jar", "changed in " + version);
        pack.publish(version);
    }

    // The instance begins anew with version 1, whose files the player spoiled for a repair.
    void begin(bool repair) {
        fs::remove_all(game);
        fs::remove(options.manifest_path);
        publish("1");
        sync();
        write("mods/own.jar", "own");
        if (repair) write("mods/same.jar", "spoiled");
        else publish("2");
    }

    // Answers how often an undisturbed run asks the server.
    std::size_t expect(bool repair) {
        begin(repair);
        manifest = sync(repair);
        REQUIRE(manifest.complete);
        expected = tree(game);
        return server.requests().size();
    }

    // Nobody knows of a repair that ended before it changed anything: it is asked for again.
    void check_next_run(bool repair) {
        const bool begun = !Manifest::load(options.manifest_path).complete;
        CHECK(sync(repair && !begun) == manifest);
        CHECK(tree(game) == expected);
    }

    Manifest manifest;
    Tree expected;
};

TEST_CASE_FIXTURE(Interrupted, "after a cancelled installation the next one reaches the same end") {
    for (const bool repair : {false, true}) {
        CAPTURE(repair);
        const std::size_t requests = expect(repair);
        for (std::size_t request = 1; request <= requests; ++request) {
            CAPTURE(request);
            begin(repair);
            std::stop_source stop;
            server.forget_requests();
            {
                const std::jthread canceller([&] {
                    while (server.requests().size() < request) std::this_thread::yield();
                    stop.request_stop();
                });
                try {
                    sync(repair, stop.get_token());
                } catch (const base::Cancelled&) {}  // else the last request came too late
            }
            CHECK(tree(game).contains("mods/own.jar"));
            check_next_run(repair);
        }
    }
}

TEST_CASE("synchronises for another test, which kills it" * doctest::skip()) {
    const fs::path folder = std::getenv("SYNC_FOLDER");
    const SyncOptions options{.pack_url = std::getenv("SYNC_PACK"),
                              .game_dir = folder / "minecraft",
                              .manifest_path = folder / "packwiz.json"};
    Installer{.workers = 4}.sync(options, std::getenv("SYNC_REPAIR") != nullptr, [](const SyncProgress&) {});
}

TEST_CASE_FIXTURE(Interrupted, "after kill -9 the next installation reaches the same end") {
    std::mt19937 random(1);
    const auto run_and_kill = [&](bool repair, std::size_t request) {
        base::Command command{{"/proc/self/exe", "-ns", "-tc=synchronises for another test*"}};
        command.environment = {{"SYNC_FOLDER", folder.path()}, {"SYNC_PACK", options.pack_url}};
        if (repair) command.environment["SYNC_REPAIR"] = "1";
        server.forget_requests();
        base::Process child(command, base::Process::Output::drop);
        while (server.requests().size() < request && !child.wait_for(std::chrono::milliseconds(0))) {}
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 5000));
        child.kill();
        child.wait();
    };
    for (const bool repair : {false, true}) {
        CAPTURE(repair);
        const std::size_t requests = expect(repair);
        for (std::size_t request = 3; request <= requests; request += 4) {
            CAPTURE(request);
            begin(repair);
            run_and_kill(repair, request);
            run_and_kill(false, 2 + random() % 8);
            check_next_run(repair);
        }
    }
}

}  // namespace
