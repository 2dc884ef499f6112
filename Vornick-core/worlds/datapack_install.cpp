#include "Vornick-core/worlds/datapack_install.h"

#include "Vornick-core/record_file.h"
#include "Vornick-core/worlds/datapacks.h"
#include "Vornick-core/worlds/worlds.h"
#include "base/download.h"
#include "packwiz/hash.h"
#include "packwiz/providers/provider.h"
#include "packwiz/request.h"

namespace Vornick_core::saves {
namespace {

using packwiz::ResolvedVersion;

ResolvedVersion choose_version(packwiz::Provider& provider, const std::string& source, const std::string& project_id,
                               const std::optional<std::string>& version_id, const std::string& game_version) {
    if (version_id) {
        if (auto version = provider.resolve_version({project_id, *version_id})) return *std::move(version);
    } else {
        // Modrinth tells datapacks from the mods of the same project by a loader of that name.
        const auto loader = source == "curseforge" ? std::nullopt : std::optional<std::string>("datapack");
        auto versions = provider.list_versions(project_id, game_version, loader);
        if (!versions.empty()) return std::move(versions.front());
    }
    throw ModpackError("No datapack version for Minecraft " + game_version);
}

// In place once its digest is right.
void fetch(const ResolvedVersion& version, const fs::path& target, const std::string& curseforge_key,
           std::stop_token stop) {
    const std::string expected = version.sha512.value_or("").empty() ? version.sha1.value_or("") : *version.sha512;
    const auto kind = expected.size() == 128 ? base::DigestKind::sha512 : base::DigestKind::sha1;
    auto [digest, file] = http::download(packwiz::request(version.url, curseforge_key), target, kind, {}, stop);
    if (!expected.empty() && !packwiz::same_digest(digest, expected))
        throw ModpackError("Downloaded file failed hash verification");
    file.commit(base::Flush::yes);
}

// Of the same project: whatever form its file has.
void remove_former(const fs::path& saves, const fs::path& index, const std::string& world, const std::string& former,
                   const std::string& installed) {
    for (const std::string& name : {former, former + ".disabled"}) try {
            if (name != installed) remove_datapack(saves, world, name, index);
        } catch (const CoreError&) {
            // It stays beside the new one, where the user can remove it.
        }
}

}  // namespace

std::string install_datapack(const Launcher& launcher, const std::string& instance_id, const std::string& world,
                             const std::string& source, const std::string& project_id,
                             const std::optional<std::string>& version_id, std::stop_token stop) {
    if (!valid_world_folder(world)) throw ModpackError("invalid datapack name");
    const fs::path saves = launcher.paths.instance_saves_dir(instance_id),
                   index = launcher.paths.datapacks_index(instance_id);
    TrackedDatapack installed{.source = source, .project_id = project_id};
    const auto provider = launcher.provider(source, packwiz::Urgency::waiting, stop);
    try {
        const ResolvedVersion version = choose_version(*provider, source, project_id, version_id,
                                                       launcher.instances.get(instance_id).minecraft_version);
        if (!valid_world_folder(version.filename)) throw ModpackError("invalid datapack name");
        if (version.manual_only)
            throw ModpackError("the author of " + version.filename + " lets it be downloaded from its own page only");
        with_io_errors(
            [&] { fetch(version, datapacks_dir(saves, world) / version.filename, launcher.cf_key(), stop); });
        installed.version_id = version.version_id;
        installed.filename = version.filename;
    } catch (const packwiz::Error& error) { throw ModpackError(error.what()); } catch (const http::Error& error) {
        throw ModpackError(error.what());
    }

    // It is there: what fails from here on costs only what the list says of it.
    for (const TrackedDatapack& one : load_record<DatapackIndex>(index).worlds[world])
        if (one.project_id == project_id) remove_former(saves, index, world, one.filename, installed.filename);
    if (const auto project = provider->project(project_id)) {
        installed.title = project->title;
        installed.description = project->description;
        installed.icon_url = project->icon_url;
    }
    try {
        change_record<DatapackIndex>(index, [&](DatapackIndex& all) {
            std::vector<TrackedDatapack>& datapacks = all.worlds[world];
            std::erase_if(datapacks, [&](const TrackedDatapack& one) {
                return one.filename == installed.filename || one.project_id == project_id;
            });
            datapacks.push_back(installed);
        });
    } catch (const CoreError&) {}
    return installed.filename;
}

}  // namespace Vornick_core::saves
