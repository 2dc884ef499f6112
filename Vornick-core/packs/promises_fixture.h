// For tests: one pack in two versions, over every road that a pack can come by, and a player who made the first one
// their own.
#pragma once

#include "Vornick-core/import/importer.h"
#include "Vornick-core/packs/archives/provider_pack_fixture.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "Vornick-core/record_file.h"
#include "base/cancelled.h"
#include "base/process.h"
#include "packwiz/format/address.h"
#include "testing/packwiz_pack.h"
#include "testing/zip.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <thread>

namespace Vornick_core {

inline const std::string roads[] = {"packwiz", "branch", "modrinth", "curseforge", "import"};

struct Version {
    std::string name, minecraft;
    std::vector<PublishedFile> mods;
    std::vector<std::pair<std::string, std::string>> files = {};
    std::string metafile_ending = {};  // authors' tools name metafiles after the version too
    bool has_digests = true;           // in a packwiz pack's index
};

// What a player chooses of the optional parts, by their ids.
using Choose = std::function<std::vector<std::string>(const std::vector<OptionalComponent>&)>;
inline const Choose choose_none = [](const auto&) { return std::vector<std::string>(); };

// From an address, a folder, another branch each time, or a friend's repository.
inline bool is_packwiz(const std::string& road) {
    return road == "packwiz" || road == "flavors" || road == "folder" || road == "branch" || road == "share";
}

inline void update_on(Launcher& launcher, const std::string& road, const std::string& id, const std::string& next,
                      const std::stop_token& stop = {}) {
    if (road == "branch") switch_packwiz_pack(launcher, id, next, stop);
    if (is_packwiz(road))
        sync_modpack(
            launcher, id, SyncMode::update, [](const LaunchProgress&) {}, stop);
    else
        update_modpack(
            launcher, id, next, {}, [](const packwiz::SyncProgress&) {}, stop);
}

struct Promises : Packs {
    Promises() {
        content.set_limits(false);
        base::replace_file(folder.path() / "services.json", server.services());
    }

    std::string provider() const { return road == "curseforge" ? "curseforge" : "modrinth"; }

    // One project with these files, each holding its own name.
    std::vector<PublishedFile> project(const std::string& title, const std::vector<std::string>& names) {
        testing::ContentProject project{.title = title};
        for (const std::string& name : names) project.files.push_back({.name = name, .bytes = name});
        return content.publish(provider(), project).files;
    }

    static std::string metafile_of(const PublishedFile& file, const Version& version) {
        const std::size_t end = file.path.find_first_of("-.", file.path.rfind('/') + 1);
        return file.path.substr(0, end) + version.metafile_ending + ".pw.toml";
    }
    // Answers the address of its pack.toml.
    std::string publish_packwiz(const Version& version, const std::string& place) {
        if (road == "share") return share(version);
        testing::PackwizPack pack(server, place);
        pack.minecraft = version.minecraft;
        pack.has_digests = version.has_digests;
        pack.files = {version.files.begin(), version.files.end()};
        for (const PublishedFile& mod : version.mods) {
            const std::string name(packwiz::last_name(mod.path)), metafile = name.substr(0, name.rfind('-'));
            std::string& text = pack.metafiles[metafile_of(mod, version)];
            text = "name = '" + metafile + "'\nfilename = '" + name + "'\n[download]\nurl = '" + mod.url +
                   "'\nhash-format = 'sha512'\nhash = '" + mod.sha512 + "'\n";
            if (!mod.project_id.empty())
                text += "[update.modrinth]\nmod-id = '" + mod.project_id + "'\nversion = '" + mod.version_id + "'\n";
            if (mod.optional) text += "[option]\noptional = true\n";
            if (mod.suggested) text += "default = true\n";
        }
        if (road != "folder") {
            pack.publish(version.name);
            return pack.url();
        }
        const fs::path there = folder.path() / "pack";
        fs::remove_all(there);
        for (const auto& [path, text] : pack.documents(version.name)) {
            base::create_folders((there / path).parent_path());
            base::replace_file(there / path, text);
        }
        return packwiz::local_url(there / "pack.toml");
    }
    PackVersion publish_archive(const Version& version) {
        return publish_pack({.provider = provider(),
                             .name = "Valley",
                             .version = version.name,
                             .game_version = version.minecraft,
                             .files = version.mods,
                             .overrides = version.files},
                            pack_id);
    }

