#include "Vornick-core/packs/installed_pack.h"

#include "Vornick-core/content/placement.h"
#include "Vornick-core/content/players_pack.h"
#include "Vornick-core/error.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "packwiz/content_kinds.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <chrono>

namespace Vornick_core {
namespace {

bool has_changed(const packwiz::model::Versions& before, const packwiz::model::Versions& now) {
    if (!before.minecraft) return false;
    const bool knows_loader = before.neoforge || before.forge || before.fabric || before.quilt;
    return before.minecraft != now.minecraft ||
           (knows_loader && loader_from_pack(before) != loader_from_pack(now));  // older records have few loaders
}

void take_versions(Instance& instance, const packwiz::Manifest& before, const packwiz::Manifest& installed) {
    const packwiz::model::Versions versions = installed.versions();
    const bool follows = instance.modpack_locked || has_changed(before.versions(), versions) || installed.shared_copy;
    const auto [loader, loader_version] = loader_from_pack(versions);
    if (follows || instance.loader != loader) {
        instance.loader = loader;
        instance.loader_version = loader_version;
    }
    if (follows && is_set(versions.minecraft)) instance.minecraft_version = *versions.minecraft;
}

}  // namespace

void take_back_versions(Instance& instance, const packwiz::Manifest& installed) {
    const packwiz::model::Versions versions = installed.versions();
    if (is_set(versions.minecraft)) instance.minecraft_version = *versions.minecraft;
    const auto [loader, loader_version] = loader_from_pack(versions);
    if (loader == LoaderKind::vanilla) return;  // or an older record, which does not name it
    instance.loader = loader;
    instance.loader_version = loader_version;
}

packwiz::InstallPlace install_place(const Paths& paths, const std::string& id) {
    return {paths.instance_game_dir(id), paths.modpack_manifest(id)};
}

packwiz::Manifest installed_pack(const Launcher& launcher, const std::string& id) {
    return with_modpack_errors([&] { return packwiz::Manifest::load(launcher.paths.modpack_manifest(id)); });
}

PackState pack_state(const Launcher& launcher, const Instance& instance) {
    if (!follows_pack(launcher, instance)) return PackState::complete;
    const packwiz::Manifest installed = installed_pack(launcher, instance.id);
    const packwiz::InstallPlace place = install_place(launcher.paths, instance.id);
    const auto has_mods = [&] {
        const packwiz::ContentFolder content(place.game_folder);
        return has_all_mods(content, installed, packwiz::UserContent::load(place.user_content()));
    };
    // In an unlocked pack the player may have deleted some.
    const bool is_whole = installed.is_playable() && !is_interrupted(place) && (!instance.modpack_locked || has_mods());
    if (!is_whole) return PackState::unfinished;
    return installed.complete ? PackState::complete : PackState::playable;
}

packwiz::OnInstalled follow_installed(Launcher& launcher, const std::string& id) {
    return [&launcher, begun = launcher.instances.get(id)](const packwiz::Manifest& before,
                                                           const packwiz::Manifest& installed) {
        // The record may have changed while the pack was fetched.
        launcher.instances.change(begun.id, [&](Instance& instance) {
            if (instance.pack != begun.pack) return;
            take_versions(instance, before, installed);
            instance.installing = false;
            // The pack took the place of the shared copy, and its other authors' files went with that.
            if (instance.share && before.shared_copy && !installed.shared_copy) instance.behind_share = true;
            // The player's choice names the parts as this version does, from now on.
            if (const auto* pack = std::get_if<PackwizPack>(&instance.pack)) {
                if (pack->unsup && instance.unsup_flavors && instance.unsup_flavors == begun.unsup_flavors)
                    instance.unsup_flavors = installed.flavors;
                if (!pack->unsup && installed.choices && instance.optional_mods == begun.optional_mods)
                    instance.optional_mods = installed.wanted_parts();
                return;
            }
            if (installed.shared_copy) return;
            instance.optional_mods = installed.wanted_parts();
            if (auto* modrinth = std::get_if<ModrinthPack>(&instance.pack))
                modrinth->version_id = installed.pack_version;
            if (auto* curseforge = std::get_if<CurseforgePack>(&instance.pack))
                curseforge->file_id = installed.pack_version;
        });
    };
}

bool follows_pack(const Launcher& launcher, const Instance& instance) {
    return !std::holds_alternative<NoPack>(instance.pack) || kept_archive_provider(launcher.paths, instance);
}

std::optional<packwiz::Source> kept_archive_provider(const Paths& paths, const Instance& instance) {
    std::error_code missing;
    if (std::holds_alternative<NoPack>(instance.pack))
        for (const packwiz::Source provider : packwiz::Source::all)
            if (fs::exists(paths.kept_archive(instance.id, provider), missing)) return provider;
    return std::nullopt;
}

void finish_installation(Launcher& launcher, const std::string& id, const std::stop_token& stop) {
    finish_placement(launcher, id, stop);
    const packwiz::InstallPlace place = install_place(launcher.paths, id);
    if (is_interrupted(place))
        with_modpack_errors([&] {
            with_io_errors([&] {
                const base::Turn turn = packwiz::installation_turn(place.game_folder, stop);
                finish_interrupted(place, follow_installed(launcher, id), stop);
            });
        });
    take_back_content(launcher, id);
}

void finish_installations(Launcher& launcher) {
    for (const Instance& instance : launcher.instances.list().instances) try {
            finish_installation(launcher, instance.id, {});
            if (instance.installing && launcher.instances.get(instance.id).installing)
                launcher.instances.undo(instance.id);
        } catch (const CoreError&) {}  // its next launch tells why
}

void remove_leftovers(const Launcher& launcher) {
    base::remove_leftovers(launcher.paths.modpack_cache_dir());
    for (const Instance& instance : launcher.instances.list().instances) {
        const packwiz::InstallPlace place = install_place(launcher.paths, instance.id);
        for (const packwiz::ContentKind& kind : packwiz::content_kinds)
            base::remove_leftovers(place.game_folder / kind.folder);
        // What has arrived is kept for a while: the player may go on.
        const base::Turn turn = packwiz::installation_turn(place.game_folder, {});
        std::error_code error;
        const auto last_write = fs::last_write_time(place.staging(), error);
        if (!error && !is_interrupted(place) &&
            last_write < fs::file_time_type::clock::now() - std::chrono::hours(24 * 7))
            fs::remove_all(place.staging(), error);
    }
}

}  // namespace Vornick_core
