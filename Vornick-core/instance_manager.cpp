/*
 * Keeps instances as folders with a JSON record in each, and does its work as short steps on that
 * record under a lock. Reads go through find, which fills in what follows from the folder, such as
 * the id; save takes the opposite way and writes. What add makes is built out of sight and renamed
 * into place, so that the list does not show half of it. Removal takes the folder away under the
 * same lock, after asking whether it is in use.
 */
#include "Vornick-core/instance_manager.h"

#include "Vornick-core/error.h"
#include "Vornick-core/removal.h"
#include "base/names.h"
#include "base/new_file.h"
#include "base/text.h"
#include "base/trash.h"

#include <algorithm>
#include <tuple>

namespace Vornick_core {
namespace {

std::string id_from(std::string_view name) {
    constexpr std::size_t longest = 64;  // a folder's name has a limit, and so has a path
    std::string id = base::slug(name).substr(0, longest);
    // The cut may fall just behind a dash, and a number from unique_id would then follow two of
    // them. A name that leaves nothing, such as "!!!", becomes "instance".
    if (id.ends_with('-')) id.pop_back();
    return id.empty() ? "instance" : id;
}

// What cannot be reached counts too.
bool is_taken(const fs::path& path) {
    std::error_code ignored;
    // This looks at a link itself, so one that leads nowhere still holds its name. An error other
    // than absence gives file_type::none, which differs from not_found and so means taken.
    return fs::symlink_status(path, ignored).type() != fs::file_type::not_found;
}

// Folders alone are nobody's work.
bool holds_files(const fs::path& folder) {
    std::error_code error, unknown;
    // A link to a folder is not followed and counts as a file. An entry whose type can't be read
    // does too, and so does a folder that can't be walked to its end: in doubt there is something
    // to keep.
    for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->symlink_status(unknown).type() != fs::file_type::directory) return true;
    return error && error != std::errc::no_such_file_or_directory;
}

void sort_for_display(std::vector<Instance>& instances) {
    using Key = std::tuple<bool, bool, std::string>;
    std::vector<std::pair<Key, Instance>> keyed;
    keyed.reserve(instances.size());
    for (Instance& instance : instances) {
        // False sorts before true, hence the negations: a featured "omega" gets (false, true,
        // "omega") and comes before a pinned "zeta" with (true, false, "zeta"). The key must be
        // complete before the next line moves the instance away.
        Key key(!instance.featured, !instance.pinned, base::lower(instance.name));
        keyed.emplace_back(std::move(key), std::move(instance));
    }
    // The projection returns a reference; by value it would copy the key's string at each
    // comparison.
    std::ranges::stable_sort(keyed, {}, [](const auto& pair) -> const Key& { return pair.first; });
    std::ranges::transform(keyed, instances.begin(), [](auto& pair) { return std::move(pair.second); });
}

}  // namespace

InstanceManager::Listing InstanceManager::list() const {
    Listing out;
    std::error_code error;
    fs::directory_iterator entry(paths_.instances_dir(), error);
    // The folder need not exist before the first instance does.
    if (error == std::errc::no_such_file_or_directory) return out;
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const std::string id = entry->path().filename().string();
        if (!base::is_plain_name(id)) continue;
        try {
            // A stray file or a folder without a record gives nullopt and is passed over. A record
            // that fails is noted, and the loop goes on with the next.
            if (auto instance = find(id)) out.instances.push_back(*std::move(instance));
        } catch (const CoreError& unreadable) { out.unreadable.push_back(unreadable.what()); }
    }
    // An error ends the loop early, and half a list must not pass for the whole.
    if (error) throw IoError(paths_.instances_dir(), error);
    sort_for_display(out.instances);
    return out;
}

Instance InstanceManager::get(const std::string& id) const {
    const auto locked = lock(id);
    return load(id);
}

Instance InstanceManager::change(const std::string& id, const std::function<void(Instance&)>& edit) {
    const auto locked = lock(id);
    // Read under the lock, so that edits made at the same time follow each other and none is lost.
    // If `edit` throws, nothing is saved. It has to leave the id alone, since save finds the
    // folder by it.
    Instance instance = load(id);
    edit(instance);
    save(instance);
    return instance;
}

