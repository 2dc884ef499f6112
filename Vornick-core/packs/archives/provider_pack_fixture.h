// For tests: a launcher beside providers with a few mods, and modpacks made of them.
#pragma once

#include "Vornick-core/packs/archives/provider_pack.h"
#include "base/services.h"
#include "packwiz/sync/manifest.h"
#include "testing/content_services.h"

#include <map>

namespace Vornick_core {

using testing::PublishedFile;
using Tree = std::map<std::string, std::string>;  // content by path

inline Tree files_below(const fs::path& folder) {
    Tree out;
    std::error_code missing;
    for (const auto& entry : fs::recursive_directory_iterator(folder, missing))
        if (entry.is_regular_file())
            out[entry.path().lexically_relative(folder).string()] = base::read_file(entry.path());
    return out;
}

struct Packs {
    testing::StandIn server;
    testing::ContentServices content{server};
    base::PrivateFolder folder{fs::exists("/dev/shm") ? "/dev/shm" : fs::temp_directory_path()};  // quick to flush
    Launcher launcher{folder.path() / "data"};
    std::vector<std::string> reports;
    Instance created;  // the last one, before its pack had arrived

    Packs() {
        base::use_services(server.services());
        launcher.paths.ensure_base();
    }

    PublishedFile publish(const std::string& provider, const std::string& name, const std::string& type = "mod",
                          bool manual_only = false) {
        return content
            .publish(
                provider,
                {.title = name, .type = type, .files = {{.name = name, .bytes = name, .manual_only = manual_only}}})
            .files.front();
    }
    PackVersion publish_pack(const testing::PackArchive& pack, const std::string& id = "") {
        const auto project = content.publish(
            pack.provider,
            {.title = pack.name, .type = "modpack", .files = {{.name = "pack.zip", .bytes = pack.bytes()}}, .id = id});
        return {pack.provider, project.id, project.files.back().version_id};
    }

    packwiz::OnSyncProgress progress() {
        return [this](const packwiz::SyncProgress& report) { reports.push_back(report.message); };
    }
    Instance install(const PackVersion& pack, const PackChoices& choices = {}) {
        return install_modpack(launcher, pack, choices, [&](const Instance& now) { created = now; }, progress(), {});
    }
    void update(const std::string& id, const std::optional<std::string>& version = {}) {
        update_modpack(launcher, id, version, {}, progress(), {});
    }
    fs::path game(const std::string& id) { return launcher.paths.instance_game_dir(id); }
    packwiz::Manifest record(const std::string& id) {
        return packwiz::Manifest::load(launcher.paths.modpack_manifest(id));
    }

    Tree tree(const std::string& id) { return files_below(game(id)); }
    void write(const std::string& id, const std::string& path, const std::string& text) {
        base::create_folders((game(id) / path).parent_path());
        base::replace_file(game(id) / path, text);
    }
};

}  // namespace Vornick_core
