// Exporting an instance of 300 mods of 2 MB and 5,000 settings with the provider 50 ms away, beside `zip -r` of the
// same files; looking once more whether anything changed; the memory that a large world takes; the tree of many files;
// and choosing among thousands of them.
#include "Vornick-core/export/export.h"

#include "Vornick-core/content/user_content.h"
#include "Vornick-core/export/export_tree.h"
#include "Vornick-core/record_file.h"
#include "base/digest.h"
#include "base/services.h"
#include "benchmarks/beside.h"
#include "testing/content_services.h"

#include <cstdio>
#include <sstream>

#include <sys/resource.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;
using namespace Vornick_core;

// `many` is the number of files for tree(), `loose` the number that choose() replaces in each
// round.
constexpr int mods = 300, settings = 5000, many = 50'000, loose = 8000;
// The cast comes before the shift because 5 << 30 is 5,368,709,120, more than an int can hold.
constexpr std::uintmax_t world_size = std::uintmax_t(5) << 30;
// The serving process creates the instance under this id, and the measuring processes find it
// again by the same one.
const std::string id = "a";

// Runs as a process of its own, so that its work does not count as the launcher's.
void serve(const fs::path& folder) {
    testing::StandIn server;
    testing::ContentServices content(server);
    Launcher launcher(folder);
    launcher.paths.ensure_base();
    Instance instance{.id = id, .name = "Large", .minecraft_version = "1.20.1", .loader = LoaderKind::fabric};
    instance.loader_version = ExactLoader{"0.16.9"};
    launcher.instances.create(instance);
    const fs::path game = launcher.paths.instance_game_dir(id);

    // One block of 2 MiB serves all mods. The name put in front of it below makes the bytes, and
    // so the hash, of each jar different.
    const std::string noise = base::random_bytes(2 << 20);  // jars do not get smaller
    UserContent own;
    for (int i = 0; i < mods; ++i) {
        const std::string name = "mod-" + std::to_string(i) + ".jar", bytes = name + noise;
        const auto mod =
            content.publish("modrinth", {.title = name, .files = {{.name = name, .bytes = bytes}}}).files[0];
        // The bytes on disk are the same as those published, so a hash of the file leads to the
        // provider's version.
        write(game / mod.path, bytes);
        own.items.push_back({.name = name,
                             .filename = name,
                             .path = mod.path,
                             .category = "mods",
                             .modrinth_id = mod.project_id,
                             .modrinth_version = mod.version_id,
                             .source = "modrinth"});
    }
    change_record<UserContent>(launcher.paths.user_content(id), [&](UserContent& record) { record = own; });
    // Fifty files to a folder, so 5,000 settings fill the folders 0 to 99; number 4999 lands in
    // config/99.
    for (int i = 0; i < settings; ++i)
        write(game / "config" / std::to_string(i / 50) / (std::to_string(i) + ".toml"),
              "setting = " + std::to_string(i) + std::string(500, '#'));
    // Must be written before "ready", as the measuring processes read the addresses from it. The
    // delay is set after publishing.
    write(folder / "services.json", server.services());
    server.disturb("*", {.delay = std::chrono::milliseconds(50)});
    std::puts("ready");
    // Standard output is a pipe here and buffered in full. Without the flush the word would stay
    // in this process, which then pauses forever, and the parent would wait in its read. The pause
    // also keeps the server on this stack alive until the parent kills the process.
    std::fflush(stdout);
    ::pause();
}

// Adds one folder to what is chosen by default: "config" for the times, "saves" for the memory
// with the large world.
PackRequest request(const Launcher& launcher, ExportFormat format, const char* folder) {
    PackRequest out{.instance_id = id, .format = format, .selection = default_selection(launcher, id)};
    out.selection.files.push_back(folder);
    return out;
}

// Deletes the pack at once, so that the next export does not find the file of the last. The
// deletion is part of the measured time.
void make(const Launcher& launcher, const PackRequest& wanted) {
    fs::remove(export_pack(launcher, wanted, {}, [](const ExportProgress&) {}));
}