void InstanceManager::update(const std::string& id, const json::Changes<Instance>& from_page) {
    change(id, [&](Instance& stored) {
        // The changes go to a copy, so that `stored` still has the values to put back. A page that
        // sends a playtime of 0 from before a game leaves the recorded 60 seconds as they are.
        Instance edited = stored;
        from_page.apply(edited);
        // The page only shows these; commands of their own change them.
        edited.id = stored.id;
        edited.pack = stored.pack;
        edited.featured = stored.featured;
        edited.modpack_locked = stored.modpack_locked;
        edited.created_at = stored.created_at;
        edited.last_played = stored.last_played;
        edited.playtime_seconds = stored.playtime_seconds;
        edited.optional_mods = stored.optional_mods;
        edited.unsup_flavors = stored.unsup_flavors;
        edited.unsup_public_key = stored.unsup_public_key;
        edited.share = stored.share;
        edited.shared_by = stored.shared_by;
        edited.installing = stored.installing;
        edited.behind_share = stored.behind_share;
        edited.unconfirmed_share = stored.unconfirmed_share;
        if (stored.modpack_locked && !std::holds_alternative<NoPack>(stored.pack)) {  // they come with the pack's files
            edited.minecraft_version = stored.minecraft_version;
            edited.loader = stored.loader;
            edited.loader_version = stored.loader_version;
        }
        stored = std::move(edited);
    });
}

Instance InstanceManager::create(const Instance& instance) {
    // The lock spans the check and the save; without it two calls with one id could both find it
    // free.
    const auto locked = lock(instance.id);
    if (exists(instance.id)) throw InstanceExists(instance.id);
    save(instance);
    return instance;
}

Instance InstanceManager::add(Instance instance) {
    return with_io_errors([&] {
        base::create_folders(paths_.removed_dir());
        // What is left here if the launcher ends midway is cleared by finish_removals.
        const base::PrivateFolder out_of_sight(paths_.removed_dir());
        return add(std::move(instance), out_of_sight.path() / "instance");
    });
}

Instance InstanceManager::add(Instance instance, const fs::path& content) {
    instance.name = unique_name(instance.name);
    return with_io_errors([&] {
        do {
            // The id is looked up and written anew on each round, as it may be taken between the
            // look and the rename. If "pack" goes to somebody else meanwhile, the next round finds
            // "pack-2".
            instance.id = unique_id(instance.name);
            save(instance, content);
        } while (!base::rename_if_free(content, paths_.instance_dir(instance.id)));  // somebody has just taken the id
        return instance;
    });
}

Instance InstanceManager::create_custom(std::string_view name, const std::string& minecraft_version, LoaderKind loader,
                                        const LoaderVersion& loader_version) {
    Instance instance;
    instance.name = base::trim(name);
    if (instance.name.empty()) instance.name = std::string(display_name(loader)) + ' ' + minecraft_version;
    instance.minecraft_version = minecraft_version;
    instance.loader = loader;
    instance.loader_version = loader_version;
    instance.icon = "builtin:box";
    instance.created_at = base::now();
    instance.modpack_locked = instance.show_news = instance.show_playercount = false;
    return add(std::move(instance));
}

void InstanceManager::remove(const std::string& id, const InUse& in_use, base::Removal how) {
    const auto locked = lock(id);
    // load also makes sure that there is a record, so an unknown id throws here.
    if (load(id).featured) throw ModpackError("Featured packs can't be deleted");
    // Asked under the lock. Whoever starts a game makes that known first and reads the instance
    // afterwards: either it shows here, or that read waits for the lock and finds no instance.
    if (in_use(id)) throw InstanceInUse(id);
    const fs::path folder = paths_.instance_dir(id);
    if (!base::move_to_trash(folder, how)) delete_folder(paths_, folder);
}

// The check for files comes first, because it decides both whether the record is put in order and
// where the folder goes. If the trash can't take it, remove throws, the error ends here and the
// instance stays, no longer marked as installing.
void InstanceManager::undo(const std::string& id) try {
    const bool is_somebodys = holds_files(paths_.instance_game_dir(id));  // a pack's files come last, and all at once
    if (is_somebodys) change(id, [](Instance& kept) { kept.installing = false; });  // also if it returns from the trash
    remove(
        id, [](const std::string&) { return false; }, is_somebodys ? base::Removal::to_trash : base::Removal::for_good);
} catch (const base::Error&) {}  // why the installation failed is what counts

