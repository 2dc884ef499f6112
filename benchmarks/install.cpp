// Installing a version with 5,000 resources and 70 libraries, beside other downloaders that fetch the same files
// without checking them; and installing it again.
#include "base/services.h"
#include "benchmarks/beside.h"
#include "testing/game_services.h"
#include "tillvane/files.h"
#include "tillvane/moj/installer.h"
#include "tillvane/moj/mojang.h"
#include "tillvane/version.h"

#include <cstdio>
#include <cstdlib>

#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace tillvane;

constexpr int resources = 5000, libraries = 70;

// Runs as a process of its own, so that its work does not count as the launcher's.
void serve(const char* services_file) {
    testing::StandIn server;
    testing::GameServices game(server);
    // Takes the rest of an ordinary version and replaces its id, resources and libraries. All must
    // be in place before publish_version.
    auto document = game.version("1.20.1");
    document["id"] = "large";
    document["assetIndex"] = game.publish_assets("large", resources);
    document["libraries"] = testing::GameServices::Json::array();
    for (int i = 0; i < libraries; ++i) {
        const std::string name = "lib" + std::to_string(i), path = "org/" + name + "/1/" + name + "-1.jar";
        // Spreads the sizes between 100,000 and just under 2,000,000 bytes: library 0 has 100,000,
        // library 1 has 179,190, and at library 24 the remainder wraps round to 560, which gives
        // 100,560.
        auto artifact = game.publish("/mojang-libraries/" + path, std::string(100'000 + i * 79'190 % 1'900'000, 'x'));
        artifact["path"] = path;
        document["libraries"].push_back({{"name", "org:" + name + ":1"}, {"downloads", {{"artifact", artifact}}}});
    }
    game.publish_version(document);
    // The parent reads this file as soon as it sees "ready", so it has to be complete before that.
    base::replace_file(services_file, server.services());
    std::puts("ready");
    // Output to a pipe is buffered, and the pause below never ends by itself; without the flush
    // the parent would wait for good.
    std::fflush(stdout);
    ::pause();
}

// Ignores the events, so that showing progress takes no part in the time.
struct Quiet : Handler {
    void on_event(Event&) override {}
};

// All that is installed lies below one folder, so removing that folder makes the next install
// start from nothing.
void install(const fs::path& folder) {
    moj::Installer installer("large");
    installer.versions = folder / "versions";
    installer.libraries = folder / "libraries";
    installer.assets = folder / "assets";
    installer.natives = folder / "bin";
    installer.game_folder = folder / "game";
    installer.java = fs::path("/usr/bin/java");
    Quiet quiet;
    installer.install_dyn(quiet, {});
}

// The same files for the others, in the forms that they read.
void write_lists(const fs::path& installed, const fs::path& folder) {
    std::string curl, aria2c;
    // Both lists get the same address and path. In aria2c's format the line with the output must
    // begin with a blank, which ties it to the address above it.
    const auto add = [&](const std::string& url, const std::string& path) {
        curl += "url=\"" + url + "\"\noutput=\"" + path + "\"\n";
        aria2c += url + "\n  out=" + path + "\n";
    };
    // Reads what the installer has just written, so it needs a finished install; the dereference
    // relies on the metadata being there.
    const auto version = *read_version_metadata(installed / "versions/large/large.json");
    add(version.downloads.at("client").url, "client.jar");
    for (const VersionLibrary& library : version.libraries)
        add(library.downloads.artifact->download.url, "libraries/" + library.name.file());
    for (const auto& [name, object] : read_document<moj::AssetIndex>(installed / "assets/indexes/large.json").objects) {
        // Resources are stored by hash, in a folder named by its first two digits: a hash that
        // begins with ab12 lies at ab/ab12 and so on. The address ends the same way.
        const std::string path = object.hash.digits.substr(0, 2) + "/" + object.hash.digits;
        add(base::service("mojang-assets") + "/" + path, "objects/" + path);
    }
    base::replace_file(folder / "curl", curl);
    base::replace_file(folder / "aria2c", aria2c);
}

}  // namespace

int main(int count, char** arguments) {
    // With one argument this is the server process, which does not return until it is killed.
    if (count == 2) return serve(arguments[1]), 0;

    const base::PrivateFolder folder(fast_folder());
    ::setenv("XDG_CACHE_HOME", folder.path().c_str(), 1);
    const fs::path services = folder.path() / "services.json";
    base::Process server(base::Command{{"/proc/self/exe", services}}, base::Process::Output::capture);
    char ready = 0;
    // Waits for the first letter of "ready"; an early end of the server gives 0 bytes and stops
    // the benchmark.
    if (::read(server.take_stdout(), &ready, 1) != 1) return 1;
    base::use_services(base::read_file(services));

    double ours = not_measured, curl = not_measured, aria2c = not_measured, again = not_measured;
    const fs::path target = folder.path() / "files";
    for (int round = 0; round < 15; ++round) {  // in turn, so that a busy moment meets all
        time(ours, [&] { install(target); });
        // Must come after the first install and before its files are removed, since the lists are
        // read from them. curl and aria2c then find the lists one folder above the one they run
        // in.
        if (round == 0) write_lists(target, folder.path());
        fs::remove_all(target);
        time(curl, [&] { run("curl -s --parallel --parallel-max 40 --create-dirs -K ../curl", target); });
        fs::remove_all(target);
        // aria2c runs in rounds 0, 5 and 10, three times against fifteen for the others.
        if (round % 5 != 0) continue;  // far behind
        time(aria2c, [&] { run("aria2c -q -j 40 -x 1 --file-allocation=none -i ../aria2c", target); });
        fs::remove_all(target);
    }
    // The last round left nothing behind, so the files are put back once, unmeasured. The server
    // is then stopped, so that a repeated install that still asked it for something could not get
    // an answer.
    install(target);
    server.kill();
    server.wait();
    for (int round = 0; round < 10; ++round) time(again, [&] { install(target); });

    std::printf(
        "install %.2f s (%d resources and %d libraries, each checked; without checks: curl --parallel %.2f s, "
        "aria2c %.2f s; 40 connections each)\n",
        ours, resources, libraries, curl, aria2c);
    std::printf("install-again %.3f s (without network; to stay under 0.2 s)\n", again);
}
