#include "Vornick-core/packs/archives/provider_pack.h"

#include "Vornick-core/content/places.h"
#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/image_cache.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/cancelled.h"
#include "base/stop_scope.h"
#include "base/text.h"
#include "packwiz/providers/fetch.h"
#include "packwiz/sync/missing.h"

#include <chrono>
#include <future>
#include <tuple>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::SyncProgress;

fs::path cached_archive(const Paths& paths, const PackVersion& version) {
    return paths.modpack_archive_cache(version.source, version.version_id);
}

// Archives of installations that never came.
void remove_old_archives(const Paths& paths) {
    const auto yesterday = fs::file_time_type::clock::now() - std::chrono::hours(24);
    std::error_code ignored;
    for (fs::directory_iterator file(paths.modpack_cache_dir(), ignored), end; file != end; file.increment(ignored))
        if (file->last_write_time(ignored) < yesterday) fs::remove(file->path(), ignored);
}

struct VersionGone : ModpackError {
    using ModpackError::ModpackError;
};

// Fetches a version's archive, unless it is there from an earlier attempt.
fs::path fetch_archive(const Launcher& launcher, const PackVersion& pack, const std::string& message,
                       const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop) {
    return with_modpack_errors([&] {
        const auto version = launcher.provider(pack.source, packwiz::Urgency::waiting, stop)
                                 ->resolve_version({pack.project_id, pack.version_id});
        if (!version)
            throw VersionGone(pack.source == packwiz::Source::curseforge ? "Modpack file not found"
                                                                         : "Modpack version not found");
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

// Not where another launcher installed the pack, or the record is damaged: the next version must not take the files of
// the present one for the player's.
bool knows_its_files(const Launcher& launcher, const std::string& instance_id) {
    try {
        const packwiz::Manifest installed = installed_pack(launcher, instance_id);
        return installed.was_installed() || !installed.is_playable();
    } catch (const ModpackError&) { return false; }
}

// As long as files of the pack are missing, the next launch needs the archive again.
void remove_archive(const Launcher& launcher, const Instance& installed, const fs::path& archive) {
    std::error_code ignored;
    if (pack_state(launcher, installed) == PackState::complete) fs::remove(archive, ignored);
}

// A file of the user's may be gone by the time that it is needed again. A second name for it costs nothing.
fs::path keep_archive(const Launcher& launcher, const Instance& instance, const ArchiveToInstall& archive) {
    const fs::path kept = launcher.paths.kept_archive(instance.id, archive.source);
    std::error_code error;
    fs::create_hard_link(fs::canonical(archive.file, error), kept, error);
    if (!error) return kept;
    return with_io_errors([&] {
        base::PendingFile copy(kept);
        const base::OpenFile file(archive.file);
        std::vector<char> buffer(1 << 20);
        for (std::string_view bytes; !(bytes = file.read(buffer)).empty();) copy.write(bytes);
        copy.commit(base::Flush::no);
        return kept;
    });
}

// The image becomes the instance's own. Nothing undoes an installation for the sake of its icon.
Instance with_icon(Launcher& launcher, const Instance& instance, const fs::path& image) try {
    return launcher.instances.set_icon(instance.id, image);
} catch (const CoreError&) { return instance; }

// Creates the instance and fills it. What fails is undone, unless it may succeed later: the next launch goes on then.
Instance install_new(Launcher& launcher, Instance instance, ArchiveToInstall archive,
                     const std::optional<fs::path>& icon, const OnCreated& on_created,
                     const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop,
                     const std::stop_token& quitting) {
    // Content that is chosen before the pack has arrived has to fit it.
    const auto versions = read_pack_versions(archive.source, {archive.file, archive.source});
    instance.minecraft_version = minecraft_of(versions);
    std::tie(instance.loader, instance.loader_version) = loader_from_pack(versions);
    if (!instance.icon) instance.icon = "builtin:box";
    instance.pinned_settings = {"open_settings"};
    instance.optional_mods = archive.optional;
    instance.show_news = instance.show_playercount = false;
    instance.created_at = base::now();
    instance = launcher.instances.add(std::move(instance));
    try {
        if (instance.installing) {
            archive.file = keep_archive(launcher, instance, archive);
            instance = launcher.instances.change(instance.id, [](Instance& kept) { kept.installing = false; });
        }
        if (icon) instance = with_icon(launcher, instance, *icon);
        on_created(instance);
        install_archive(launcher, instance.id, archive, follow_installed(launcher, instance.id), on_progress, stop);
        instance = launcher.instances.get(instance.id);
        remove_archive(launcher, instance, archive.file);
        return instance;
    } catch (const std::exception& error) {
        const bool is_for_now = dynamic_cast<const PackUnreachable*>(&error) || base::error_code(error) == "disk-full";
        const bool can_go_on = !instance.installing && (is_for_now || quitting.stop_requested());
        if (!can_go_on) launcher.instances.undo(instance.id);
        throw;
    }
}

std::string icon_of(const std::optional<packwiz::Project>& project) {
    return project ? project->icon_url.value_or("") : "";
}

// What the provider tells of a pack's project, looked up while the pack itself arrives.
class ProjectDetails {
public:
    ProjectDetails(const Launcher& launcher, const PackVersion& pack, const std::stop_token& stop)
        : stop_(stop),
          project_(std::async(std::launch::async,
                              [this, &launcher, &pack] {
                                  return launcher.provider(pack.source, packwiz::Urgency::waiting, stop_.token())
                                      ->projects({&pack.project_id, 1})
                                      .front();
                              })),
          image_(std::async(std::launch::async, [this, &launcher]() -> std::optional<fs::path> {
              try {
                  return image_cache::cache_image(launcher.paths.image_cache_dir(), icon_of(project()), stop_.token());
              } catch (const base::Cancelled&) { return std::nullopt; }
          })) {}
    ~ProjectDetails() { stop_.end(); }

    // Both wait.
    const std::optional<packwiz::Project>& project() const { return project_.get(); }
    std::optional<fs::path> image() { return image_.get(); }

private:
    base::StopScope stop_;
    const std::shared_future<std::optional<packwiz::Project>> project_;
    std::future<std::optional<fs::path>> image_;
};

}  // namespace

std::optional<PackVersion> provider_pack_of(const Instance& instance) {
    if (const auto* pack = std::get_if<ModrinthPack>(&instance.pack))
        return PackVersion{packwiz::Source::modrinth, pack->project_id.value_or(""), pack->version_id};
    if (const auto* pack = std::get_if<CurseforgePack>(&instance.pack))
        return PackVersion{packwiz::Source::curseforge, pack->project_id, pack->file_id};
    return std::nullopt;
}

Preflight preflight(const Launcher& launcher, const PackVersion& pack, const packwiz::OnSyncProgress& on_progress,
                    const std::stop_token& stop) {
    remove_old_archives(launcher.paths);
    const fs::path archive = fetch_archive(launcher, pack, "download", on_progress, stop);
    for (const char* what : {"optional", "blocked"}) on_progress({what, 0, 0, SyncProgress::reading});  // at once
    Preflight out = preflight_file(launcher, archive, pack.source, stop);
    on_progress({"done", 0, 0, SyncProgress::finished});
    return out;
}

Preflight preflight_file(const Launcher& launcher, const fs::path& file, packwiz::Source source,
                         const std::stop_token& stop) {
    with_io_errors([&] { base::OpenFile{file}; });
    return with_modpack_errors([&] {
        const PackArchive archive(file, source);
        if (source == packwiz::Source::modrinth) return inspect_modrinth_pack(archive);
        return inspect_curseforge_pack(archive, *launcher.provider(source, packwiz::Urgency::waiting, stop));
    });
}

Instance install_modpack(Launcher& launcher, const PackVersion& pack, const PackChoices& choices,
                         const OnCreated& on_created, const packwiz::OnSyncProgress& on_progress,
                         const std::stop_token& stop, const std::stop_token& quitting) {
    ProjectDetails details(launcher, pack, stop);
    const fs::path archive = fetch_archive(launcher, pack, "Downloading modpack", on_progress, stop);
    const std::optional<packwiz::Project>& project = details.project();

    Instance instance;
    instance.name = choices.name;
    if (base::trim(instance.name).empty()) instance.name = project ? project->title : pack.project_id;
    if (pack.source == packwiz::Source::curseforge) instance.pack = CurseforgePack{pack.project_id, pack.version_id};
    else instance.pack = ModrinthPack{pack.project_id, pack.version_id};
    const std::string icon = icon_of(project);
    if (!icon.empty()) instance.icon = icon;
    instance = install_new(launcher, std::move(instance),
                           {archive, pack.source, pack.version_id, choices.optional, choices.manual_files}, {},
                           on_created, on_progress, stop, quitting);
    const auto image = icon.empty() ? std::nullopt : details.image();
    return image ? with_icon(launcher, instance, *image) : instance;
}

Instance install_modpack_file(Launcher& launcher, const fs::path& file, packwiz::Source source,
                              const PackChoices& choices, const OnCreated& on_created,
                              const packwiz::OnSyncProgress& on_progress, const std::stop_token& stop,
                              const std::stop_token& quitting) {
    with_io_errors([&] { base::OpenFile{file}; });
    const auto icon = PackArchive(file, source).icon();
    const base::PrivateFolder folder(fs::temp_directory_path());
    std::optional<fs::path> image;
    if (icon) with_io_errors([&] { base::replace_file(image.emplace(folder.path() / "icon.png"), *icon); });

    Instance instance;
    const std::string stem = file.stem().string();
    for (const std::string_view name :
         {std::string_view(choices.name), std::string_view(stem), std::string_view("modpack")})
        if (instance.name.empty()) instance.name = base::trim(name);
    instance.installing = true;
    const ArchiveToInstall archive{file, source, "manual", choices.optional, choices.manual_files};
    return install_new(launcher, std::move(instance), archive, image, on_created, on_progress, stop, quitting);
}

void update_modpack(Launcher& launcher, const std::string& instance_id, const std::optional<std::string>& version_id,
                    const ManualFiles& manual_files, const packwiz::OnSyncProgress& on_progress,
                    const std::stop_token& stop, bool goes_on) {
    const auto present = provider_pack_of(launcher.instances.get(instance_id));
    if (version_id && present && *version_id != present->version_id && !knows_its_files(launcher, instance_id)) try {
            update_modpack(launcher, instance_id, {}, manual_files, on_progress, stop);
        } catch (const VersionGone&) {}  // what is there counts as the player's, then

    const Instance instance = launcher.instances.get(instance_id);
    const packwiz::InstallPlace place = install_place(launcher.paths, instance_id);
    ArchiveToInstall archive{.optional = instance.optional_mods, .manual_files = manual_files, .goes_on = goes_on};
    if (std::optional<PackVersion> pack = provider_pack_of(instance)) {
        if (version_id) pack->version_id = *version_id;
        std::error_code ignored;  // who asks for another version no longer waits for the last one
        if (version_id && *version_id != packwiz::Stopped::load(place).version) fs::remove(place.stopped(), ignored);
        archive.file = fetch_archive(launcher, *pack, "Downloading modpack", on_progress, stop);
        archive.source = pack->source;
        archive.version = pack->version_id;
    } else if (const auto provider = kept_archive_provider(launcher.paths, instance)) {
        archive.file = launcher.paths.kept_archive(instance_id, *provider);
        archive.source = *provider;
        archive.version = "manual";
    } else {
        throw ModpackError("This instance has no downloadable modpack");
    }
    install_archive(launcher, instance_id, archive, follow_installed(launcher, instance_id), on_progress, stop);
    remove_archive(launcher, launcher.instances.get(instance_id), archive.file);
}

}  // namespace Vornick_core
