// An instance's content: the list of 1,000 files, and 500 mods of Modrinth and CurseForge that get their names, icons
// and versions as the page asks for them, from services that take 100 ms to answer and have their limits. Then updates
// of the player's own mods, at last among jars of real size and from services that answer at once.
#include "Vornick-core/content/content_info.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/content/installed.h"
#include "Vornick-core/record_file.h"
#include "base/digest.h"
#include "base/services.h"
#include "benchmarks/beside.h"
#include "packwiz/sync/manifest.h"
#include "testing/content_services.h"
#include "testing/zip.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <thread>

using namespace Vornick_core;

namespace {

// The path built here is also the key under which list() files the hash, so the manifest's mods
// and files match only while both use it.
packwiz::ManagedMod pack_mod(const std::string& filename) {
    return {.name = filename, .filename = filename, .path = "mods/" + filename, .side = "both", .category = "mods"};
}

// Half the files are the pack's; of the others every fifth is off.
void list(const Launcher& launcher) {
    // The folder and the manifest are complete before the clock starts; what is measured is
    // reading them, not making them.
    const fs::path mods = launcher.paths.instance_game_dir("list") / "mods";
    base::create_folders(mods);
    packwiz::Manifest pack;
    for (int i = 0; i < 1000; ++i) {
        // 7919 shares no factor with 1000, so the 1,000 numbers each come once but out of order:
        // 0, 919, 838 and so on. The list thus has real sorting to do, and no file overwrites
        // another.
        const std::string name = "Some Mod With a Name " + std::to_string(i * 7919 % 1000) + ".jar";
        // The files that are off are 1, 11, 21 and so on. These are odd, so they fall among the
        // player's own files: 100 of those 500. The files are empty and need not survive a power
        // cut, hence no flush.
        base::PendingFile(mods / (i % 10 == 1 ? name + ".disabled" : name)).commit(base::Flush::no);
        if (i % 2) continue;
        pack.mods.push_back(pack_mod(name));
        // A digest of the right length that is not the empty file's own.
        pack.files[pack.mods.back().path] = {std::string(64, 'a'), "sha256"};
    }
    pack.save(launcher.paths.modpack_manifest("list"));

    std::size_t rows = 0;
    // An odd number of rounds, so that after sorting times[10] is the true median.
    std::vector<double> times(21);
    for (double& time : times) time = milliseconds([&] { rows = list_mods(launcher, "list").size(); });
    std::ranges::sort(times);
    std::printf("content-list %.1f ms (the list of %zu files, median of %zu; to stay under 20 ms)\n",
                times[times.size() / 2], rows, times.size());
}

// Both rounds ask for the same 500 files; they differ in what the launcher's folder and the
// services have already seen.
void names(const Launcher& launcher, testing::StandIn& server, testing::ContentServices& content) {
    std::vector<testing::PublishedFile> files;
    packwiz::Manifest pack;
    for (int i = 0; i < 500; ++i) {
        const std::string provider = i % 2 ? "curseforge" : "modrinth";
        // The reference points into the vector and holds until the next emplace_back, which is the
        // next turn of the loop.
        const auto& file = files.emplace_back(
            content.publish(provider, {.title = "Mod " + std::to_string(i), .files = {{.name = "mod.jar"}}}).files[0]);
        packwiz::ManagedMod& mod = pack.mods.emplace_back(pack_mod("mod" + std::to_string(i) + ".jar"));
        if (i % 2) {
            mod.curseforge_id = std::stoll(file.project_id);
            mod.curseforge_file = std::stoll(file.version_id);
        } else {
            mod.modrinth_id = file.project_id;
            mod.modrinth_version = file.version_id;
        }
    }
    pack.save(launcher.paths.modpack_manifest("names"));

    // The second round gets a new ContentInfo, so nothing that the first one held in its own
    // members can help it. The requests are forgotten before each round, so the count printed is
    // that round's alone.
    for (const char* memory : {"first", "again"}) {
        server.forget_requests();
        std::atomic<int> complete = 0;
        ContentInfo info(launcher);
        const double time = milliseconds([&] {
            // The counter is declared before the threads, so it is destroyed after them. The
            // threads join at the end of this lambda, which keeps the counter alive while they use
            // it and puts their whole work inside the measured time.
            std::atomic<std::size_t> next = 0;
            std::vector<std::jthread> page;
            for (int i = 0; i < 8; ++i)
                page.emplace_back([&] {
                    // Taking the number and raising it are one atomic step, so no two threads ask
                    // for the same file. Each thread stops at its first number past the end, which
                    // leaves the counter at 508 for 500 files.
                    for (std::size_t at; (at = next++) < files.size();) {
                        const testing::PublishedFile& file = files[at];
                        const auto got = info.mod_info("names", file.provider, file.project_id, file.version_id);
                        // Adds one only if all three answers are there, so a row with a name but
                        // no icon does not count as complete.
                        complete += got.title && got.icon_url && got.version;
                    }
                });
        });
        std::printf("content-names-%s %.0f ms (%d of %zu rows with name, icon and version, %zu requests of 100 ms)\n",
                    memory, time, complete.load(), files.size(), server.requests().size());
    }
}

// A jar as mods have them: hundreds of classes, and one file that says which mod it is.
std::string jar(const std::string& id) {
    // Made at the first call and shared by all later jars, as random bytes for 600 classes are
    // slow to get. Random content also keeps the jar near its 600 kB, since it does not compress.
    static const std::vector<std::pair<std::string, std::string>> classes = [] {
        std::vector<std::pair<std::string, std::string>> files;
        for (int i = 0; i < 600; ++i)
            files.emplace_back("org/example/Class" + std::to_string(i) + ".class", base::random_bytes(1000));
        return files;
    }();
    auto files = classes;
    // This entry is what makes one jar differ from the next. The id goes into the JSON without
    // escaping, so it must hold no quotes or backslashes.
    files.emplace_back("fabric.mod.json", "{\"id\":\"" + id + "\"}");
    return testing::make_zip(files);
}

struct Mods {
    // Mod i has a newer version if i is a multiple of newer_every, which must not be zero: {600,
    // 10} gives 60 updates and {300, 30} gives 10.
    int count, newer_every;
    bool are_real;  // else their files are empty
};

// The player's own mods, half of them of CurseForge, of which some have a newer version.
void update(const char* name, const Mods& mods, Launcher& launcher, testing::StandIn& server,
            testing::ContentServices& content) {
    launcher.instances.create({.id = name, .name = name, .minecraft_version = "1.20.1", .loader = LoaderKind::fabric});
    const fs::path game_folder = launcher.paths.instance_game_dir(name);
    std::vector<UserItem> items;
    for (int i = 0; i < mods.count; ++i) {
        const std::string id = name + std::to_string(i), bytes = mods.are_real ? jar(id) : "";
        // The first file is the version that the player has, and a second one is the update. The
        // order matters, as published.files[0] is recorded below as the installed one.
        std::vector<testing::ContentFile> files = {{.name = id + "-1.jar"}};
        if (i % mods.newer_every == 0) files.push_back({.name = id + "-2.jar", .bytes = bytes});
        const std::string provider = i % 2 ? "curseforge" : "modrinth";
        const auto published = content.publish(provider, {.title = id, .files = std::move(files)});
        items.push_back({.name = id,
                         .filename = id + "-1.jar",
                         .path = "mods/" + id + "-1.jar",
                         .category = "mods",
                         .source = provider});
        if (i % 2) {
            items.back().curseforge_id = std::stoll(published.id);
            items.back().curseforge_file = std::stoll(published.files[0].version_id);
        } else {
            items.back().modrinth_id = published.id;
            items.back().modrinth_version = published.files[0].version_id;
        }
        write(game_folder / items.back().path, bytes);
    }
    // The record is written in one go after the loop, so preparing it does not rewrite the file
    // for each mod. The requests are forgotten after it, to count just those of the update.
    change_record<UserContent>(launcher.paths.user_content(name), [&](UserContent& own) { own.items = items; });
    server.forget_requests();
    std::size_t updated = 0;
    const double time = milliseconds([&] { updated = update_content(launcher, name, {}, {}, {}).updated.size(); });
    std::printf("content-%s %.0f ms (%zu of %d mods updated, %zu requests)\n", name, time, updated, mods.count,
                server.requests().size());
}

}  // namespace

int main() {
    testing::StandIn server;
    testing::ContentServices content(server);
    base::use_services(server.services());
    // Delays the lookups below these two paths; calling it again with another latency is how
    // main() moves from the slow services to the quick ones.
    const auto set_latency = [&](std::chrono::milliseconds latency) {
        for (const char* lookups : {"/modrinth/*", "/curseforge/*"}) server.disturb(lookups, {.delay = latency});
    };
    set_latency(std::chrono::milliseconds(100));
    // The launcher is declared after the folder and so is destroyed before it.
    const base::PrivateFolder folder(fs::temp_directory_path());
    Launcher launcher(folder.path());
    list(launcher);
    names(launcher, server, content);
    update("update", {600, 10, false}, launcher, server, content);
    // An empty duration is zero, so what remains in the next measurement is mostly the launcher's
    // own work on the jars.
    set_latency({});
    update("update-jars", {300, 30, true}, launcher, server, content);  // to stay under a second
}