// What one process, newly started, needs for the first export, the next one, and a look for changes.
void measure_in_this_process(const fs::path& folder, ExportFormat format) {
    const Launcher launcher(folder);
    base::use_services(base::read_file(folder / "services.json"));
    // Earlier processes worked in the same folder and may have left answers here. Without this,
    // the first export would be a cold one just in the first round.
    fs::remove_all(launcher.paths.modrinth_cache_dir());
    const PackRequest wanted = request(launcher, format, "config");
    double cold = not_measured, warm = not_measured, look = not_measured;
    time(cold, [&] { make(launcher, wanted); });
    time(warm, [&] { make(launcher, wanted); });
    // Goes through the content without writing an archive; the result is dropped, as only the time
    // counts.
    time(look, [&] { packwiz_files(pack_content(launcher, wanted), {}); });
    // In seconds, in the order in which main() reads them back.
    std::printf("%f %f %f\n", cold, warm, look);
}

// The peak covers the whole life of a process and never goes down, so each format needs a process
// that has done nothing before.
void measure_memory_of_this_process(const fs::path& folder, ExportFormat format) {
    const Launcher launcher(folder);
    base::use_services(base::read_file(folder / "services.json"));
    make(launcher, request(launcher, format, "saves"));
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    // Linux gives the peak in units of 1,024 bytes; shifting by 10 makes megabytes, so 153,600
    // becomes 150.
    std::printf("%ld\n", usage.ru_maxrss >> 10);
}

std::istringstream ask_new_process(const char* what, const fs::path& folder, ExportFormat format) {
    // The format travels as its number and is cast back in main(). With the program's own name
    // this makes four arguments, by which main() knows a measuring process.
    const std::string number = std::to_string(static_cast<int>(format));
    const base::Finished finished = base::run({{"/proc/self/exe", what, folder, number}});
    // A failed measurement ends the whole benchmark with the child's own error text, rather than
    // leaving an empty answer to be read as numbers.
    if (finished.code != 0) throw std::runtime_error(finished.err);
    return std::istringstream(finished.out);
}

void tree(const fs::path& folder) {
    Launcher launcher(folder);
    launcher.instances.create({.id = "many", .name = "Many"});
    for (int i = 0; i < many; ++i)
        write(launcher.paths.instance_game_dir("many") / "logs" / std::to_string(i / 500) / std::to_string(i), "");
    double took = not_measured;
    std::size_t size = 0;
    for (int round = 0; round < 5; ++round)
        time(took, [&] { size = json::to_text(export_tree(launcher, "many")).size(); });
    std::printf("export-tree %.0f ms (%d files, %.1f MB for the page)\n", took * 1000, many,
                static_cast<double>(size) / 1e6);
}

// The list opens after its files were replaced by others, as unpacked resource packs are; then a folder is unticked and
// ticked again.
void choose(const fs::path& folder) {
    Launcher launcher(folder);
    launcher.instances.create({.id = "loose", .name = "Loose"});
    const fs::path scripts = launcher.paths.instance_game_dir("loose") / "scripts";
    const auto put = [&](const std::string& name, int count) {
        // The content begins with the folder's name, so file 7 of "old" and file 7 of "new" differ
        // in their bytes as well as in their paths.
        for (int i = 0; i < count; ++i)
            write(scripts / name / std::to_string(i / 500) / std::to_string(i), name + std::to_string(i));
    };
    const auto change = [&](const SetupChanges& changes) { change_saved_setup(launcher, "loose", "share", changes); };
    put("old", loose);
    put("private", 1);
    // The setup has one file unticked before the rounds begin, so opening the list has to deal
    // with an earlier choice too.
    change({.unticked = {"scripts/private/0/0"}});
    double open = not_measured, untick = not_measured, tick = not_measured;
    for (int round = 0; round < 3; ++round) {
        // Rounds 0 and 2 replace "old" by "new", round 1 does the reverse, so each time all 8,000
        // files have other paths than before. Replacing them stays outside the measured time.
        fs::remove_all(scripts / (round % 2 ? "new" : "old"));
        put(round % 2 ? "old" : "new", loose);
        time(open, [&] { change({}); });
    }
    // Brings the loose files to 15,000, and with the private one to 15,001. The empty change after
    // it lets the setup meet the new files before the first untick is timed.
    put("more", 15'000 - loose);
    change({});
    std::vector<std::string> all;
    // The paths are relative to the game folder, the same form as "scripts/private/0/0" above.
    for (const auto& entry : fs::recursive_directory_iterator(scripts))
        if (entry.is_regular_file()) all.push_back(fs::relative(entry.path(), scripts.parent_path()));
    for (int round = 0; round < 3; ++round) {
        // Ticking restores what unticking took away, so each round starts with all the files
        // ticked, apart from the private one in the first.
        time(untick, [&] { change({.unticked = all}); });
        time(tick, [&] { change({.ticked = all}); });
    }
    std::printf(
        "export-choice %.0f ms to open (%d loose files are others now), %.0f ms to untick %zu files, %.0f ms to tick "
        "them again\n",
        open * 1000, loose, untick * 1000, all.size(), tick * 1000);
}

}  // namespace

