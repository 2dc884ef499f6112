#include "Vornick-core/packs/archives/install.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/archives/downloads.h"
#include "Vornick-core/packs/archives/override_files.h"
#include "Vornick-core/packs/installed_pack.h"
#include "base/services.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/request.h"
#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/missing.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::Manifest;
using packwiz::Planned;

// Both in their order, evenly mixed: files are unpacked while downloads wait for their servers.
std::vector<Planned> mixed(std::vector<Planned> downloads, std::vector<Planned> unpacked) {
    std::vector<Planned> plan;
    plan.reserve(downloads.size() + unpacked.size());
    std::size_t next = 0;
    for (std::size_t i = 0; i < downloads.size(); ++i) {
        while (next < unpacked.size() * i / downloads.size()) plan.push_back(std::move(unpacked[next++]));
        plan.push_back(std::move(downloads[i]));
    }
    while (next < unpacked.size()) plan.push_back(std::move(unpacked[next++]));
    return plan;
}

class ArchiveInstallation {
public:
    ArchiveInstallation(const Launcher& launcher, const std::string& instance_id, const ArchiveToInstall& what,
                        const packwiz::OnInstalled& on_installed, const std::stop_token& stop)
        : what_(what), on_installed_(on_installed), stop_(stop), place_(install_place(launcher.paths, instance_id)),
          installer_(launcher.pack_installer()),
          provider_(launcher.provider(what.source, packwiz::Urgency::waiting, stop)),
          turn_(packwiz::installation_turn(place_.game_folder, stop)),
          old_(packwiz::last_installation(place_, on_installed, stop)), downloads_(place_, installer_, stop) {}

    void run(const packwiz::OnSyncProgress& on_progress) {
        on_progress({"Reading the modpack", 0, 0, packwiz::SyncProgress::reading});
        if (what_.goes_on) downloads_.do_without(packwiz::Stopped::load(place_).failures);
        PackContents pack = read_pack(what_.source, PackArchive(what_.file, what_.source), *provider_, choice(),
                                      [&](const WantedFile& file) { downloads_.begin(file); });
        std::erase_if(pack.unavailable, [&](const packwiz::ManagedMod& mod) {
            std::optional<WantedFile> installed = installed_before(mod);
            if (installed) pack.files.push_back(*std::move(installed));
            return installed.has_value();
        });
        OverrideFiles overrides(what_.file, pack.overrides, stop_);

        Manifest record{.pack_version = what_.version,
                        .complete = !pack.guesses_folders,
                        .in_doubt = pack.guesses_folders,
                        .optional = std::move(pack.optional),
                        .choices = std::move(pack.choices)};
        record.set_versions(pack.versions);
        check_loader_starts(record.versions(), [&] {
            return fs::exists(place_.game_folder / "lib") ||
                   std::ranges::any_of(overrides.plan(),
                                       [](const Planned& file) { return packwiz::top_dir(file.path) == "lib"; });
        });
        std::vector<Planned> downloads = plan_downloads(std::move(pack.files), overrides, record);
        std::vector<Planned> plan = mixed(std::move(downloads), overrides.plan());
        for (const packwiz::ManagedMod& mod : pack.unavailable)
            plan.push_back(
                {.path = mod.path,
                 .content = mod,
                 .missing = packwiz::Missing("no download available (author disabled third-party downloads)")});
        const packwiz::Installation to{
            .place = place_,
            .workers = installer_.workers,
            .curseforge_key = installer_.curseforge_key,
            .check_mods = true,
            .goes_on = what_.goes_on,
            .fetch =
                [&](const Planned& planned, const fs::path& target, const std::stop_token& stop) {
                    const auto wanted = files_.find(planned.path);
                    if (wanted == files_.end()) return overrides.take(planned.path, target, stop);
                    return wanted->second.manual_only ? take_manual_file(planned, target)
                                                      : downloads_.take(wanted->second, target);
                },
            .on_installed = on_installed_,
        };
        packwiz::install(to, plan, old_, std::move(record), on_progress, stop_);
    }

private:
    packwiz::PartChoice choice() const {
        packwiz::PartChoice choice{{}, {old_, place_.game_folder, packwiz::UserContent::load(place_.user_content())}};
        const packwiz::ContentFolder content(place_.game_folder, stop_);
        std::erase_if(choice.last.own.items, [&](const packwiz::UserItem& item) {
            return !content.has_file(item.path) && !content.has_file(packwiz::when_off(item.path));
        });
        if (what_.optional) choice.ids.emplace(what_.optional->begin(), what_.optional->end());
        return choice;
    }

