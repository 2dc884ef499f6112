/*
 * Packs a world's folder into a zip archive, and lists the archives that an instance has. Backups
 * and exports differ just in the target they choose; both then go through one function that walks
 * the world, streams each regular file into a new file and commits it at the end. An exception on
 * the way skips the commit. The game may be running meanwhile, so a file that disappears is passed
 * over, while other failures to read end the whole archive, except for the game's lock file.
 */
#include "Vornick-core/worlds/backups.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/export_file.h"
#include "Vornick-core/worlds/file_time.h"
#include "Vornick-core/worlds/worlds.h"
#include "base/cancelled.h"
#include "base/new_file.h"
#include "base/text.h"
#include "base/zip_writer.h"

#include <algorithm>
#include <ctime>

namespace Vornick_core::saves {
namespace {

bool vanished(const std::error_code& error) { return error == std::errc::no_such_file_or_directory; }

// The game keeps it locked, and makes a new one at every start.
bool may_be_missing(const fs::path& file) { return file.filename() == "session.lock"; }

// The game compresses the chunks of a region by itself, and fills each up with zeros to whole sectors.
base::ZipWriter::Packing packing_for(const fs::path& file) {
    return base::is_packed(file) ? base::ZipWriter::Packing::gaps : base::ZipWriter::Packing::fast;
}

// Calls `take` for every regular file. Links are left out.
template <class Take>
void each_file(const fs::path& world, Take take) {
    std::vector<fs::path> folders{world};
    while (!folders.empty()) {
        // Moved out before the pop, as a push below may reallocate the list and would leave a
        // reference into it dangling.
        const fs::path folder = std::move(folders.back());
        folders.pop_back();
        std::error_code error;
        // A failure to open or to advance ends the loop and stays in `error`, which is looked at
        // after it.
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
            std::error_code gone;
            // The status of the entry itself, not of what a link points to. A link to a folder is
            // thus not walked, which also rules out endless circles.
            const fs::file_type type = entry->symlink_status(gone).type();
            if (gone && !vanished(gone)) throw IoError(entry->path(), gone);
            if (type == fs::file_type::directory) folders.push_back(entry->path());
            if (type == fs::file_type::regular) take(entry->path());
        }
        if (error && !vanished(error)) throw IoError(folder, error);
    }
}

std::string local_time() {
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    ::localtime_r(&now, &local);
    // The text has 19 characters and a terminator. strftime returns the 19 without the terminator,
    // which becomes the string's length.
    char text[sizeof "2026-03-03_14-05-09" + 8];
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d_%H-%M-%S", &local)};
}

}  // namespace

json::Fields WorldBackup::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&WorldBackup::filename>("filename"),
        json::required<&WorldBackup::size_bytes>("size_bytes"),
        json::required<&WorldBackup::modified>("modified"),
    };
    return {"WorldBackup", fields};
}

fs::path zip_world(const fs::path& saves, const std::string& folder, const fs::path& wanted, std::stop_token stop) {
    // Comes before the folder for the archive is made, so a wrong name leaves nothing behind.
    check_world(saves, folder);
    const fs::path world = saves / folder;
    return with_io_errors([&] {
        base::create_folders(wanted.parent_path());
        base::NewFile file(wanted);
        try {
            base::ZipWriter zip([&](std::string_view bytes) { file.write(bytes); });
            each_file(world, [&](const fs::path& path) {
                base::throw_if_cancelled(stop);
                try {
                    // Relative to `saves`, not to the world: saves/w/level.dat is stored as
                    // w/level.dat, so that it unpacks into a folder of its own.
                    zip.add_file(path.lexically_relative(saves).string(), path, stop, packing_for(path));
                } catch (const base::FileError& unreadable) {
                    // Writing the archive happens inside the same call. The comparison of paths
                    // lets a failure there, such as a full disk, through instead of taking it for
                    // a vanished file.
                    if (unreadable.path() != path || !(vanished(unreadable.code()) || may_be_missing(path))) throw;
                }
            });
            // The walk takes a vanished folder for an empty one, so without this a deleted world
            // would give an archive with few files or none.
            check_world(saves, folder);  // which may have been deleted meanwhile, for example by the game
            // A zip ends with its directory of entries, so this must come before the commit.
            zip.finish();
        } catch (const base::ArchiveError& failure) { throw ModpackError("zip: " + std::string(failure.what())); }
        return file.commit();
    });
}

std::string backup_world(const Paths& paths, const std::string& instance_id, const std::string& folder,
                         std::stop_token stop) {
    // A folder's name may be as long as the file system allows, so it is cut to leave room for the
    // time and the ending.
    const std::string name(base::first_bytes(folder, longest_stem));
    const fs::path wanted = paths.instance_game_dir(instance_id) / "backups" / (name + "_" + local_time() + ".zip");
    // The name comes from the result, not from `wanted`: a second backup in the same second gets
    // another one.
    return zip_world(paths.instance_saves_dir(instance_id), folder, wanted, stop).filename().string();
}

fs::path export_world(const Paths& paths, const std::string& instance_id, const std::string& folder,
                      std::stop_token stop) {
    const fs::path wanted = export_folder(paths) / (export_stem(folder, "world") + ".zip");
    return zip_world(paths.instance_saves_dir(instance_id), folder, wanted, stop);
}

std::vector<WorldBackup> list_backups(const Paths& paths, const std::string& instance_id) {
    std::vector<WorldBackup> backups;
    std::error_code error;
    // Without a folder of backups this sets `error`, and the list is empty rather than a failure.
    fs::directory_iterator entry(paths.instance_game_dir(instance_id) / "backups", error);
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        if (!base::is_utf8(name) || !base::lower(name).ends_with(".zip")) continue;
        std::error_code not_a_file;
        // On failure file_size returns the largest number of its type, so 0 is listed instead.
        const auto size = entry->file_size(not_a_file);
        backups.push_back({name, not_a_file ? 0 : size, modified_ms(entry->path())});
    }
    std::ranges::stable_sort(backups, std::greater(), &WorldBackup::modified);
    return backups;
}

}  // namespace Vornick_core::saves
