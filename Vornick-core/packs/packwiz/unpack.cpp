// Packs that came as a zip archive.
#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/pack_file.h"
#include "Vornick-core/packs/packwiz/instance.h"
#include "base/archive.h"
#include "base/cancelled.h"
#include "base/names.h"
#include "packwiz/format/address.h"

#include <algorithm>

namespace Vornick_core {
namespace {

constexpr std::string_view folder_prefix = "pw-";

// Unpacks the files and answers the pack.toml; entries with unsafe names are left out.
std::optional<fs::path> unpack(const fs::path& file, const fs::path& folder, const std::stop_token& stop) {
    std::vector<std::string> names;
    base::Archive archive(file);
    while (const base::ArchiveEntry* entry = archive.next()) {
        if (entry->kind != base::ArchiveEntry::Kind::file || !base::is_safe_path(entry->name)) continue;
        const fs::path target = folder / entry->name;
        base::create_folders(target.parent_path());
        base::PendingFile copy(target);
        archive.read([&](std::string_view bytes) {
            base::throw_if_cancelled(stop);
            copy.write(bytes);
        });
        copy.commit(base::Flush::no);
        names.push_back(entry->name);
    }
    const auto pack = folder_of_pack(names, "pack.toml");
    return pack ? std::optional(folder / *pack / "pack.toml") : std::nullopt;
}

}  // namespace

std::string extract_packwiz_pack(const Paths& paths, const std::string& archive, const std::stop_token& stop) {
    const auto time = base::now().time_since_epoch();
    const fs::path folder =
        paths.imported_dir() / (std::string(folder_prefix) +
                                std::to_string(std::chrono::duration_cast<std::chrono::nanoseconds>(time).count()));
    try {
        return with_io_errors([&] {
            base::OpenFile{archive};  // to name it when it cannot be read
            const auto pack = unpack(archive, folder, stop);
            if (!pack) throw ModpackError("no pack.toml found in the zip");
            base::flush_file_system(folder);
            return packwiz::local_url(*pack);
        });
    } catch (const base::ArchiveError& error) {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
        throw BadPackFile(std::string("not a valid zip: ") + error.what());
    } catch (...) {
        std::error_code ignored;
        fs::remove_all(folder, ignored);
        throw;
    }
}

void find_moved_packs(Launcher& launcher) {
    const fs::path here = launcher.paths.imported_dir();
    const auto address_here = [&](const Instance& instance) -> std::optional<std::string> {
        const auto* pack = std::get_if<PackwizPack>(&instance.pack);
        const auto file = pack ? packwiz::local_path(pack->url) : std::nullopt;
        if (!file || file->string().starts_with(here.string() + '/')) return std::nullopt;
        const std::string beginning = '/' + here.filename().string() + '/' + std::string(folder_prefix);
        const std::size_t found = file->string().rfind(beginning);
        if (found == std::string::npos) return std::nullopt;
        const fs::path moved = here.parent_path() / file->string().substr(found + 1);
        std::error_code missing;
        return fs::exists(moved, missing) ? std::optional(packwiz::local_url(moved)) : std::nullopt;
    };
    for (const Instance& instance : launcher.instances.list().instances)
        if (const auto url = address_here(instance)) try {
                launcher.instances.change(instance.id,
                                          [&](Instance& now) { std::get<PackwizPack>(now.pack).url = *url; });
            } catch (const CoreError&) {}  // its pack is missed at the next synchronisation
}

void remove_unused_packs(const Launcher& launcher) {
    const InstanceManager::Listing listing = launcher.instances.list();
    if (!listing.unreadable.empty()) return;  // one of them may use any pack
    const auto is_used = [&](const fs::path& folder) {
        return std::ranges::any_of(listing.instances, [&](const Instance& instance) {
            const auto* pack = std::get_if<PackwizPack>(&instance.pack);
            // By its name, since the data folder may have moved.
            return pack && pack->url.find('/' + folder.filename().string() + '/') != std::string::npos;
        });
    };
    const auto yesterday =
        fs::file_time_type::clock::now() - std::chrono::hours(24);  // younger ones may be in use soon
    std::error_code error;
    for (fs::directory_iterator entry(launcher.paths.imported_dir(), error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        if (entry->last_write_time(ignored) < yesterday && !is_used(entry->path()))
            fs::remove_all(entry->path(), ignored);
    }
}

}  // namespace Vornick_core
