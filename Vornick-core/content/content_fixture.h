// An instance with content, for tests.
#pragma once

#include "Vornick-core/content/installed.h"
#include "Vornick-core/content/user_content.h"
#include "Vornick-core/record_file.h"
#include "packwiz/sync/manifest.h"

#include <map>
#include <string>
#include <vector>

namespace Vornick_core {

struct ContentFixture {
    const base::PrivateFolder folder;
    Launcher launcher{folder.path()};
    const fs::path game = launcher.paths.instance_game_dir("a");

    // In memory, if there is any: quick to flush. Only a real disk has a trash.
    explicit ContentFixture(bool on_disk = false)
        : folder(!on_disk && fs::exists("/dev/shm") ? "/dev/shm" : fs::temp_directory_path()) {
        Instance instance;
        instance.id = instance.name = "a";
        instance.minecraft_version = "1.20.1";
        instance.loader = LoaderKind::fabric;
        instance.modpack_locked = false;
        launcher.instances.create(instance);
    }

    void write(const std::string& path, const std::string& bytes = "") const {
        base::create_folders((game / path).parent_path());
        base::replace_file(game / path, bytes);
    }

    // Content files with what they hold.
    std::map<std::string, std::string> files() const {
        std::map<std::string, std::string> out;
        for (const char* place : {"mods", "resourcepacks", "shaderpacks"})
            if (fs::exists(game / place))
                for (const auto& file : fs::directory_iterator(game / place))
                    out[place + ('/' + file.path().filename().string())] = base::read_file(file.path());
        return out;
    }

    // One line for each row: "+mods/a.jar", "-" when it is off, with " pack" after the pack's own.
    std::vector<std::string> list() const {
        std::vector<std::string> out;
        for (const InstalledMod& mod : list_mods(launcher, "a"))
            out.push_back((mod.enabled ? "+" : "-") + mod.path + (mod.managed ? " pack" : ""));
        return out;
    }

    std::vector<UserItem> own() const { return load_record<UserContent>(launcher.paths.user_content("a")).items; }

    // As if a pack had brought these mods.
    void record_pack(const std::vector<packwiz::ManagedMod>& mods) const {
        packwiz::Manifest pack;
        pack.mods = mods;
        pack.save(launcher.paths.modpack_manifest("a"));
    }
    void record_own(const std::vector<UserItem>& items) const {
        change_record<UserContent>(launcher.paths.user_content("a"), [&](UserContent& own) { own.items = items; });
    }
};

}  // namespace Vornick_core
