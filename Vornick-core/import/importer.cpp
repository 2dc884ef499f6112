/*
 * Turns chosen candidates into instances of this launcher. import_external scans anew and looks up
 * the given keys in that scan; import_one then fills the record and builds the files in a staging
 * folder. There copy_game walks the game folder, known_content names the origin of its files, and
 * a manifest is written for a pack. Only at the end does instances.add get the record together
 * with the staged folder. The stop token goes down to copy_file, which looks at it before each
 * piece.
 */
#include "Vornick-core/import/importer.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/cancelled.h"
#include "base/descriptor.h"
#include "base/names.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

namespace Vornick_core::import {
namespace {

base::Descriptor open_file(const fs::path& path, int flags) {
    // O_CLOEXEC keeps the descriptor out of programs that are started meanwhile. The mode counts
    // only with O_CREAT, and the umask narrows it.
    base::Descriptor file(::open(path.c_str(), flags | O_CLOEXEC, 0666));
    if (file.get() < 0) throw base::FileError(path, {errno, std::generic_category()});
    return file;
}

// On file systems that can share the bytes of two files it takes no time and no space.
void copy_file(const fs::path& from, const fs::path& to, const std::stop_token& stop) {
    // 64 << 20 is 67108864 bytes, the most that is asked for between two looks at the stop token.
    constexpr std::size_t piece = 64 << 20;
    const base::Descriptor source = open_file(from, O_RDONLY), target = open_file(to, O_WRONLY | O_CREAT | O_TRUNC);
    struct stat about {};
    // Taken before the first read, which can itself move the source's access time.
    fstat(source.get(), &about);
    for (;;) {
        base::throw_if_cancelled(stop);
        // With null offsets both descriptors move on by themselves, so each round continues where
        // the last one ended. It may copy less than a piece; only 0 means the end of the source.
        const ssize_t copied = copy_file_range(source.get(), nullptr, target.get(), nullptr, piece, 0);
        if (copied == 0) break;
        if (copied > 0 || errno == EINTR) continue;
        // These errors say that the kernel cannot do it between these two files, so a plain copy
        // follows. Others, such as a full disk, are thrown.
        if (errno != EXDEV && errno != EINVAL && errno != EOPNOTSUPP && errno != ENOSYS)
            throw base::FileError(to, {errno, std::generic_category()});
        std::error_code error;  // these two file systems cannot do it by themselves
        // The target exists already, since open_file made it, so overwriting has to be allowed.
        fs::copy_file(from, to, fs::copy_options::overwrite_existing, error);
        if (error) throw base::FileError(to, error);
        break;
    }
    const timespec times[] = {about.st_atim, about.st_mtim};  // screenshots are sorted by theirs
    // Set after the last write, which would move the modification time again.
    futimens(target.get(), times);
}

// Tells a folder apart whatever path or link led to it. An inode number alone is unique only
// within one file system.
struct FolderId {
    dev_t device;
    ino_t node;
    bool operator==(const FolderId&) const = default;
};

// Copies depth first. `above` holds just the folders from the top down to this one, not all that
// were seen: a link back to a parent ends the descent, while two links to one folder side by side
// are both copied.
void copy_folder(const fs::path& from, const fs::path& to, std::vector<FolderId>& above, const std::stop_token& stop) {
    struct stat about {};
    if (stat(from.c_str(), &about) != 0) throw base::FileError(from, {errno, std::generic_category()});
    const FolderId id{about.st_dev, about.st_ino};
    // With a link in a/b that leads to a, `above` is {a, b} and the link has the id of a, so it
    // returns before anything is made for it.
    if (std::ranges::count(above, id)) return;
    above.push_back(id);
    base::create_folders(to);
    std::error_code error;
    fs::directory_iterator entry(from, error);
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const fs::path name = entry->path().filename();
        // The folder itself is in `above` by now, so the size is 1 just at the top: "logs" is left
        // out, "saves/logs" is copied.
        const bool is_top = above.size() == 1;  // further down, a world or a datapack may have such names
        if (name == ".DS_Store" || (is_top && (name == "crash-reports" || name == "logs"))) continue;
        std::error_code unknown;
        // An entry whose status cannot be read gets a type that matches neither branch, and does
        // not end the loop, which watches `error`.
        const fs::file_type type = fs::status(entry->path(), unknown).type();
        if (type == fs::file_type::directory) copy_folder(entry->path(), to / name, above, stop);
        else if (type == fs::file_type::regular) copy_file(entry->path(), to / name, stop);
        // Pipes and links into nothing hold no content.
    }
    // A folder that cannot be opened or read to its end leaves the loop quietly and is reported
    // here.
    if (error) throw base::FileError(from, error);
    above.pop_back();
}

fs::path game_of(const Candidate& candidate) {
    if (candidate.source != "prism") return candidate.path;
    const fs::path hidden = fs::path(candidate.path) / ".minecraft", plain = fs::path(candidate.path) / "minecraft";
    std::error_code error;
    // The hidden folder wins when both exist, and also when neither does; import_one then finds no
    // game there.
    return !fs::is_directory(hidden, error) && fs::is_directory(plain, error) ? plain : hidden;
}

PackSource pack_of(const Candidate& candidate) {
    if (!candidate.pack_provider) return NoPack{};
    // A provider must come with its version, and for CurseForge with its id too, as they are
    // dereferenced unchecked. scan_modrinth and read_pack set the three together.
    if (candidate.pack_provider == packwiz::Source::modrinth)
        return ModrinthPack{candidate.pack_id, *candidate.pack_version};
    return CurseforgePack{*candidate.pack_id, *candidate.pack_version};
}

// The instance folder of this name, which is made when there is none.
std::string folder_named(Launcher& launcher, const std::string& name) {
    std::string id;
    launcher.change_settings([&](LauncherSettings& settings) {
        auto& folders = settings.instance_folders;
        // Searched from the back: of several folders with one name, the last is taken.
        const auto known = std::ranges::find(folders.rbegin(), folders.rend(), name, &InstanceFolder::name);
        if (known != folders.rend()) {
            id = known->id;
            return;
        }
        // A name that leaves an empty slug gives "f-folder". If the id is taken, a number is put
        // behind it.
        const std::string slug = base::slug(name), first = "f-" + (slug.empty() ? "folder" : slug);
        id = base::first_free(
            first, [&](const std::string& one) { return std::ranges::count(folders, one, &InstanceFolder::id) > 0; },
            [&](const std::string& number) { return first + '-' + number; });
        folders.push_back({.id = id, .name = name});
    });
    return id;
}

Instance import_one(Launcher& launcher, const Candidate& candidate, const std::stop_token& stop) {
    Instance instance;
    instance.name = candidate.name;
    instance.minecraft_version = candidate.minecraft;
    instance.loader = parse_loader_kind(candidate.loader);
    if (candidate.loader_version)
        instance.loader_version = exact_loader(*candidate.loader_version, candidate.minecraft);
    instance.pack = pack_of(candidate);
    // The field is true by default, so it has to be cleared for an instance without a pack.
    instance.modpack_locked = !std::holds_alternative<NoPack>(instance.pack);
    if (instance.modpack_locked) instance.pinned_settings = {"open_settings"};
    instance.icon = candidate.icon;
    instance.notes = candidate.notes;
    instance.show_news = instance.show_playercount = false;
    instance.created_at = base::now();

    return with_io_errors([&] {
        // Out of sight until it is whole; what is left of it after a kill goes with the next start.
        base::create_folders(launcher.paths.removed_dir());
        const base::PrivateFolder staging(launcher.paths.removed_dir());
        // The usual folder layout, but rooted in the staging folder. "copy" is only a folder name
        // there; instance.id stays empty here.
        const Paths paths(staging.path());
        const std::string id = "copy";
        const fs::path source = game_of(candidate);
        std::error_code error;
        // A candidate whose game folder is gone still becomes an instance, just without files,
        // content list and manifest.
        const bool has_game = fs::is_directory(source, error);
        if (has_game) copy_game(source, paths.instance_game_dir(id), stop);
        base::create_folders(paths.instance_dir(id));
        const std::vector<UserItem> items = has_game ? known_content(candidate, source) : std::vector<UserItem>();
        if (!items.empty()) base::replace_file(paths.user_content(id), json::to_text(UserContent{items}, true));
        if (has_game && instance.modpack_locked) {
            // It was played as it is, and can be until its pack has come from here.
            packwiz::Manifest record{.playable = true};
            record.set_versions(pack_versions(candidate.minecraft, instance.loader, candidate.loader_version));
            with_modpack_errors([&] { record.save(paths.modpack_manifest(id)); });
        }
        // Done after the copying, so that a failure there adds no folder to the settings.
        if (candidate.group) instance.folder_id = folder_named(launcher, *candidate.group);
        return launcher.instances.add(instance, paths.instance_dir(id));
    });
}

}  // namespace

void copy_game(const fs::path& from, const fs::path& to, const std::stop_token& stop) {
    std::vector<FolderId> above;
    copy_folder(from, to, above, stop);
}

std::vector<Instance> import_external(Launcher& launcher, const Places& places,
                                      const std::vector<std::string>& selection_keys, const std::stop_token& stop) {
    const std::vector<Candidate> candidates = scan(places);
    std::vector<Instance> out;
    for (const std::string& key : selection_keys) {
        // A key that the new scan no longer has is passed over, so the result can be shorter than
        // the selection. A key given twice makes two instances.
        const auto found = std::ranges::find(candidates, key, &Candidate::selection_key);
        if (found != candidates.end()) out.push_back(import_one(launcher, *found, stop));
    }
    return out;
}

}  // namespace Vornick_core::import