int main(int count, char** arguments) {
    // The number of arguments chooses the role: one is the server, three are a measuring process,
    // none is the benchmark itself.
    if (count == 2) return serve(arguments[1]), 0;
    if (count == 4) {
        const auto format = static_cast<ExportFormat>(std::stoi(arguments[3]));
        if (arguments[1] == std::string("time")) measure_in_this_process(arguments[2], format);
        else measure_memory_of_this_process(arguments[2], format);
        return 0;
    }

    const base::PrivateFolder folder(fs::temp_directory_path());
    base::Process server(base::Command{{"/proc/self/exe", folder.path()}}, base::Process::Output::capture);
    char ready = 0;
    // Blocks until the first letter of "ready" arrives. If the server ends before that, the read
    // gives 0 and the benchmark stops.
    if (::read(server.take_stdout(), &ready, 1) != 1) return 1;
    const fs::path game = Paths(folder.path()).instance_game_dir(id);

    // The argument's value does not matter; its type says which enum's names are wanted. They are
    // looked up below by the format's number.
    const auto names = json_names(ExportFormat{});
    double zip = not_measured;
    for (const ExportFormat format : {ExportFormat::packwiz, ExportFormat::modrinth, ExportFormat::curseforge}) {
        double cold = not_measured, warm = not_measured, look = not_measured;
        for (int round = 0; round < 3; ++round) {  // in turn, so that a busy moment meets both
            double times[3];
            auto answer = ask_new_process("time", folder.path(), format);
            answer >> times[0] >> times[1] >> times[2];
            cold = std::min(cold, times[0]);
            warm = std::min(warm, times[1]);
            look = std::min(look, times[2]);
            // zip does not depend on the format, so it is timed in the packwiz rounds and its
            // result is printed for all three. That is why packwiz has to come first.
            if (format == ExportFormat::packwiz) time(zip, [&] { run("zip -qr ../all.zip mods config", game); });
            // zip would update an archive that is already there instead of making a new one, so it
            // must go before the next round.
            fs::remove(game.parent_path() / "all.zip");
        }
        std::printf(
            "export-%s %.2f s, again %.2f s, a look for changes %.3f s (%d mods%s, %d settings; zip -r %.2f s)\n",
            std::string(names[static_cast<std::size_t>(format)]).c_str(), cold, warm, look, mods,
            format == ExportFormat::curseforge ? " that the pack carries" : "", settings, zip);
    }

    write(game / "saves/world/region.mca", "");
    // Lengthens the empty file without writing anything; it reads as zeros, and on file systems
    // with sparse files takes hardly any room.
    fs::resize_file(game / "saves/world/region.mca", world_size);
    for (const ExportFormat format : {ExportFormat::packwiz, ExportFormat::modrinth}) {
        long megabytes = 0;
        ask_new_process("memory", folder.path(), format) >> megabytes;
        std::printf("export-memory-%s %ld MB (with a world of 5 GB; to stay under 150 MB)\n",
                    std::string(names[static_cast<std::size_t>(format)]).c_str(), megabytes);
    }
    // The two measurements that follow use instances of their own, without mods, and need no
    // provider.
    server.kill();
    server.wait();
    tree(folder.path());
    choose(folder.path());
}