void InstanceManager::uninstall_game(const std::string& id, const InUse& in_use, base::Removal how) {
    const auto locked = lock(id);
    if (in_use(id)) throw InstanceInUse(id);
    const fs::path folder = paths_.instance_game_dir(id);
    // The game folder goes first: if that throws, the manifest is still there and the pack still
    // counts as installed.
    if (!base::move_to_trash(folder, how)) delete_folder(paths_, folder);
    std::error_code ignored;
    fs::remove(paths_.modpack_manifest(id), ignored);
    fs::remove(paths_.user_content(id), ignored);
}

void InstanceManager::finish_removals() const {
    std::error_code ignored;
    // The entries are gathered before the first is deleted, since a directory iterator need not
    // cope with changes under it. This takes whatever lies there, also what an add is building, so
    // it has to run before any add does.
    const std::vector<fs::path> left(fs::directory_iterator(paths_.removed_dir(), ignored), {});
    for (const fs::path& folder : left) fs::remove_all(folder, ignored);
}

std::string InstanceManager::unique_name(const std::string& wanted) const {
    const std::vector<Instance> instances = list().instances;
    // Names are compared exactly, so "pack" is free beside "Pack". With "Pack" and "Pack (2)"
    // present, "Pack" becomes "Pack (3)".
    return base::first_free(
        wanted, [&](const std::string& name) { return std::ranges::count(instances, name, &Instance::name) > 0; },
        [&](const std::string& number) { return wanted + " (" + number + ")"; });
}

std::string InstanceManager::unique_id(std::string_view name) const {
    const std::string wanted = id_from(name);
    // The disk is asked and not the list, since a folder with an unreadable record, or with none,
    // holds its id as well.
    return base::first_free(
        wanted, [&](const std::string& id) { return is_taken(paths_.instance_dir(id)); },
        [&](const std::string& number) { return wanted + "-" + number; });
}

base::Turn InstanceManager::lock(const std::string& id) const {
    // Named by the record's path, so the same id in another data folder has a turn of its own.
    // Callers keep the result in a variable until they are done.
    return base::Turn(paths_.instance_config(id).string(), {});
}

bool InstanceManager::exists(const std::string& id) const { return is_taken(paths_.instance_config(id)); }

std::optional<Instance> InstanceManager::find(const std::string& id) const {
    if (!exists(id)) return std::nullopt;
    const fs::path file = paths_.instance_config(id);
    const auto text = with_io_errors([&] { return base::read_file_if_present(file); });
    // The record may have gone since the check above.
    if (!text) return std::nullopt;
    try {
        auto instance = json::from_text<Instance>(*text);
        instance.id = id;  // a folder copied by hand holds the id of the first
        // Needs the id set above, which tells whose folder the pictures are in.
        find_pictures(instance);
        if (auto* const exact = std::get_if<ExactLoader>(&instance.loader_version))
            *exact = exact_loader(exact->value, instance.minecraft_version);  // older records have the repository's
        return instance;
    } catch (const json::Error& error) { throw SerializationError(file.string(), error.what()); }
}

Instance InstanceManager::load(const std::string& id) const {
    if (auto instance = find(id)) return *std::move(instance);
    throw InstanceNotFound(id);
}

void InstanceManager::save(const Instance& instance) const { save(instance, paths_.instance_dir(instance.id)); }

void InstanceManager::save(Instance instance, const fs::path& folder) const {
    // Works on the parameter's copy; the caller's instance keeps its whole paths.
    name_pictures(instance);
    // Just the last parts of the usual paths are used, because `folder` may be one that add has
    // yet to rename.
    const fs::path file = folder / paths_.instance_config(instance.id).filename();
    const std::string text = json::to_text(instance, true);
    with_io_errors([&] {
        base::create_folders(folder / paths_.instance_game_dir(instance.id).filename());
        // A record that would come out the same is not written again.
        if (base::read_file_if_present(file) != text) base::replace_file(file, text);
    });
}

}  // namespace Vornick_core
