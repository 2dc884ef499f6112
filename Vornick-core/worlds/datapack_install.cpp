/*
 * Installs a datapack from a provider into one world and records where it came from. The version
 * is chosen and its file fetched beside its place; then whatever the player may have made there is
 * put aside, and the new file takes the place. After that come the former files of the same
 * project and the record. This order means that a failed download changes nothing in the world,
 * and that a failure to save the record does not undo the install.
 */
#include "Vornick-core/worlds/datapack_install.h"

#include "Vornick-core/content/arriving.h"
#include "Vornick-core/content/fit.h"
#include "Vornick-core/content/places.h"
#include "Vornick-core/record_file.h"
#include "Vornick-core/worlds/datapacks.h"
#include "Vornick-core/worlds/worlds.h"
#include "base/trash.h"
#include "packwiz/providers/fetch.h"
#include "packwiz/providers/provider.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>

namespace Vornick_core::saves {
namespace {

using packwiz::ResolvedVersion;

// A version asked for by its id is not replaced by another if it cannot be found: that ends in the
// same error as an empty list. Without an id the first of the provider's list is taken.
ResolvedVersion choose_version(packwiz::Provider& provider, const std::string& project_id,
                               const std::optional<std::string>& version_id, const Fit& fit) {
    if (version_id) {
        if (auto version = provider.resolve_version({project_id, *version_id})) return *std::move(version);
    } else {
        auto versions = provider.list_versions(project_id, fit.game_version, fit.loader);
        if (!versions.empty()) return std::move(versions.front());
    }
    throw ModpackError("No datapack version for Minecraft " + fit.game_version);
}

// What cannot be fetched again goes to the trash or, where there is none, stays beside its place, switched off.
void keep(const fs::path& datapack) {
    std::error_code missing;
    // The order matters: a missing file needs nothing, the trash is tried next, and a file that is
    // switched off already stays as it is.
    if (!fs::exists(datapack, missing) || base::move_to_trash(datapack) || datapack.extension() == ".disabled") return;
    packwiz::ContentFolder(datapack.parent_path()).step_aside(datapack.filename().string());
}

// Of the same project: whatever form its file has.
void remove_former(const fs::path& datapacks, const TrackedDatapack& former, const std::string& installed) {
    // Switching a datapack off renames its file, while the record may still have the plain name,
    // so both are tried. A failure with one does not keep the other from its turn.
    for (const std::string& name : {former.filename, former.filename + ".disabled"}) try {
            // The new file is in place by now. When caves.zip replaces caves.zip, just
            // caves.zip.disabled is left to deal with.
            if (name == installed) continue;
            if (can_be_fetched(former, datapacks / name)) fs::remove(datapacks / name);
            else keep(datapacks / name);
        } catch (const std::system_error&) {
            // It stays beside the new one, where the user can remove it.
        }
}

}  // namespace

std::string install_datapack(const Launcher& launcher, const std::string& instance_id, const std::string& world,
                             packwiz::Source source, const std::string& project_id,
                             const std::optional<std::string>& version_id, std::stop_token stop) {
    if (!valid_world_folder(world)) throw ModpackError("invalid datapack name");
    const fs::path saves = launcher.paths.instance_saves_dir(instance_id),
                   index = launcher.paths.datapacks_index(instance_id);
    check_world(saves, world);
    const ArrivingContent arriving(launcher, instance_id);
    TrackedDatapack installed{.source = source, .project_id = project_id};
    const auto provider = launcher.provider(source, packwiz::Urgency::waiting, stop);
    with_io_errors([&] {
        with_modpack_errors([&] {
            const ResolvedVersion version =
                choose_version(*provider, project_id, version_id, fit_for(launcher, instance_id, "datapack"));
            // The provider's file name becomes part of a path, so it passes the same check as a
            // world's name.
            if (!valid_world_folder(version.filename)) throw ModpackError("invalid datapack name");
            check_may_be_fetched(version, project_id);
            const fs::path target = datapacks_dir(saves, world) / version.filename;
            try {
                // Fetched before the old file is touched: a corrupt download throws here, and the
                // world keeps what it has.
                base::PendingFile file = packwiz::fetch_file(version, target, launcher.cf_key(), stop);
                // Computed from the bytes that arrived, so that a later install can tell this file
                // from one the player has edited.
                installed.sha1 = base::file_digest(base::DigestKind::sha1, file.path());
                const auto is_there = [&](const TrackedDatapack& one) {
                    return one.filename == version.filename && can_be_fetched(one, target);
                };
                // The file in the way is put aside unless the record shows that it can be fetched
                // again. A datapack the player made has no entry, so it is kept.
                if (std::ranges::none_of(load_record<DatapackIndex>(index).worlds[world], is_there)) keep(target);
                file.commit(base::Flush::yes);
            } catch (const packwiz::CorruptDownload&) {
                throw ModpackError("Downloaded file failed hash verification");
            }
            installed.version_id = version.version_id;
            installed.filename = version.filename;
        });
    });

    // It is there: what fails from here on costs only what the list says of it.
    auto before = load_record<DatapackIndex>(index);
    // The entries are read before the record changes below, which drops them and with them the
    // names of the former files.
    for (const TrackedDatapack& one : before.worlds[world])
        if (one.project_id == project_id) remove_former(datapacks_dir(saves, world), one, installed.filename);
    // One project is asked for, so the first answer is the one. If it is empty, the record goes
    // without title, description and icon.
    if (const auto project = provider->projects({&project_id, 1}).front()) {
        installed.title = project->title;
        installed.description = project->description;
        installed.icon_url = project->icon_url;
    }
    try {
        change_record<DatapackIndex>(index, [&](DatapackIndex& all) {
            std::vector<TrackedDatapack>& datapacks = all.worlds[world];
            // The same name also counts, since the new file has taken the place of another
            // project's. One entry is left for this file and this project.
            std::erase_if(datapacks, [&](const TrackedDatapack& one) {
                return one.filename == installed.filename || one.project_id == project_id;
            });
            datapacks.push_back(installed);
        });
    } catch (const CoreError&) {}
    return installed.filename;
}

}  // namespace Vornick_core::saves
