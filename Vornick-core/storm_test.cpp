// Saves from several threads, ended by kill -9.
#include "Vornick-core/error.h"
#include "Vornick-core/launcher.h"
#include "base/file.h"
#include "base/process.h"

#include <doctest/doctest.h>

#include <array>
#include <csignal>
#include <cstdlib>
#include <thread>

#include <unistd.h>

using namespace Vornick_core;

namespace {

// It is the length of both lists in the records and of the tally of answers, so a thread's number
// fits as an index in all three.
constexpr unsigned threads = 4;

// It goes through the pipe as raw bytes in a single write. POSIX keeps writes this small whole, so
// answers of several threads do not mix.
struct Answer {
    unsigned thread, edit;
};

// Every thread counts in a field of its own of the same two records, beside a page that saves an old copy.
[[noreturn]] void storm(Launcher launcher) {
    std::vector<std::jthread> running;
    // Taken before a thread starts, so its counters are still zero. Saving it again and again
    // below must not set back what the threads have counted since.
    const auto old = json::from_text<json::Changes<Instance>>(json::to_text(launcher.instances.get("pack")));
    for (unsigned thread = 0; thread < threads; ++thread) {
        running.emplace_back([&, thread] {
            for (unsigned edit = 1;; ++edit) {
                launcher.instances.change("pack", [&](Instance& i) {
                    // Both counters change in the same save, so the playtime equals the sum of all
                    // threads' edits, wherever the kill falls.
                    i.optional_mods->at(thread) = std::to_string(edit);
                    ++i.playtime_seconds;
                });
                launcher.change_settings(
                    [&](LauncherSettings& s) { s.instance_folders.at(thread).name = std::to_string(edit); });
                // Sent after both saves have returned. What the parent reads is therefore a lower
                // bound for what must be on the disk.
                const Answer answer{thread, edit};
                if (::write(STDOUT_FILENO, &answer, sizeof answer) != sizeof answer) std::abort();
            }
        });
    }
    for (;;) launcher.instances.update("pack", old);
}

}  // namespace

TEST_CASE("saves for another test, which kills it" * doctest::skip()) { storm(Launcher(std::getenv("SAVES_FOLDER"))); }

TEST_CASE("kill -9 in a storm of saves loses no answered edit") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    Launcher launcher(folder.path());
    Instance pack;
    pack.id = "pack";
    pack.optional_mods = std::vector<std::string>(threads, "0");
    launcher.instances.create(pack);
    // The test program starts itself: -ns lifts the skip of the case above, and -q keeps doctest's
    // own text out of the answers on stdout.
    base::Command command{{"/proc/self/exe", "-q", "-ns", "-tc=saves for another test*"}};
    command.environment = {{"SAVES_FOLDER", folder.path()}};

    for (unsigned round = 0; round < 20; ++round) {
        // The child counts from 1 again in each round. Higher numbers left from the round before
        // would hide a lost edit.
        launcher.instances.change("pack", [&](Instance& i) {
            i.optional_mods = std::vector<std::string>(threads, "0");
            i.playtime_seconds = 0;
        });
        launcher.change_settings([&](LauncherSettings& s) { s.instance_folders.assign(threads, {"f", "0"}); });

        base::Process child(command, base::Process::Output::capture);
        const int answers = child.take_stdout();
        std::array<unsigned, threads> answered = {};
        Answer answer;
        for (unsigned count = 0; ::read(answers, &answer, sizeof answer) == sizeof answer; ++count) {
            answered[answer.thread] = answer.edit;
            // Round 0 kills at the first answer and round 19 at the 58th, so the kill falls at
            // different moments.
            if (count == round * 3) child.kill();  // then come the answers still in the pipe
        }
        ::close(answers);
        CHECK(child.wait() == 128 + SIGKILL);

        const Instance instance = launcher.instances.get("pack");
        const LauncherSettings settings = launcher.settings();
        unsigned long edits = 0;
        for (unsigned thread = 0; thread < threads; ++thread) {
            // More than was answered is fine: a thread killed between its save of edit 8 and the
            // answer leaves 8 here and 7 there.
            CHECK(std::stoul(instance.optional_mods->at(thread)) >= answered[thread]);
            CHECK(std::stoul(settings.instance_folders.at(thread).name) >= answered[thread]);
            edits += std::stoul(instance.optional_mods->at(thread));
        }
        CHECK(instance.playtime_seconds == edits);
    }
}
