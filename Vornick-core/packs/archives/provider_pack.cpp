#include "Vornick-core/packs/archives/provider_pack.h"

#include "Vornick-core/content/places.h"
#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/image_cache.h"
#include "Vornick-core/packs/modpack.h"
#include "base/text.h"
#include "packwiz/providers/fetch.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::SyncProgress;

std::string provider_name(const std::string& source) { return source == "curseforge" ? "curseforge" : "modrinth"; }

fs::path cached_archive(const Paths& paths, const PackVersion& version) {
    return paths.modpack_archive_cache(provider_name(version.source), version.version_id);
}

// Archives of installations that never came.
void remove_old_archives(const Paths& paths) {
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code ignored;
    for (fs::directory_iterator file(paths.modpack_cache_dir(), ignored), end; file != end; file.increment(ignored))
        if (file->last_write_time(ignored) < yesterday) fs::remove(file->path(), ignored);
}

// Fetches a version's archive, unless it is there from an earlier attempt.
fs::path fetch_archive(const Launcher& launcher, const PackVersion& pack, const std::string& message,
                       const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    return with_modpack_errors([&] {
        const auto version = launcher.provider(pack.source, packwiz::Urgency::waiting, stop)
                                 ->resolve_version({pack.project_id, pack.version_id});
        if (!version)
            throw ModpackError(pack.source == "curseforge" ? "Modpack file not found" : "Modpack version not found");
        const fs::path target = cached_archive(launcher.paths, pack);
        return with_io_errors([&] {
            if (packwiz::is_file_of(*version, target)) return target;
            check_may_be_fetched(*version, pack.project_id);
            on_progress({message, 0, 0, SyncProgress::fetching});
            packwiz::fetch_file(*version, target, launcher.cf_key(), stop,
                                [&](std::uint64_t so_far, std::uint64_t total) {
                                    on_progress({message, so_far, total, SyncProgress::fetching});
                                })
                .commit(base::Flush::no);
            return target;
        });
    });
}

// As long as files of the pack are missing, the next launch needs the archive again.
void remove_archive(const Launcher& launcher, const Instance& installed, const fs::path& archive) {
    std::error_code ignored;
    if (is_pack_installed(launcher, installed)) fs::remove(archive, ignored);
}

void adopt(Instance& instance, const PackResult& pack) {
    instance.minecraft_version = pack.minecraft_version;
    instance.loader = pack.loader;
    instance.loader_version = pack.loader_version;
    instance.optional_mods = pack.optional;
}

// Creates the instance and fills it; what fails leaves nothing behind.
Instance install_new(Launcher& launcher, Instance instance, ArchiveToInstall archive, const OnCreated& on_created,
                     const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    instance.minecraft_version = "1.21.1";  // until the pack has said which
    instance.icon = "builtin:box";
    instance.pinned_settings = {"open_settings"};
    instance.optional_mods = archive.optional;
    instance.show_news = instance.show_playercount = false;
    instance.created_at = base::now();
    instance = launcher.instances.add(std::move(instance));
    try {
        on_created(instance);
        const PackResult pack = install_archive(launcher, instance.id, archive, on_progress, stop);
        return launcher.instances.change(instance.id, [&](Instance& changed) { adopt(changed, pack); });
    } catch (...) {
        launcher.instances.remove(instance.id, [](const std::string&) { return false; });
        throw;
    }
}

// The image becomes the instance's own. Nothing undoes an installation for the sake of its icon.
Instance with_icon(Launcher& launcher, const Instance& instance, const fs::path& image) try {
    const fs::path icon = launcher.instances.import_branding(instance.id, "icon", image);
    return launcher.instances.change(instance.id, [&](Instance& changed) { changed.icon = icon.string(); });
} catch (const CoreError&) { return instance; }

}  // namespace

std::optional<PackVersion> provider_pack_of(const Instance& instance) {
    if (const auto* pack = std::get_if<ModrinthPack>(&instance.pack))
        return PackVersion{"modrinth", pack->project_id.value_or(""), pack->version_id};
    if (const auto* pack = std::get_if<CurseforgePack>(&instance.pack))
        return PackVersion{"curseforge", pack->project_id, pack->file_id};
    return std::nullopt;
}

Preflight preflight(const Launcher& launcher, const PackVersion& pack, const packwiz::OnSyncProgress& on_progress,
                    const std::stop_token& stop) {
    remove_old_archives(launcher.paths);
    const fs::path archive = fetch_archive(launcher, pack, "download", on_progress, stop);
    on_progress({"optional", 0, 0, SyncProgress::reading});
    Preflight out = preflight_file(launcher, archive, pack.source, stop);
    on_progress({"done", 0, 0, SyncProgress::finished});
    return out;
}