    // Of two files with one path the last counts, and the archive's own before both.
    std::vector<Planned> plan_downloads(std::vector<WantedFile> files, const OverrideFiles& overrides,
                                        Manifest& record) {
        std::vector<Planned> plan;
        for (WantedFile& file : files) {
            const std::string path = file.planned.path;
            if (!packwiz::ContentFolder::accepts(path)) {
                record.complete = false;
                record.failed.push_back(path);
                record.failures.push_back({.path = path, .reason = "unsafe path in modpack index", .is_final = true});
                continue;
            }
            if (overrides.contains(path)) continue;
            if (file.planned.hash.empty()) file.planned.hash = known_digest(file.planned);
            plan.push_back(file.planned);
            files_.insert_or_assign(path, std::move(file));
        }
        // What the player has downloaded comes first: nobody gives it a second time, should this be cut short.
        std::ranges::stable_partition(plan,
                                      [&](const Planned& planned) { return files_.at(planned.path).manual_only; });
        return plan;
    }

    // What CurseForge does not tell: the digest that the same file had when it was installed.
    std::string known_digest(const Planned& planned) const {
        const auto mod = std::ranges::find(old_.mods, planned.path, &packwiz::ManagedMod::path);
        const auto file = old_.files.find(planned.path);
        const bool same = planned.content && mod != old_.mods.end() && file != old_.files.end() &&
                          mod->curseforge_file && mod->curseforge_file == planned.content->curseforge_file;
        return same ? file->second.hash : "";
    }

    // What CurseForge no longer knows, but had when it was installed.
    std::optional<WantedFile> installed_before(const packwiz::ManagedMod& unknown) const {
        const auto mod = std::ranges::find_if(old_.mods, [&](const packwiz::ManagedMod& one) {
            return one.curseforge_id == unknown.curseforge_id && one.curseforge_file == unknown.curseforge_file;
        });
        const auto file = mod == old_.mods.end() ? old_.files.end() : old_.files.find(mod->path);
        if (file == old_.files.end() || file->second.hash.empty()) return std::nullopt;
        return WantedFile{{.path = mod->path,
                           .url = packwiz::curseforge_cdn_url(*mod->curseforge_file, mod->filename),
                           .hash = file->second.hash,
                           .hash_format = file->second.hash_format,
                           .content = *mod}};
    }

    http::IncomingFile::Finished take_manual_file(const Planned& planned, const fs::path& target) const {
        const auto given = what_.manual_files.find(std::string(packwiz::last_name(planned.path)));
        if (given == what_.manual_files.end())
            throw packwiz::FileGone("manual download required (author disabled third-party downloads)");
        return copy_manual_file(given->second, planned.hash, target, packwiz::digest_kind(planned.hash_format));
    }

    const ArchiveToInstall& what_;
    const packwiz::OnInstalled& on_installed_;
    const std::stop_token& stop_;
    const packwiz::InstallPlace place_;
    const packwiz::Installer installer_;
    const std::unique_ptr<packwiz::Provider> provider_;
    const base::Turn turn_;
    const Manifest old_;
    std::map<std::string, WantedFile> files_;  // by path
    Downloads downloads_;
};

}  // namespace

bool is_reachable(packwiz::Source provider, const std::stop_token& stop) {
    http::Request request = packwiz::request(base::service(provider.name()));
    request.total_limit = packwiz::players_patience;
    try {
        http::send(request, stop);
        return true;
    } catch (const http::Error&) { return false; }
}

void install_archive(const Launcher& launcher, const std::string& instance_id, const ArchiveToInstall& what,
                     const packwiz::OnInstalled& on_installed, const packwiz::OnSyncProgress& on_progress,
                     const std::stop_token& stop) {
    with_modpack_errors([&] {
        with_io_errors([&] { ArchiveInstallation(launcher, instance_id, what, on_installed, stop).run(on_progress); });
    });
}

}  // namespace Vornick_core
