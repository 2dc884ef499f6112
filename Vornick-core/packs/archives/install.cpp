#include "Vornick-core/packs/archives/install.h"

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/archives/override_files.h"
#include "base/cancelled.h"
#include "base/new_file.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/request.h"
#include "packwiz/sync/address.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::Manifest;
using packwiz::Planned;

// "saves/My World" of a file in that world.
std::optional<std::string> world_of(const std::string& path) {
    if (packwiz::top_dir(path) != "saves") return std::nullopt;
    const std::size_t end = path.find('/', std::string_view("saves/").size());
    return end == path.npos ? std::nullopt : std::optional(path.substr(0, end));
}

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

bool is_file(const fs::path& file) {
    std::error_code ignored;
    return fs::is_regular_file(file, ignored);
}

class ArchiveInstallation {
public:
    ArchiveInstallation(const Launcher& launcher, const std::string& instance_id, const ArchiveToInstall& what,
                        const std::stop_token& stop)
        : what_(what), stop_(stop), game_folder_(launcher.paths.instance_game_dir(instance_id)),
          manifest_path_(launcher.paths.modpack_manifest(instance_id)), installer_(launcher.pack_installer()),
          provider_(launcher.provider(what.source, packwiz::Urgency::waiting, stop)),
          turn_(packwiz::installation_turn(game_folder_, stop)), old_(Manifest::load(manifest_path_)),
          first_(old_.pack_version.empty()) {}

    PackResult run(const packwiz::OnSyncProgress& on_progress) {
        std::error_code ignored;
        fs::remove_all(staging_, ignored);  // of an interrupted installation
        on_progress({"Reading the modpack", 0, 0, packwiz::SyncProgress::reading});
        PackContents pack =
            read_pack(what_.source, PackArchive(what_.file), *provider_, PartChoice(what_.optional, old_));
        OverrideFiles overrides(what_.file, pack.overrides, stop_);

        Manifest record{.pack_version = what_.version,
                        .minecraft_version = pack.minecraft_version,
                        .complete = pack.unavailable.empty(),
                        .optional = pack.optional};
        std::vector<Planned> downloads = plan_downloads(std::move(pack.files), overrides, record);
        plan_unavailable(pack.unavailable, record, downloads);
        std::vector<Planned> plan = mixed(std::move(downloads), plan_overrides(overrides, record));
        see_what_is_there(plan);

        const packwiz::Installation to{
            .game_folder = game_folder_,
            .manifest_path = manifest_path_,
            .workers = installer_.workers,
            .fetch = [&](const Planned& planned, const fs::path& target, const std::stop_token& stop) {
                const auto wanted = files_.find(planned.path);
                return wanted == files_.end() ? overrides.take(planned.path, target, stop)
                                              : fetch(wanted->second, target, stop);
            }};
        const Manifest installed = packwiz::install(to, plan, old_, std::move(record), on_progress, stop_);
        return {std::move(pack.minecraft_version), pack.loader,
                pack.loader_version ? LoaderVersion(ExactLoader{*std::move(pack.loader_version)}) : StableLoader{},
                installed.optional};
    }

private:
    static void fail(Manifest& record, const std::string& path, const std::string& reason) {
        record.complete = false;
        record.failed.push_back(path);
        record.failures.push_back({path, reason});
    }

