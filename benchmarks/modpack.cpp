// Installing a modpack of 300 mods and 5,000 settings from a provider 50 ms away, beside other downloaders that fetch
// the same files without checking or unpacking them; what an installed pack adds to a launch; and the memory that a
// large archive takes.
#include "Vornick-core/packs/archives/provider_pack.h"
#include "Vornick-core/packs/installed_pack.h"
#include "base/digest.h"
#include "base/services.h"
#include "base/zip_writer.h"
#include "benchmarks/beside.h"
#include "testing/content_services.h"

#include <cstdio>

#include <sys/resource.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace Vornick_core;

constexpr int mods = 300, settings = 5000;

// Runs as a process of its own, so that its work does not count as the launcher's. Leaves the services' addresses, the
// pack's ids, and all files in the forms that the others read.
void serve(const fs::path& folder) {
    testing::StandIn server;
    testing::ContentServices content(server);
    testing::PackArchive pack{.provider = "modrinth", .name = "Large"};
    std::string curl, aria2c;
    // In aria2c's format the indented line belongs to the address above it.
    const auto list = [&](const std::string& url, const std::string& name) {
        curl += "url=\"" + url + "\"\noutput=\"" + name + "\"\n";
        aria2c += url + "\n  out=" + name + "\n";
    };
    for (int i = 0; i < mods; ++i) {
        const std::string name = "mod-" + std::to_string(i) + ".jar";
        // The sizes grow from about 10 kB for mod 0 to about 309 kB for mod 299, and the name in
        // front keeps the contents apart even beyond their length.
        const auto mod = content.publish(
            "modrinth",
            {.title = name, .files = {{.name = name, .bytes = name + std::string(10'000 + i * 1000, 'x')}}});
        // The pack refers to the published mods, which must be downloaded, whereas the settings
        // below travel inside its archive.
        pack.files.push_back(mod.files.front());
        list(mod.files.front().url, name);
    }
    for (int i = 0; i < settings; ++i)
        pack.overrides.emplace_back("config/" + std::to_string(i / 50) + "/" + std::to_string(i) + ".toml",
                                    "setting = " + std::to_string(i) + std::string(500, '#'));
    // pack.bytes() makes the archive from what has been gathered so far, so the mods and settings
    // must all be in by now.
    const auto project = content.publish(
        "modrinth", {.title = "Large", .type = "modpack", .files = {{.name = "large.mrpack", .bytes = pack.bytes()}}});
    list(project.files.front().url, "large.mrpack");
    base::replace_file(folder / "curl", curl);
    base::replace_file(folder / "aria2c", aria2c);
    base::replace_file(folder / "services.json", server.services());
    // One blank separates the two ids; main() splits at the first one.
    base::replace_file(folder / "pack", project.id + " " + project.files.front().version_id);
    // Set after publishing, so it concerns just the requests of those who install.
    server.disturb("*", {.delay = std::chrono::milliseconds(50)});
    std::puts("ready");
    std::fflush(stdout);
    ::pause();
}

// Takes an argument of any type, so it can stand for both callbacks of an install.
const auto quietly = [](const auto&) {};

// An archive of a gigabyte that cannot be compressed.
void write_large_archive(const fs::path& file) {
    base::PendingFile out(file);
    // The archive goes to the file piece by piece, so the gigabyte is never in memory as a whole.
    base::ZipWriter zip([&](std::string_view bytes) { out.write(bytes); });
    zip.add("modrinth.index.json", R"({"name":"Large","dependencies":{"minecraft":"1.20.1"}})");
    const std::string noise = base::random_bytes(64 << 20);
    // The same 64 MiB are written sixteen times, which makes 1 GiB. A zip compresses each entry by
    // itself, so the repetition saves nothing.
    for (int i = 0; i < 16; ++i) zip.add("overrides/resourcepacks/" + std::to_string(i) + ".zip", noise);
    // A zip's directory stands at its end, so the archive must be finished before the file is
    // committed.
    zip.finish();
    out.commit(base::Flush::no);
}

long peak_megabytes() {
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    // Linux counts in units of 1,024 bytes, so the shift by 10 gives megabytes.
    return usage.ru_maxrss >> 10;
}

}  // namespace

int main(int count, char** arguments) {
    // One argument means the server, two the memory measurement, none the benchmark that starts
    // both.
    if (count == 2) return serve(arguments[1]), 0;
    if (count == 3) {  // memory: a process that does nothing else
        Launcher launcher(fs::path(arguments[1]) / "data");
        launcher.paths.ensure_base();
        install_modpack_file(launcher, arguments[2], "modrinth", {}, quietly, quietly, {});
        std::printf("%ld\n", peak_megabytes());
        return 0;
    }

    const base::PrivateFolder folder(fast_folder());
    base::Process server(base::Command{{"/proc/self/exe", folder.path()}}, base::Process::Output::capture);
    char ready = 0;
    // Returns once "ready" begins to arrive, when the files that are read next are complete; 0
    // bytes mean that the server ended early.
    if (::read(server.take_stdout(), &ready, 1) != 1) return 1;
    base::use_services(base::read_file(folder.path() / "services.json"));
    const std::string ids = base::read_file(folder.path() / "pack");
    const std::size_t blank = ids.find(' ');
    const PackVersion pack{"modrinth", ids.substr(0, blank), ids.substr(blank + 1)};

    double ours = not_measured, chosen = not_measured, curl = not_measured, aria2c = not_measured,
           up_to_date = not_measured;
    const fs::path data = folder.path() / "data", files = folder.path() / "files";
    for (int round = 0; round < 5; ++round) {  // in turn, so that a busy moment meets all
        // A new data folder for each round, so that the first install has nothing from the round
        // before.
        fs::remove_all(data);
        Launcher launcher(data);
        launcher.paths.ensure_base();
        Instance instance;
        // The instance is kept because the next measurement asks for its state.
        time(ours, [&] { instance = install_modpack(launcher, pack, {}, quietly, quietly, {}); });
        time(up_to_date, [&] {
            // Also checks the install: a pack that is not complete could be answered sooner, and
            // the time would then be that of another case.
            if (pack_state(launcher, launcher.instances.get(instance.id)) != PackState::complete) std::abort();
        });
        // Outside the measured time: it gets the archive, so the install after it starts where the
        // player has made the choice.
        preflight(launcher, pack, quietly, {});
        time(chosen, [&] { install_modpack(launcher, pack, {}, quietly, quietly, {}); });
        // Unlike the lists of the install benchmark, these have plain file names, so curl has no
        // folders to create.
        time(curl, [&] { run("curl -s --parallel --parallel-max 16 -K ../curl", files); });
        fs::remove_all(files);
        time(aria2c, [&] { run("aria2c -q -j 16 -x 1 --file-allocation=none -i ../aria2c", files); });
        fs::remove_all(files);
    }
    std::printf(
        "modpack %.2f s (%d mods and %d settings, 50 ms away; the files alone: curl --parallel %.2f s, aria2c "
        "%.2f s; 16 connections each)\n",
        ours, mods, settings, curl, aria2c);
    std::printf("modpack-chosen %.2f s (from the player's choice of parts on, when the archive is there already)\n",
                chosen);
    std::printf("modpack-up-to-date %.4f s (added to a launch; to stay under 0.05 s)\n", up_to_date);
    server.kill();
    server.wait();

    const base::PrivateFolder disk(fs::temp_directory_path());
    write_large_archive(disk.path() / "large.mrpack");
    // Needs a new process, as the peak of this one already includes the installs and the noise for
    // the archive and cannot fall again.
    const base::Finished large = base::run({{"/proc/self/exe", disk.path(), disk.path() / "large.mrpack"}});
    if (large.code != 0) throw std::runtime_error(large.err);
    // std::stoi stops at the line break after the number, and throws if the child printed no
    // number.
    std::printf("modpack-memory %d MB (an archive of 1 GB; to stay under 200 MB)\n", std::stoi(large.out));
}
