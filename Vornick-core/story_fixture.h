// For tests that tell random stories of a player, a launcher and a disk that fails. A story that goes wrong is printed;
// its seed tells it again.
#pragma once

#include "Vornick-core/packs/archives/provider_pack_fixture.h"
#include "base/process.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <cstring>
#include <functional>
#include <numeric>
#include <random>
#include <set>
#include <sstream>

namespace Vornick_core {

struct Story {
    std::mt19937 random;
    std::string text;

    struct Broken : std::runtime_error {
        using runtime_error::runtime_error;
    };

    int below(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    bool happens(int percent) { return below(100) < percent; }
    template <class T>
    const T& any_of(const std::vector<T>& all) {
        return all[below(static_cast<int>(all.size()))];
    }

    void tell(const std::string& line) { text += "\n  " + line; }
    static void expect(bool holds, const std::string& otherwise) {
        if (!holds) throw Broken(otherwise);
    }
};

// `tell(story, steps)` for each seed. The environment may have others for a long run: STORY_SEEDS=100-199
// STORY_STEPS=8.
template <class Tell>
void tell_stories(const std::string& title, std::vector<unsigned> seeds, int steps, const Tell& tell) {
    if (const char* wanted = std::getenv("STORY_SEEDS")) {
        const char* const dash = std::strchr(wanted, '-');
        const unsigned first = std::stoul(wanted), last = dash ? std::stoul(dash + 1) : first;
        seeds.resize(last - first + 1);
        std::iota(seeds.begin(), seeds.end(), first);
    }
    if (const char* wanted = std::getenv("STORY_STEPS")) steps = std::stoi(wanted);
    for (const unsigned seed : seeds) {
        Story story{std::mt19937(seed), {}};
        try {
            tell(story, steps);
        } catch (const std::exception& error) {
            FAIL_CHECK(title << ", seed " << seed << ":" << story.text << "\n  => " << std::string(error.what()));
        }
    }
}

// What the player wrote: each text is theirs alone, and somewhere until they delete it themselves.
class Player {
public:
    Player(fs::path game, fs::path trash) : game_(std::move(game)), trash_(std::move(trash)) {}

    // `around`: makes a file of the text.
    void write(const std::string& path, const std::function<std::string(const std::string&)>& around = {}) {
        remove(path);
        std::string text = "the player's text " + std::to_string(++written_);
        if (around) text = around(text);
        base::create_folders((game_ / path).parent_path());
        base::replace_file(game_ / path, text);
        owned_.insert(text);
    }
    void remove(const std::string& path) {
        if (const auto text = base::read_file_if_present(game_ / path)) owned_.erase(*text);
        fs::remove(game_ / path);
    }
    // What they moved is theirs, whoever made it.
    void move(const std::string& from, const std::string& to) {
        owned_.insert(base::read_file(game_ / from));
        fs::rename(game_ / from, game_ / to);
    }

    bool owns(const std::string& text) const { return owned_.contains(text); }

    void check_nothing_is_lost() const {
        std::set<std::string> found;
        for (const fs::path& folder : {game_, trash_})
            for (const auto& [path, text] : files_below(folder)) found.insert(text);
        for (const std::string& text : owned_) Story::expect(found.contains(text), "lost: " + text);
    }

private:
    const fs::path game_, trash_;
    std::set<std::string> owned_;
    int written_ = 0;
};

// A launcher in a process of its own, on a disk that may fail.
class Session {
public:
    // All below `folder`, which is in memory: there is a trash only where the home folder is there as well.
    Session(const fs::path& folder, bool has_trash) : home_(has_trash ? folder / "home" : fs::path()) {
        if (!home_.empty()) base::create_folders(home_);
    }
    fs::path trash() const { return home_.empty() ? home_ : home_ / ".local/share/Trash/files"; }

    // Where a disk fails, and at which change at the latest.
    struct Disk {
        fs::path folder;
        int changes = 1;
    };

    // Runs the command, whose disk fails by chance. False when it did not come to its end.
    bool run(Story& story, base::Command command, const Disk& disk, int percent) const {
        if (!home_.empty()) command.environment["PACK_HOME"] = home_;
        if (percent > 0 && story.happens(percent)) {
            const std::string fault = story.any_of<std::string>({"kill", "kill", "kill", "EIO", "ENOSPC", "EACCES"});
            command.environment.insert({{"LD_PRELOAD", DISK_FAULTS},
                                        {"ASAN_OPTIONS", "verify_asan_link_order=0"},
                                        {"DISK_FAULT", fault},
                                        {"DISK_FAULT_AT", std::to_string(1 + story.below(disk.changes))},
                                        {"DISK_FAULT_IN", disk.folder}});
        }
        const base::Finished end = base::run(command);
        std::istringstream said(end.err);
        for (std::string line; std::getline(said, line);) story.tell("  " + line);
        return end.code == 0;
    }

private:
    const fs::path home_;
};

}  // namespace Vornick_core