    // Makes an instance of the first version. `choose` gets the optional parts, where the road asks for them.
    void install_first(const Version& first, const Choose& choose = choose_none) {
        next.clear();
        if (is_packwiz(road)) {
            const std::string url = publish_packwiz(first, "/main");
            NewPackwizInstance wanted{.url = url, .unsup = road == "flavors"};
            const auto chosen = choose(optional_components(launcher.pack_installer(), url));
            if (wanted.unsup) {
                for (const auto& group : flavor_groups(launcher.pack_installer(), url))
                    wanted.flavors.push_back(group.choices[std::ranges::count(chosen, group.metafile) ? 0 : 1].id);
            } else {
                wanted.optional = chosen;
            }
            id = create_packwiz_instance(launcher, wanted).id;
            sync_modpack(launcher, id, SyncMode::update, [](const LaunchProgress&) {}, {});
            return;
        }
        pack_id.clear();
        const PackVersion pack = publish_archive(first);
        pack_id = pack.project_id;
        id = install(pack, {.optional = choose(preflight(launcher, pack, progress(), {}).optional)}).id;
        if (road == "import") import_again(pack, first);
    }
    // Sets what the version is called on this road.
    void publish_next(const Version& version) {
        const bool is_other_branch = road == "branch" && next != server.url("/next/pack.toml");
        next = is_packwiz(road) ? publish_packwiz(version, is_other_branch ? "/next" : "/main")
                                : publish_archive(version).version_id;
    }

    // As if another launcher had installed the same.
    void import_again(const PackVersion& pack, const Version& version) {
        const fs::path other = folder.path() / "prism", there = other / "instances/valley";
        fs::remove_all(other);
        base::create_folders(there);
        base::replace_file(there / "instance.cfg",
                           "[General]\nname=Valley\nManagedPack=true\nManagedPackType=modrinth\n"
                           "ManagedPackID=" +
                               pack.project_id + "\nManagedPackVersionID=" + pack.version_id + "\n");
        base::replace_file(there / "mmc-pack.json",
                           R"({"components":[{"uid":"net.minecraft","version":")" + version.minecraft + "\"}]}");
        fs::copy(game(id), there / ".minecraft", fs::copy_options::recursive);
        base::create_folders(there / ".minecraft/mods/.index");
        for (const PublishedFile& mod : version.mods) {
            if (mod.project_id.empty()) continue;
            const std::string name = mod.path.substr(5);
            base::replace_file(there / ".minecraft/mods/.index" / (name + ".pw.toml"),
                               "name = 'x'\nfilename = '" + name + "'\n[download]\nhash-format = 'sha512'\nhash = '" +
                                   mod.sha512 + "'\n[update.modrinth]\nmod-id = '" + mod.project_id + "'\nversion = '" +
                                   mod.version_id + "'\n");
        }
        id = import::import_external(launcher, {{other}, {}}, {"prism:valley"}, {}).at(0).id;
        if (on_imported) on_imported();
        update(id);
        fs::remove_all(game(id) / "mods/.index");
    }

    void go_on() { update_on(launcher, road, id, next); }

    std::string minecraft() { return launcher.instances.get(id).minecraft_version; }
    std::vector<std::string> own_paths() {
        std::vector<std::string> paths;
        for (const UserItem& item : load_record<UserContent>(launcher.paths.user_content(id)).items)
            paths.push_back(item.path);
        return paths;
    }

