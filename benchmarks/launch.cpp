// From the command of the page to the game's process, for a version that is installed.
#include "base/process.h"
#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/game_services.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>

namespace {

using Clock = std::chrono::steady_clock;

constexpr int assets = 4000, libraries = 100, runs = 10;

// A step has no end of its own: it lasts until the next one begins.
struct Step {
    std::string name;  // what the user reads meanwhile
    Clock::time_point begin;
};

// The mutex guards steps and ended, which note() changes when events arrive while launch() waits
// for them.
struct Bench : desktop::TestPage {
    testing::StandIn server;
    testing::GameServices services{server};
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Step> steps;
    bool ended = false;

    Bench() {
        ::setenv("XDG_CACHE_HOME", (folder.path() / "cache").c_str(), 1);
        base::use_services(server.services());

        auto version = services.version("1.20.1");
        version["assetIndex"] = services.publish_assets("many", assets);
        for (int i = 0; i < libraries; ++i)
            version["libraries"].push_back(services.publish_library("org.example:library" + std::to_string(i) + ":1"));
        services.publish_version(version);

        // The runtime that a launch of earlier has downloaded.
        const std::filesystem::path java = folder.path() / "shared/jvm/temurin-17";
        base::create_folders(java / "bin");
        // The link leads to the machine's own Java. printf %s leaves out the line break, which
        // would otherwise become part of the link's target.
        std::filesystem::create_symlink(base::run({{"sh", "-c", "printf %s \"$(command -v java)\""}}).out,
                                        java / "bin/java");
        base::replace_file(java / "release", "JAVA_VERSION=\"17.0.1\"\n");

        Vornick_core::Instance instance;
        instance.id = instance.name = "a";
        instance.minecraft_version = "1.20.1";
        state.launcher.instances.create(instance);
        state.launcher.accounts.add_offline("Player");
        // Set last, when the members that note() uses exist and the preparation is done.
        state.events.on_added([this] { note(); });
    }
    // The callback holds this object. The members here are destroyed before the base class, so an
    // event arriving in between would otherwise reach a mutex that is gone.
    ~Bench() { state.events.on_added({}); }

    void note() {
        const std::lock_guard lock(mutex);
        // An event is a pair of name and content, and one call may take several. Those that are
        // neither progress nor the exit are passed over; a game that ends with an error stops the
        // benchmark, as its time would mean nothing.
        for (const auto& event : nlohmann::ordered_json::parse(state.events.take())) {
            if (event[0] == "launch://progress") steps.push_back({event[1]["message"], Clock::now()});
            if (event[0] != "launch://exited") continue;
            if (event[1]["code"] != 0) std::abort();
            ended = true;
            changed.notify_all();
        }
    }

    // The steps of one launch; the last one begins when the game runs.
    std::vector<Step> launch() {
        // The first step is entered by hand, before the call, so the total includes the time until
        // the launcher reports its first progress.
        steps = {{"Command, settings, player", Clock::now()}};
        // Reset before the call: a game that ends quickly may set it before the call returns, and
        // a later reset would lose that and wait forever.
        ended = false;
        if (call("launch", R"({"instanceId":"a"})") != "null") std::abort();
        std::unique_lock lock(mutex);
        // The condition is checked before waiting, so an exit that has already been noted is not
        // missed.
        changed.wait(lock, [this] { return ended; });
        return steps;
    }
};

double milliseconds(const Step& from, const Step& to) {
    return std::chrono::duration<double, std::milli>(to.begin - from.begin).count();
}

}  // namespace

int main() {
    Bench bench;
    // This launch downloads everything and is left out of the times. Forgetting its requests makes
    // the printed number that of the ten measured launches together.
    bench.launch();  // installs
    bench.server.forget_requests();

    std::vector<std::vector<Step>> launches;
    for (int run = 0; run < runs; ++run) launches.push_back(bench.launch());
    const auto total = [](const std::vector<Step>& steps) { return milliseconds(steps.front(), steps.back()); };
    // Sorts whole launches by their total, so the steps printed below belong to one real launch
    // and add up to its time. Of ten, index 5 is the sixth fastest.
    std::ranges::sort(launches, {}, total);
    const auto& middle = launches[runs / 2];

    std::printf("launch %.1f ms (%d assets, %d libraries, %zu requests; longest of %d %.1f ms; to stay under 500 ms)\n",
                total(middle), assets, libraries, bench.server.requests().size(), runs, total(launches.back()));
    // Starts at 1, as each line has the name of one step and the time until the next. The last
    // step has no successor and is not listed.
    for (std::size_t i = 1; i < middle.size(); ++i)
        std::printf("  %-28s %6.1f ms\n", middle[i - 1].name.c_str(), milliseconds(middle[i - 1], middle[i]));
}
