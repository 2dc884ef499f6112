// Installing a pack of 300 mods from a server 50 ms away, and looking whether it changed, beside curl, which fetches
// the same files without knowing what they are.
#include "benchmarks/beside.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/installer.h"
#include "testing/packwiz_pack.h"

#include <chrono>
#include <cstdio>

#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace packwiz;

// The program plays both sides: started without arguments it measures, and started by itself with
// one argument it serves the pack. The serving copy prints the pack's address as its first line
// and then sleeps until it is killed. The measuring side builds all other addresses from that line
// and writes them into two lists for curl. Each round then installs from nothing, lets curl fetch
// everything, syncs again over what the first sync left, and lets curl fetch the short list, so
// the order within a round matters.
constexpr int mods = 300;
constexpr std::chrono::milliseconds latency(50);

// Runs as a process of its own, so that its work does not count as the launcher's. Says where the pack is.
void serve() {
    testing::StandIn server;
    testing::PackwizPack pack(server);
    for (int i = 0; i < mods; ++i) {
        const std::string name = "mod-" + std::to_string(i);
        // Jars grow from about 10 kB for mod 0 to about 40 kB for mod 299, and since each begins
        // with its own name, no two are alike.
        pack.add_mod(name, name + ".jar", name + std::string(10'000 + i * 100, 'x'));
    }
    pack.publish("1");
    server.disturb("*", {.delay = latency});
    std::puts(pack.url().c_str());
    // Into a pipe, stdout is buffered in full: without the flush the address would stay here while
    // this process sleeps, and the parent would wait in read_line.
    std::fflush(stdout);
    ::pause();
}

std::string read_line(int descriptor) {
    std::string line;
    // Byte by byte, so that nothing after the line is taken from the pipe. The end of the stream
    // or an error ends the line too.
    for (char c; ::read(descriptor, &c, 1) == 1 && c != '\n';) line += c;
    return line;
}

std::string curl_list(const std::vector<std::string>& urls) {
    std::string list;
    // In a curl config, each url needs a remote-name of its own, else its content would go to
    // stdout.
    for (const std::string& url : urls) list += "url=\"" + url + "\"\nremote-name\n";
    return list;
}

void run_curl(const fs::path& folder, const std::string& list, std::size_t at_once) {
    run("curl -s --parallel --parallel-max " + std::to_string(at_once) + " -K ../" + list, folder);
    fs::remove_all(folder);
}

void report(const char* name, double ours, double curl, const char* what) {
    std::printf("%s %.3f s (%s; curl --parallel %.3f s, ratio %.2f, to stay under 1.3)\n", name, ours, what, curl,
                ours / curl);
}

}  // namespace

int main(int count, char**) {
    if (count == 2) return serve(), 0;

    const base::PrivateFolder folder(fast_folder());
    base::Process server(base::Command{{"/proc/self/exe", "serve"}}, base::Process::Output::capture);
    const SyncOptions options{.pack_url = read_line(server.take_stdout()),
                              .game_dir = folder.path() / "game",
                              .manifest_path = folder.path() / "packwiz.json"};
    const std::string base = base_url(options.pack_url);
    std::vector<std::string> urls = {options.pack_url, base + "index.toml"};
    // Written while the list holds just the pack file and the index, the two files that tell
    // whether anything changed. The full list has 602: these and two for each mod.
    base::replace_file(folder.path() / "unchanged", curl_list(urls));
    for (int i = 0; i < mods; ++i) {
        const std::string name = "mod-" + std::to_string(i);
        urls.push_back(join_url(base, "mods/" + name + ".pw.toml"));
        urls.push_back(base_url(base.substr(0, base.size() - 1)) + "jars/" + name + ".jar");
    }
    base::replace_file(folder.path() / "fresh", curl_list(urls));

    for (const std::size_t at_once : {16, 50}) {  // the launcher's default, and curl's
        double fresh = not_measured, curl_fresh = not_measured, unchanged = not_measured, curl_unchanged = not_measured;
        const Installer installer{.workers = at_once};
        const auto sync = [&] {
            // A sync that left files out would look fast, so it ends the benchmark instead.
            if (!installer.sync(options, false, [](const SyncProgress&) {}).manifest.complete) std::abort();
        };
        for (int round = 0; round < 5; ++round) {  // in turn, so that a busy moment meets all
            // Both have to go, the files and the record of them, for the next sync to be a fresh
            // one.
            fs::remove_all(options.game_dir);
            fs::remove(options.manifest_path);
            time(fresh, sync);
            time(curl_fresh, [&] { run_curl(folder.path() / "curl", "fresh", at_once); });
            time(unchanged, sync);
            time(curl_unchanged, [&] { run_curl(folder.path() / "curl", "unchanged", at_once); });
        }
        const std::string suffix = "-" + std::to_string(at_once);
        report(("packs-fresh" + suffix).c_str(), fresh, curl_fresh, "300 mods, 50 ms away, so many files at once");
        report(("packs-unchanged" + suffix).c_str(), unchanged, curl_unchanged, "the same pack again");
    }
    // The server never ends by itself, so waiting without killing it would take forever.
    server.kill();
    server.wait();
}
