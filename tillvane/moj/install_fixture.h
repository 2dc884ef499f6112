// What the tests of installations share: a stand-in for the services, folders of their own, and starting the game.
#pragma once

#include "base/file.h"
#include "base/process.h"
#include "base/services.h"
#include "testing/game_services.h"
#include "tillvane/error.h"
#include "tillvane/moj/installer.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <sstream>

namespace tillvane {

namespace fs = std::filesystem;

// Keeps a copy of each event, then lets the test react to the original through "then", for
// instance to supply a file or to request a stop.
struct Recorder : Handler {
    std::vector<Event> events;
    std::function<void(Event&)> then = [](Event&) {};

    void on_event(Event& event) override {
        // Copied before "then" runs, so the record shows the event as it was sent, without the
        // test's changes.
        events.push_back(event);
        then(event);
    }
    template <class T>
    std::size_t count() const {
        return static_cast<std::size_t>(
            std::ranges::count_if(events, [](const Event& event) { return std::holds_alternative<T>(event); }));
    }
};

// The server is declared first because the services are built on it: members are constructed in
// this order and destroyed in reverse.
struct InstallFixture {
    testing::StandIn server;
    testing::GameServices services{server};
    base::PrivateFolder folder{fs::temp_directory_path()};
    Recorder handler;

    // Must run before any installation: it points the cache into this test's folder and the
    // services at its server.
    InstallFixture() {
        ::setenv("XDG_CACHE_HOME", (folder.path() / "cache").c_str(), 1);
        base::use_services(server.services());
    }

    // From now on nothing answers.
    void go_offline() const {
        std::string services = server.services();
        const std::string address = server.url();
        for (std::size_t at = 0; (at = services.find(address, at)) != services.npos;)
            services.replace(at, address.size(), "http://127.0.0.1:1");
        base::use_services(services);
    }

    // Settings with all folders below this test's own. The blank in "game folder" shows whether
    // paths survive as single arguments.
    moj::Installer installer(const std::string& version) const {
        moj::Installer out(version);
        const fs::path shared = folder.path() / "shared";
        out.versions = shared / "versions";
        out.libraries = shared / "libraries";
        out.assets = shared / "assets";
        out.natives = shared / "bin";
        out.runtimes = shared / "jvm";
        out.game_folder = folder.path() / "game folder";
        out.launcher_name = "Launcher";
        out.launcher_version = "1.0";
        // The name looks like a placeholder on purpose: it must reach the game as it is, not be
        // replaced by the uuid.
        out.player = {.uuid = "b50ad385-829d-3141-a216-7e7d7539ba7f", .name = "${auth_uuid}"};
        return out;
    }

    // Works on a copy because install_dyn is not const. The empty stop token can never request a
    // stop.
    Game install(const moj::Installer& installer) {
        moj::Installer copy = installer;
        return copy.install_dyn(handler, {});
    }
    Game install(const std::string& version) { return install(installer(version)); }

    // Gives the text of an Error, or "no error" after a success; an exception of another type goes
    // on to the test.
    std::string error(const std::string& version) {
        try {
            install(version);
        } catch (const Error& error) { return error.what(); }
        return "no error";
    }
};

// What the game printed, by kind of line.
inline std::map<std::string, std::vector<std::string>> start(const Game& game) {
    base::Command command{{game.java.string()}, game.folder};
    const auto add = [&](const auto& arguments) {
        std::ranges::copy(arguments, std::back_inserter(command.arguments));
    };
    // Java takes options before the main class and hands what follows it to the game, so the order
    // matters.
    add(game.jvm_arguments);
    add(std::vector{game.main_class});
    add(game.game_arguments);
    const base::Finished finished = base::run(command);
    REQUIRE_MESSAGE(finished.code == 0, finished.err);
    std::map<std::string, std::vector<std::string>> out;
    std::istringstream lines(finished.out);
    // Splits at the first ": " and drops lines without one: "property: a=b: c" adds "a=b: c" under
    // "property".
    for (std::string line; std::getline(lines, line);)
        if (const std::size_t colon = line.find(": "); colon != line.npos)
            out[line.substr(0, colon)].push_back(line.substr(colon + 2));
    return out;
}

// Exactly once: a line printed twice counts as a failure too.
inline bool contains(const std::vector<std::string>& lines, const std::string& line) {
    return std::ranges::count(lines, line) == 1;
}

}  // namespace tillvane
