#include "Vornick-core/packs/modpack.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/provider_pack.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "Vornick-core/record_file.h"
#include "base/cancelled.h"
#include "base/names.h"
#include "base/text.h"
#include "base/threads.h"
#include "packwiz/request.h"
#include "tillvane/forge/versions.h"

#include <algorithm>
#include <utility>

namespace Vornick_core {
namespace {

std::set<std::string> as_set(const std::vector<std::string>& list) { return {list.begin(), list.end()}; }

// Of a pack that comes as an archive.
std::optional<packwiz::Source> archive_provider(const Launcher& launcher, const Instance& instance) {
    const auto pack = provider_pack_of(instance);
    return pack ? pack->source : kept_archive_provider(launcher.paths, instance);
}

void sync_packwiz(Launcher& launcher, const Instance& instance, SyncMode mode, bool is_awaited,
                  const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    bool is_new_version = false;
    with_modpack_errors([&] {
        packwiz::SyncOptions options = sync_options(launcher, instance);
        options.replace_preserved = mode == SyncMode::reinstall;
        options.goes_on = mode == SyncMode::go_on;
        options.is_awaited = is_awaited;
        options.on_installed = [&, follow = follow_installed(launcher, instance.id)](const auto& before,
                                                                                     const auto& installed) {
            follow(before, installed);
            is_new_version |= !before.pack_version.empty() && before.pack_version != installed.pack_version;
        };
        const bool force = mode == SyncMode::repair || mode == SyncMode::reinstall;
        launcher.pack_installer().sync(options, force, on_progress, stop);
    });
    if (is_new_version) try {
            const base::TimeLimit limit(packwiz::players_patience, stop);
            follow_feeds(launcher, instance.id, limit.token());
        } catch (const base::Cancelled&) {}  // too late: the pack is there
}

// Nothing when its record is damaged: that is mended by installing again.
std::optional<PackState> known_state(const Launcher& launcher, const Instance& instance) {
    try {
        return pack_state(launcher, instance);
    } catch (const ModpackError&) { return std::nullopt; }
}

}  // namespace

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
    const Instance instance = launcher.instances.get(instance_id);
    const packwiz::OnSyncProgress report = as_launch_progress(instance_id, on_progress);
    if (!archive_provider(launcher, instance)) return sync_packwiz(launcher, instance, mode, false, report, stop);
    const packwiz::Stopped stopped = packwiz::Stopped::load(install_place(launcher.paths, instance_id));
    const bool goes_on_there = mode == SyncMode::update || mode == SyncMode::go_on;
    std::optional<std::string> version;  // a shared copy's is none of the provider's
    if (goes_on_there && !stopped.shared_copy && !stopped.version.empty()) version = stopped.version;
    update_modpack(launcher, instance_id, version, {}, report, stop, mode == SyncMode::go_on);
}

void update_before_launch(Launcher& launcher, const std::string& instance_id, const OnProgress& on_progress,
                          const std::stop_token& stop) {
    finish_installation(launcher, instance_id, stop);
    const Instance instance = launcher.instances.get(instance_id);
    if (!follows_pack(launcher, instance)) return;
    const std::optional<PackState> state = known_state(launcher, instance);
    const bool is_playable = state && state != PackState::unfinished;
    const bool stays = is_playable && !instance.modpack_locked;
    const bool may_change = std::holds_alternative<PackwizPack>(instance.pack);  // the others name their version
    if (may_change)
        on_progress({instance.id, LaunchStage::checking_updates,
                     stays ? "Modpack unlocked — skipping auto-update" : "Checking for modpack updates"});
    if (stays || (state == PackState::complete && !may_change)) return;
    const auto tell_what_is_missing = [&] {
        on_progress({instance.id, LaunchStage::syncing_modpack,
                     state == PackState::complete
                         ? "The modpack cannot be updated now: playing what is installed"
                         : "The rest of the modpack cannot be had now: playing what is installed"});
    };
    const packwiz::OnSyncProgress report = as_launch_progress(instance_id, on_progress);
    const auto provider = archive_provider(launcher, instance);
    const auto may_be_mended = [&] {
        const packwiz::Manifest installed = installed_pack(launcher, instance_id);
        return (installed.in_doubt || may_be_back(installed.failures, launcher.cf_key(), stop)) &&
               is_reachable(*provider, stop);
    };
    if (is_playable && provider && !may_be_mended()) return tell_what_is_missing();
    try {
        if (provider) update_modpack(launcher, instance_id, {}, {}, report, stop);
        else sync_packwiz(launcher, instance, SyncMode::update, is_playable, report, stop);
    } catch (const ModpackError&) {
        // Also when a network that wants a sign-in first answers with a page of its own.
        if (known_state(launcher, instance).value_or(PackState::unfinished) == PackState::unfinished) throw;
        tell_what_is_missing();
    }
}

json::Fields ModpackStatus::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModpackStatus::installed_version>("installed_version"),
        json::required<&ModpackStatus::latest_version>("latest_version"),
        json::required<&ModpackStatus::name>("name"),
        json::required<&ModpackStatus::update_available>("update_available"),
        json::required<&ModpackStatus::complete>("complete"),
        json::required<&ModpackStatus::playable>("playable"),
        json::required<&ModpackStatus::failed>("failed"),
        json::required<&ModpackStatus::failures>("failures"),
        json::required<&ModpackStatus::stopped>("stopped"),
        json::required<&ModpackStatus::shared_copy>("shared_copy"),
        json::required<&ModpackStatus::neoforge_version>("neoforge_version"),
        json::required<&ModpackStatus::minecraft_version>("minecraft_version"),
    };
    return {"ModpackStatus", fields};
}

ModpackStatus modpack_status(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    packwiz::Manifest installed;
    try {
        installed = installed_pack(launcher, instance_id);
    } catch (const ModpackError&) {}  // a damaged record counts as none, until the pack is installed again
    ModpackStatus status;
    status.complete = installed.complete;
    status.playable = known_state(launcher, instance).value_or(PackState::unfinished) != PackState::unfinished;
    status.failed = std::move(installed.failed);
    status.failures = std::move(installed.failures);
    packwiz::Stopped stopped = packwiz::Stopped::load(install_place(launcher.paths, instance_id));
    const bool is_shared = instance.share.has_value();
    if (!stopped.failures.empty() && (is_shared || !stopped.shared_copy)) status.stopped = std::move(stopped);
    status.shared_copy = is_shared && (status.stopped ? status.stopped->shared_copy : installed.shared_copy);
    if (!installed.pack_version.empty()) status.installed_version = installed.pack_version;

    const auto* source = std::get_if<PackwizPack>(&instance.pack);
    std::optional<packwiz::model::Pack> pack;
    if (source && !base::trim(source->url).empty()) try {
            pack = with_modpack_errors([&] { return packwiz::Installer().fetch_pack(source->url, stop); });
        } catch (const ModpackError&) {
            if (!status.playable) throw;
        }
    if (pack) {
        status.latest_version = pack->version;
        status.name = pack->name;
        status.update_available = status.installed_version != pack->version || !installed.complete;
        status.neoforge_version = pack->versions.neoforge;
        status.minecraft_version = pack->versions.minecraft;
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
    const fs::path folder =
        launcher.paths.shared_dir() / "versions" / ("neoforge-" + tillvane::forge::neoforge_name(*version));
    std::error_code error;
    fs::remove_all(folder, error);
    if (error) throw IoError(folder, error);
}

}  // namespace Vornick_core
