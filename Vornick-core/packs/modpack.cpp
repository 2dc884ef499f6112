#include "Vornick-core/packs/modpack.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/provider_pack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/names.h"
#include "base/text.h"

#include <utility>

namespace Vornick_core {
namespace {

std::set<std::string> as_set(const std::vector<std::string>& list) { return {list.begin(), list.end()}; }

// The record may have changed while the pack was fetched.
void follow_pack(Launcher& launcher, const Instance& before, const packwiz::Synchronised& result) {
    const packwiz::model::Versions& versions = result.pack.versions;
    const std::set<std::string> optional = as_set(result.manifest.optional);
    const auto [loader, loader_version] = loader_from_pack(versions);
    launcher.instances.change(before.id, [&](Instance& instance) {
        if (instance.pack != before.pack) return;
        if (instance.loader != loader || instance.modpack_locked) {
            instance.loader = loader;
            instance.loader_version = loader_version;
        }
        if (instance.modpack_locked && versions.minecraft) instance.minecraft_version = *versions.minecraft;
        // What left the pack would make every synchronisation look for it again.
        const bool has_optional_parts = !std::get<PackwizPack>(instance.pack).unsup;  // else they are flavours
        if (has_optional_parts && instance.optional_mods && instance.optional_mods == before.optional_mods)
            std::erase_if(*instance.optional_mods, [&](const std::string& id) { return !optional.contains(id); });
    });
}

void sync(Launcher& launcher, const Instance& instance, SyncMode mode, const OnProgress& on_progress,
          const std::stop_token& stop) {
    const packwiz::OnSyncProgress report = as_launch_progress(instance.id, on_progress);
    if (provider_pack_of(instance)) return update_modpack(launcher, instance.id, {}, {}, report, stop);
    const std::string before = installed_pack(launcher, instance.id).pack_version;
    const packwiz::Synchronised result = with_modpack_errors([&] {
        packwiz::SyncOptions options = sync_options(launcher, instance);
        options.replace_preserved = mode == SyncMode::reinstall;
        return launcher.pack_installer().sync(options, mode != SyncMode::update, report, stop);
    });
    follow_pack(launcher, instance, result);
    if (!before.empty() && before != result.pack.version) follow_feeds(launcher, instance.id, stop);
}

}  // namespace

packwiz::Manifest installed_pack(const Launcher& launcher, const std::string& instance_id) {
    return with_modpack_errors([&] { return packwiz::Manifest::load(launcher.paths.modpack_manifest(instance_id)); });
}

packwiz::OnSyncProgress as_launch_progress(std::string instance_id, OnProgress on_progress) {
    return [=](const packwiz::SyncProgress& progress) {
        const bool fetching = progress.stage == packwiz::SyncProgress::fetching;
        on_progress({instance_id, fetching ? LaunchStage::checking_updates : LaunchStage::syncing_modpack,
                     progress.message, progress.total == 0 ? 0 : progress.current, progress.total});
    };
}

packwiz::SyncOptions sync_options(const Launcher& launcher, const Instance& instance) {
    const auto* pack = std::get_if<PackwizPack>(&instance.pack);
    if (!pack) throw ModpackError("this instance follows no modpack");
    packwiz::SyncOptions options{.pack_url = pack->url,
                                 .game_dir = launcher.paths.instance_game_dir(instance.id),
                                 .manifest_path = launcher.paths.modpack_manifest(instance.id),
                                 .unsup = pack->unsup,
                                 .public_key = instance.unsup_public_key,
                                 .keep_all_flavors = instance.share.has_value()};
    if (instance.optional_mods) options.optional.metafiles = as_set(*instance.optional_mods);
    if (instance.unsup_flavors) options.flavors = as_set(*instance.unsup_flavors);
    return options;
}

void sync_modpack(Launcher& launcher, const std::string& instance_id, SyncMode mode, const OnProgress& on_progress,
                  const std::stop_token& stop) {
    sync(launcher, launcher.instances.get(instance_id), mode, on_progress, stop);
}

void update_before_launch(Launcher& launcher, const std::string& instance_id, const OnProgress& on_progress,
                          const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    if (provider_pack_of(instance)) {
        const PackState state = instance.modpack_locked ? pack_state(launcher, instance) : PackState::complete;
        if (state == PackState::complete) return;
        try {
            sync(launcher, instance, SyncMode::update, on_progress, stop);
        } catch (const ModpackError&) {
            if (state != PackState::playable) throw;
            on_progress({instance.id, LaunchStage::syncing_modpack,
                         "The rest of the modpack cannot be had now: playing what is installed"});
        }
        return;
    }
    if (!std::holds_alternative<PackwizPack>(instance.pack)) return;
    const packwiz::Manifest installed = installed_pack(launcher, instance.id);
    const bool stays = !installed.index_hash.empty() && !instance.modpack_locked;
    on_progress({instance.id, LaunchStage::checking_updates,
                 stays ? "Modpack unlocked — skipping auto-update" : "Checking for modpack updates"});
    if (stays) return;
    try {
        sync(launcher, instance, SyncMode::update, on_progress, stop);
    } catch (const PackUnreachable&) {
        if (!installed.complete) throw;
        on_progress({instance.id, LaunchStage::syncing_modpack,
                     "No answer from the modpack's server: playing what is installed"});
    }
}

json::Fields ModpackStatus::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModpackStatus::installed_version>("installed_version"),
        json::required<&ModpackStatus::latest_version>("latest_version"),
        json::required<&ModpackStatus::name>("name"),
        json::required<&ModpackStatus::update_available>("update_available"),
        json::required<&ModpackStatus::complete>("complete"),
        json::required<&ModpackStatus::failed>("failed"),
        json::required<&ModpackStatus::failures>("failures"),
        json::required<&ModpackStatus::neoforge_version>("neoforge_version"),
        json::required<&ModpackStatus::minecraft_version>("minecraft_version"),
    };
    return {"ModpackStatus", fields};
}

ModpackStatus modpack_status(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    packwiz::Manifest installed = installed_pack(launcher, instance_id);
    ModpackStatus status;
    status.complete = installed.complete;
    status.failed = std::move(installed.failed);
    status.failures = std::move(installed.failures);
    if (!installed.pack_version.empty()) status.installed_version = installed.pack_version;

    const auto* source = std::get_if<PackwizPack>(&instance.pack);
    if (source && !base::trim(source->url).empty()) {
        const packwiz::model::Pack pack =
            with_modpack_errors([&] { return launcher.pack_installer().fetch_pack(source->url, stop); });
        status.latest_version = pack.version;
        status.name = pack.name;
        status.update_available = status.installed_version != pack.version || !installed.complete;
        status.neoforge_version = pack.versions.neoforge;
        status.minecraft_version = pack.versions.minecraft;
    } else {
        status.latest_version = installed.pack_version;
        status.update_available = !installed.files.empty() && !installed.complete;
        status.neoforge_version = installed.neoforge_version;
        status.minecraft_version =
            installed.minecraft_version ? installed.minecraft_version : instance.minecraft_version;
    }
    return status;
}

void remove_loader(const Launcher& launcher, const packwiz::Manifest& installed) {
    const auto& version = installed.neoforge_version;
    if (!version || !base::is_plain_name(*version)) return;
    const fs::path folder = launcher.paths.shared_dir() / "versions" / ("neoforge-" + *version);
    std::error_code error;
    fs::remove_all(folder, error);
    if (error) throw IoError(folder, error);
}

}  // namespace Vornick_core
