// Installations, an update and a removal at once, ended by kill -9.
#include "Vornick-core/content/changes.h"
#include "Vornick-core/content/content_fixture.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/content/placement.h"
#include "base/process.h"
#include "testing/content_services.h"

#include "base/services.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <set>
#include <thread>

using namespace Vornick_core;

namespace {

constexpr int installs = 20;

std::string name(int i) { return "mod" + std::to_string(i); }

void storm(const Launcher& launcher) {
    std::vector<std::jthread> running;
    for (int i = 0; i < installs; ++i)
        running.emplace_back([&, i] { install_content(launcher, "a", {name(i), "mod", "modrinth"}, {}); });
    running.emplace_back([&] {
        update_content(launcher, "a", std::set<std::string>{"modrinth:old", "modrinth:edited"}, {}, {});
    });
    running.emplace_back([&] { remove_content(launcher, "a", "mods/unwanted.jar"); });
}

struct Storm : ContentFixture {
    testing::StandIn server;
    testing::ContentServices content{server};

    Storm() {
        base::use_services(server.services());
        content.set_limits(false);
        for (int i = 0; i < installs; ++i) {
            publish(name(i), name(i) + ".jar", {name(i) + "-core"});
            publish(name(i) + "-core", name(i) + "-core.jar");
        }
        publish("unwanted", "unwanted.jar");
        publish("old", "old-1.jar");
        publish("edited", "edited.jar");
    }
    void publish(const std::string& id, const std::string& file, const std::vector<std::string>& needs = {}) {
        content.publish("modrinth", {.title = id, .files = {{.name = file, .dependencies = needs}}, .id = id});
    }

    // Every file has its record, there is nothing else but what the player made of one, and the game starts.
    void check() {
        std::set<std::string> recorded, there;
        int edited = 0;
        for (const UserItem& item : own()) recorded.insert(item.path);
        for (const auto& [path, bytes] : files()) {
            edited += bytes == "by the player";
            if (!path.ends_with(".part") && !path.starts_with("mods/edited")) there.insert(path);
        }
        CHECK(edited == 1);
        CHECK(std::ranges::includes(recorded, there));
        CHECK(there.contains("mods/old-1.jar") != there.contains("mods/old-2.jar"));
        for (int i = 0; i < installs; ++i)
            if (there.contains("mods/" + name(i) + ".jar")) CHECK(there.contains("mods/" + name(i) + "-core.jar"));
    }
};

}  // namespace

TEST_CASE("changes content for another test, which kills it" * doctest::skip()) {
    const fs::path folder = std::getenv("CONTENT_FOLDER");
    base::use_services(base::read_file(folder / "services"));
    storm(Launcher(folder));
}

TEST_CASE_FIXTURE(Storm, "kill -9 in a storm of changes leaves each of them whole or not begun") {
    std::mt19937 random(1);
    base::replace_file(folder.path() / "services", server.services());
    for (const char* project : {"old", "unwanted", "edited"})
        install_content(launcher, "a", {project, "mod", "modrinth"}, {});
    publish("old", "old-2.jar");
    content.publish("modrinth", {.title = "edited", .files = {{.name = "edited.jar", .bytes = "2"}}, .id = "edited"});
    write("mods/edited.jar", "by the player");
    const auto before = own();
    const auto files_before = files();
    for (std::size_t installed = 1; installed < installs; installed += 4) {
        CAPTURE(installed);
        base::Command command{{"/proc/self/exe", "-ns", "-tc=changes content for another test*"}};
        command.environment = {{"CONTENT_FOLDER", folder.path()}};
        base::Process child(command, base::Process::Output::drop);
        while (own().size() < before.size() + installed && !child.wait_for(std::chrono::milliseconds(0))) {}
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 1000));
        child.kill();
        child.wait();
        finish_placement(launcher, "a");
        check();

        storm(launcher);
        check();
        CHECK(files().size() == 2 * installs + 3);  // one of them the player's
        CHECK(own().size() == 2 * installs + 2);
        fs::remove_all(game);
        for (const auto& [path, bytes] : files_before) write(path, bytes);
        record_own(before);
    }
}