Preflight preflight_file(const Launcher& launcher, const fs::path& file, const std::string& source,
                         const std::stop_token& stop) {
    with_io_errors([&] { base::OpenFile{file}; });
    return with_modpack_errors([&] {
        const PackArchive archive(file);
        if (source != "curseforge") return inspect_modrinth_pack(archive);
        return inspect_curseforge_pack(archive, *launcher.provider(source, packwiz::Urgency::waiting, stop));
    });
}

Instance install_modpack(Launcher& launcher, const PackVersion& pack, const PackChoices& choices,
                         const OnCreated& on_created, const packwiz::OnSyncProgress& on_progress,
                         const std::stop_token& stop) {
    const auto project =
        launcher.provider(pack.source, packwiz::Urgency::waiting, stop)->projects({&pack.project_id, 1}).front();
    const std::string icon = project ? project->icon_url.value_or("") : "";
    const auto image = image_cache::cache_image(launcher.paths.image_cache_dir(), icon, stop);
    const fs::path archive = fetch_archive(launcher, pack, "Downloading modpack", on_progress, stop);

    Instance instance;
    instance.name = choices.name;
    if (base::trim(instance.name).empty()) instance.name = project ? project->title : pack.project_id;
    if (pack.source == "curseforge") instance.pack = CurseforgePack{pack.project_id, pack.version_id};
    else instance.pack = ModrinthPack{pack.project_id, pack.version_id};
    instance = install_new(launcher, std::move(instance),
                           {archive, pack.source, pack.version_id, choices.optional, choices.manual_files}, on_created,
                           on_progress, stop);
    remove_archive(launcher, instance, archive);
    if (icon.empty()) return instance;
    if (image) return with_icon(launcher, instance, *image);
    return launcher.instances.change(instance.id, [&](Instance& changed) { changed.icon = icon; });
}

Instance install_modpack_file(Launcher& launcher, const fs::path& file, const std::string& source,
                              const PackChoices& choices, const OnCreated& on_created,
                              const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    with_io_errors([&] { base::OpenFile{file}; });
    const auto icon = PackArchive(file).icon();
    const base::PrivateFolder folder(fs::temp_directory_path());
    if (icon) with_io_errors([&] { base::replace_file(folder.path() / "icon.png", *icon); });

    Instance instance;
    const std::string stem = file.stem().string();
    for (const std::string_view name :
         {std::string_view(choices.name), std::string_view(stem), std::string_view("modpack")})
        if (instance.name.empty()) instance.name = base::trim(name);
    instance.name = launcher.instances.unique_name(instance.name);
    instance =
        install_new(launcher, std::move(instance), {file, source, "manual", choices.optional, choices.manual_files},
                    on_created, on_progress, stop);
    return icon ? with_icon(launcher, instance, folder.path() / "icon.png") : instance;
}

void update_modpack(Launcher& launcher, const std::string& instance_id, const std::optional<std::string>& version_id,
                    const ManualFiles& manual_files, const packwiz::OnSyncProgress& on_progress,
                    const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    std::optional<PackVersion> pack = provider_pack_of(instance);
    if (!pack) throw ModpackError("This instance has no downloadable modpack");
    if (version_id) pack->version_id = *version_id;

    const fs::path archive = fetch_archive(launcher, *pack, "Downloading modpack", on_progress, stop);
    const PackResult result =
        install_archive(launcher, instance_id,
                        {archive, pack->source, pack->version_id,
                         instance.optional_mods.value_or(std::vector<std::string>()), manual_files},
                        on_progress, stop);
    const Instance updated = launcher.instances.change(instance_id, [&](Instance& changed) {
        adopt(changed, result);
        if (auto* modrinth = std::get_if<ModrinthPack>(&changed.pack)) modrinth->version_id = pack->version_id;
        if (auto* curseforge = std::get_if<CurseforgePack>(&changed.pack)) curseforge->file_id = pack->version_id;
    });
    remove_archive(launcher, updated, archive);
}

PackState pack_state(const Launcher& launcher, const Instance& instance) {
    const std::optional<PackVersion> pack = provider_pack_of(instance);
    if (!pack) return PackState::complete;
    const packwiz::Manifest installed = installed_pack(launcher, instance.id);
    if (installed.pack_version != pack->version_id) return PackState::unfinished;

    const packwiz::ContentFolder content(launcher.paths.instance_game_dir(instance.id));
    const auto is_as_installed = [&](const packwiz::ManagedMod& mod) {
        if (!packwiz::ContentFolder::accepts(mod.path) || std::ranges::count(installed.failed, mod.path)) return true;
        const auto file = installed.files.find(mod.path);
        const bool arrived = installed.complete || (file != installed.files.end() && !file->second.hash.empty());
        return arrived && fs::exists(content.of_pack(mod.path));
    };
    if (!std::ranges::all_of(installed.mods, is_as_installed)) return PackState::unfinished;
    return installed.complete ? PackState::complete : PackState::playable;
}

}  // namespace Vornick_core