    // The pack, and what the player made of its first version. One file of the second cannot be had.
    void begin() {
        const auto lamps = project("Lamps", {"lamps-1.jar", "lamps-2.jar"}),
                   wind = project("Wind", {"wind-1.jar", "wind-2.jar"}), old = project("Old", {"old-1.jar"}),
                   parts = project("Parts", {"core-1.jar", "extra-1.jar", "core-2.jar", "extra-2.jar"}),
                   doors = project("Doors", {"doors-1.jar", "doors-2.jar"}), gate = project("Gate", {"gate-1.jar"}),
                   roof = project("Roof", {"roof-1.jar"});
        missing = wind[1].url.substr(server.url().size());
        server.serve(missing, {.body = testing::make_zip({{"other", "wind"}})});  // its digest is wrong for good
        const Version first{"1",
                            "1.20.1",
                            {lamps[0], wind[0], old[0], parts[0], parts[1]},
                            {{"options.txt", "jump: space"},
                             {"config/a", "1"},
                             {"config/same", "same"},
                             {"config/left", "left"},
                             {"config/mine", "left"},
                             {"config/shape", "file"},
                             {"config/deep/inner", "file"},
                             {"mods/x.jar.disabled", "x"},
                             {"saves/Hut/level.dat", "hut"},
                             {"saves/Hut/region/r", "hut"}}};
        const Version second{"2",
                             "1.21.1",
                             {lamps[1], wind[1], parts[2], parts[3], doors[1], gate[0], roof[0]},
                             {{"config/a", "2"},
                              {"config/same", "same"},
                              {"config/shape/inner", "folder"},
                              {"config/deep", "folder"},
                              {"mods/x.jar", "x"},
                              {"saves/Hut/level.dat", "other"},
                              {"saves/New/level.dat", "new"}}};
        for (const PublishedFile& mod : second.mods) next_mods.push_back(mod.url.substr(server.url().size()));
        install_first(first);
        publish_next(second);
        CHECK(minecraft() == "1.20.1");
        const auto switch_off = [&](const std::string& path) {
            fs::rename(game(id) / path, game(id) / (path + ".disabled"));
        };
        switch_off("mods/lamps-1.jar");
        switch_off("mods/core-1.jar");
        switch_off("mods/wind-1.jar");
        write(id, "options.txt", "jump: enter");
        write(id, "config/same", "mine");
        write(id, "config/mine", "mine");
        write(id, "saves/Hut/level.dat", "played");
        fs::remove(game(id) / "saves/Hut/region/r");
        write(id, "mods/own.jar", "own");
        write(id, "mods/old-1.jar", "mine");
        write(id, "mods/gate-1.jar.disabled", "own");
        write(id, "mods/roof-1.jar", "own");
        write(id, "mods/doors-1.jar", "doors-1.jar");
        change_record<UserContent>(launcher.paths.user_content(id), [&](UserContent& own) {
            UserItem item{.name = "Doors", .filename = "doors-1.jar", .path = "mods/doors-1.jar", .category = "mods"};
            item.hash = doors[0].sha512;
            item.hash_format = "sha512";
            item.source = provider();
            if (item.source == "modrinth") item.modrinth_id = doors[0].project_id;
            else item.curseforge_id = std::stoll(doors[0].project_id);
            own.items.push_back(item);
        });
    }

    const Tree after = {
        {"options.txt", "jump: enter"},
        {"config/a", "2"},
        {"config/same", "mine"},
        {"config/mine", "mine"},
        {"config/shape/inner", "folder"},
        {"config/deep", "folder"},
        {"saves/Hut/level.dat", "played"},
        {"saves/New/level.dat", "new"},
        {"mods/x.jar", "x"},
        {"mods/own.jar", "own"},
        {"mods/old-1.jar.disabled", "mine"},  // the pack's, but changed
        {"mods/lamps-2.jar.disabled", "lamps-2.jar"},
        {"mods/core-2.jar.disabled", "core-2.jar"},
        {"mods/extra-2.jar", "extra-2.jar"},
        {"mods/wind-1.jar.disabled", "wind-1.jar"},  // its successor cannot be had
        {"mods/doors-2.jar", "doors-2.jar"},
        {"mods/gate-1.jar", "gate-1.jar"},
        {"mods/gate-1.jar.disabled", "own"},
        {"mods/roof-1.jar", "roof-1.jar"},
        {"mods/roof-1.jar.disabled", "own"},
    };

    std::function<void()> on_imported;
    std::function<std::string(const Version&)> share;  // publishes it as an author does
    std::string missing;                               // where the server would have it
    std::vector<std::string> next_mods;                // where it has those of the second version
    std::string road, id, next, pack_id;
};

// An update in a process of its own, which can be killed, or one that is cancelled.
struct Disturbed : Promises {
    // That of the test "changes an instance for another test".
    base::Command update_command() const {
        base::Command command{{"/proc/self/exe", "-ns", "-tc=changes an instance for another test*"}};
        command.environment = {{"PACK_SERVICES", folder.path() / "services.json"},
                               {"PACK_DATA", folder.path() / "data"},
                               {"PACK_ROAD", road},
                               {"PACK_INSTANCE", id},
                               {"PACK_NEXT", next}};
        return command;
    }

    template <class HasBegun>
    void run_and_kill(const HasBegun& has_begun, std::chrono::microseconds later) {
        server.forget_requests();
        base::Process child(update_command(), base::Process::Output::drop);
        while (!has_begun() && !child.wait_for(std::chrono::milliseconds(0))) {}
        std::this_thread::sleep_for(later);
        child.kill();
        child.wait();
    }
    void run_and_kill(std::chrono::microseconds after) {
        run_and_kill([&] { return !server.requests().empty(); }, after);
    }

    void run_and_cancel(std::chrono::microseconds after) {
        std::stop_source stop;
        const std::jthread canceller([&] {
            std::this_thread::sleep_for(after);
            stop.request_stop();
        });
        try {
            update_on(launcher, road, id, next, stop.get_token());
        } catch (const base::Cancelled&) {   // else it was quicker
        } catch (const PackUnreachable&) {}  // or a server fails
    }
};

}  // namespace Vornick_core