    // Of two files with one path the first counts, and the archive's own before both.
    std::vector<Planned> plan_downloads(std::vector<WantedFile> files, const OverrideFiles& overrides,
                                        Manifest& record) {
        std::vector<Planned> plan;
        for (WantedFile& file : files) {
            const std::string path = file.planned.path;
            if (!packwiz::ContentFolder::accepts(path)) {
                fail(record, path, "unsafe path in modpack index");
                continue;
            }
            if (overrides.contains(path) || files_.contains(path)) continue;
            if (file.planned.hash.empty()) file.planned.hash = known_digest(file.planned);
            file.planned.preserve = world_of(path) || (!file.planned.content && is_players(path));
            plan.push_back(file.planned);
            files_.emplace(path, std::move(file));
        }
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

    // Where no pack was installed before, what exists is the player's, unless an interrupted installation brought it.
    bool is_players(const std::string& path) const { return first_ && !old_.files.contains(path); }

    // The provider does not know these files (any more). Their last versions stay.
    void plan_unavailable(const std::vector<packwiz::ManagedMod>& unavailable, Manifest& record,
                          std::vector<Planned>& plan) const {
        const packwiz::ContentFolder content(game_folder_, stop_);
        for (const packwiz::ManagedMod& one : unavailable) {
            fail(record,
                 "curseforge:" + std::to_string(one.curseforge_id.value_or(0)) + ":" +
                     std::to_string(one.curseforge_file.value_or(0)),
                 "no download available (author disabled third-party downloads)");
            const auto mod = std::ranges::find(old_.mods, one.curseforge_id, &packwiz::ManagedMod::curseforge_id);
            if (mod == old_.mods.end() || !packwiz::ContentFolder::accepts(mod->path)) continue;
            const auto file = old_.files.find(mod->path);
            if (file == old_.files.end() || !is_file(content.of_pack(mod->path))) continue;
            plan.push_back({.path = mod->path,
                            .hash = file->second.hash,
                            .hash_format = file->second.hash_format,
                            .preserve = true,
                            .content = *mod});
        }
    }

    // A file that the pack did not change keeps what the player or a mod wrote into it: its digest is still that of the
    // record, and nobody looks at the disk.
    std::vector<Planned> plan_overrides(OverrideFiles& overrides, Manifest& record) {
        std::vector<Planned> plan;
        std::map<std::string, std::vector<Planned>> worlds;
        for (Planned& file : overrides.plan()) {
            if (const auto world = world_of(file.path)) {
                worlds[*world].push_back(std::move(file));
                continue;
            }
            file.preserve = is_players(file.path);
            plan.push_back(std::move(file));
        }
        for (const auto& [world, files] : worlds) {
            if (!was_installed(world)) unpack_world(world, files, overrides);
            for (const Planned& file : files) record.files[file.path] = {file.hash, file.hash_format};
        }
        std::erase_if(old_.files, [](const auto& file) { return world_of(file.first).has_value(); });
        return plan;
    }

    bool was_installed(const std::string& world) const {
        const auto first = old_.files.lower_bound(world + "/");
        return first != old_.files.end() && first->first.starts_with(world + "/");
    }

    // A world is the player's from its first moment: it comes whole, once, and is never touched again.
    void unpack_world(const std::string& world, const std::vector<Planned>& files, OverrideFiles& overrides) const {
        if (fs::exists(fs::symlink_status(game_folder_ / world))) return;
        for (const Planned& file : files)
            overrides.take(file.path, staging_ / fs::path(file.path).lexically_relative("saves"), stop_)
                .file.commit(base::Flush::no);
        base::flush_file_system(staging_);
        base::rename_if_free(staging_ / fs::path(world).filename(), game_folder_ / world);
        fs::remove_all(staging_);
    }

    // Corrects the old record by what lies on the disk: damaged content is fetched again, and right content is not,
    // whoever put it there.
    void see_what_is_there(const std::vector<Planned>& plan) {
        const packwiz::ContentFolder content(game_folder_, stop_);
        std::vector<const Planned*> there;
        for (const Planned& planned : plan)
            if (planned.content && !planned.preserve && is_file(content.of_pack(planned.path)))
                there.push_back(&planned);
        const auto look = [&](const Planned* planned, const std::stop_token& stop) -> char {
            if (stop.stop_requested() || planned->hash.empty()) return false;
            try {
                return packwiz::same_digest(planned->hash, base::file_digest(packwiz::digest_kind(planned->hash_format),
                                                                             content.of_pack(planned->path), stop));
            } catch (const base::FileError&) { return false; }
        };
        const std::vector<char> is_right = packwiz::parallel_run(there, installer_.workers, stop_, look);
        base::throw_if_cancelled(stop_);
        for (std::size_t i = 0; i < there.size(); ++i) {
            const Planned& planned = *there[i];
            if (is_right[i]) old_.files[planned.path] = {planned.hash, planned.hash_format};
            else if (const auto old = old_.files.find(planned.path); old != old_.files.end()) old->second.hash.clear();
        }
    }

    http::IncomingFile::Finished fetch(const WantedFile& file, const fs::path& target,
                                       const std::stop_token& stop) const {
        if (file.manual_only) return take_manual_file(file.planned, target);
        std::vector<std::string> urls = file.other_urls;
        if (!file.planned.url.empty()) urls.insert(urls.begin(), file.planned.url);
        if (urls.empty()) throw packwiz::Error("no download URL in modpack index");
        for (std::size_t i = 0;; ++i) try {
                return download(file.planned, urls[i], target, stop);
            } catch (const packwiz::Error&) {
                if (i + 1 == urls.size()) throw;
            }
    }

    http::IncomingFile::Finished download(const Planned& planned, const std::string& url, const fs::path& target,
                                          const std::stop_token& stop) const {
        const base::DigestKind kind = packwiz::digest_kind(planned.hash_format);
        try {
            auto file =
                http::download(packwiz::request(url, installer_.curseforge_key), target, kind, {.attempts = 3}, stop);
            if (!planned.hash.empty() && !packwiz::same_digest(planned.hash, file.digest))
                throw packwiz::Error("hash mismatch (corrupt download)");
            return file;
        } catch (const http::Error& error) { throw packwiz::NetworkError("GET " + url + " -> " + error.what()); }
    }

    http::IncomingFile::Finished take_manual_file(const Planned& planned, const fs::path& target) const {
        const auto given = what_.manual_files.find(std::string(packwiz::last_name(planned.path)));
        if (given == what_.manual_files.end())
            throw packwiz::Error("manual download required (author disabled third-party downloads)");
        return copy_manual_file(given->second, planned.hash, target, packwiz::digest_kind(planned.hash_format));
    }

    const ArchiveToInstall& what_;
    const std::stop_token& stop_;
    const fs::path game_folder_, manifest_path_;
    const fs::path staging_ = game_folder_ / "saves/.unpacking";  // without "level.dat" the game sees no world in it
    const packwiz::Installer installer_;
    const std::unique_ptr<packwiz::Provider> provider_;
    const base::Turn turn_;
    Manifest old_;
    const bool first_;                         // no installation came to its end yet
    std::map<std::string, WantedFile> files_;  // by path
};

}  // namespace

PackResult install_archive(const Launcher& launcher, const std::string& instance_id, const ArchiveToInstall& what,
                           const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    return with_modpack_errors([&] {
        return with_io_errors([&] { return ArchiveInstallation(launcher, instance_id, what, stop).run(on_progress); });
    });
}

}  // namespace Vornick_core
