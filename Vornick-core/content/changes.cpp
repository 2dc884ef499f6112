#include "Vornick-core/content/changes.h"

#include "Vornick-core/content/placement.h"
#include "Vornick-core/content/records.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/record_file.h"
#include "base/text.h"
#include "base/trash.h"
#include "packwiz/content_kinds.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <cerrno>
#include <set>

namespace Vornick_core {
namespace {

using packwiz::ContentFolder;

IoError failed_on(const fs::path& file) { return {file, std::error_code(errno, std::generic_category())}; }

// Names a file of the instance, or throws.
void check_path(const std::string& path) {
    if (!ContentFolder::accepts(path)) throw ModpackError("unsafe content path");
}

// The page has names that are not UTF-8 with a mark in place of what is not. Finds the file that it means, or throws.
std::string on_disk(const fs::path& game_folder, const std::string& path) {
    if (path.find("\uFFFD") == path.npos) return path;
    const fs::path folder = fs::path(path).parent_path();
    std::set<std::string> found;
    std::error_code error;
    for (fs::directory_iterator entry(game_folder / folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string candidate = (folder / packwiz::when_on(entry->path().filename().string())).string();
        if (candidate == path) return path;
        if (base::as_utf8(candidate) == path) found.insert(candidate);
    }
    if (found.size() != 1) throw ModpackError("it cannot be told which file " + path + " is: give it a plain name");
    return *found.begin();
}

void forget(const Launcher& launcher, const std::string& instance_id, const std::string& path) {
    change_record<UserContent>(launcher.paths.user_content(instance_id), [&](UserContent& own) {
        std::erase_if(own.items, [&](const UserItem& item) { return item.path == path; });
    });
}

// The name of the file that is off may be taken, by an older copy or by the player's file beside the pack's.
void switch_off(const ContentFolder& content, const ContentRecords& records, const std::string& path) {
    std::error_code missing;
    if (content.switch_off(path) || !fs::exists(content.plain(path), missing)) return;
    const std::string off = packwiz::when_off(path);
    if (records.pack_lists(path)) content.step_aside(off);
    else keep_own(content, records, path, off);
    if (!ContentFolder::remove(content.plain(off))) throw failed_on(content.plain(off));
    content.switch_off(path);
}

// From another provider, or by hand, the player may have the same mods under other names.
void switch_off_doubles(const ContentFolder& content, const fs::path& game_folder, const ContentRecords& records) {
    const auto mods = packwiz::mods_by_id(game_folder);
    for (const auto& [id, path] : mods) {
        if (!records.pack_lists(path)) continue;
        for (auto [other, end] = mods.equal_range(id); other != end; ++other)
            if (!records.pack_lists(other->second) && ContentFolder::accepts(other->second) &&
                content.has_file(other->second))
                content.step_aside(other->second);
    }
}

}  // namespace

void set_content_enabled(const Launcher& launcher, const std::string& instance_id, const std::string& shown_path,
                         bool enabled) {
    check_path(shown_path);
    finish_placement(launcher, instance_id);
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    const std::string path = on_disk(launcher.paths.instance_game_dir(instance_id), shown_path);
    const ContentRecords records = content_records(launcher, instance_id);
    const bool of_pack = records.pack_lists(path), shared = of_pack && records.is_own(path);
    if (of_pack && is_modpack_locked(launcher, instance_id))
        throw ModpackError("Unlock the modpack to disable its content");
    with_io_errors([&] {
        if (enabled) {
            if (!shared && content.has_file(path)) return;  // what is off beside it stays
            if (shared && content.has_file(packwiz::when_off(path))) keep_own(content, records, path, path);
            if (content.switch_on(path) && shared) forget(launcher, instance_id, path);
        } else if (shared) {
            if (!replace_own(content, records, path)) throw failed_on(content.plain(path));
            forget(launcher, instance_id, path);
        } else {
            switch_off(content, records, path);
        }
    });
    if (of_pack)
        record_choices(launcher, instance_id, content, Gone::stay_off,
                       enabled ? std::set<std::string>() : std::set{path});
}

void enable_all_content(const Launcher& launcher, const std::string& instance_id) {
    const fs::path game_folder = launcher.paths.instance_game_dir(instance_id);
    const ContentFolder content(game_folder);
    for (const packwiz::ContentKind& kind : packwiz::content_kinds) {
        const std::string folder(kind.folder);
        std::vector<std::string> off;  // renaming disturbs the listing
        std::set<std::string> active;  // mods, by their ids
        std::error_code error;
        for (fs::directory_iterator entry(game_folder / folder, error), end; !error && entry != end;
             entry.increment(error))
            if (entry->path().extension() == ".disabled") off.push_back(folder + '/' + entry->path().stem().string());
            else active.merge(packwiz::mod_ids(entry->path()));
        std::ranges::sort(off);
        for (const std::string& path : off) {
            if (!ContentFolder::accepts(path) || fs::exists(content.plain(path), error)) continue;
            std::set<std::string> ids = packwiz::mod_ids(content.switched_off(path));
            if (std::ranges::any_of(ids, [&](const std::string& id) { return active.contains(id); })) continue;
            try {
                content.switch_on(path);
                active.merge(ids);
            } catch (const base::FileError&) {}
        }
    }
    record_choices(launcher, instance_id, content, Gone::come_on);
}

void remove_content(const Launcher& launcher, const std::string& instance_id, const std::string& shown_path,
                    base::Removal how) {
    check_path(shown_path);
    finish_placement(launcher, instance_id);
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    const std::string path = on_disk(launcher.paths.instance_game_dir(instance_id), shown_path);
    const ContentRecords records = content_records(launcher, instance_id);
    if (records.pack_lists(path) && !records.is_own(path)) throw ModpackError("Modpack content can't be removed");
    std::vector<std::string> locations = {path};
    if (!records.pack_lists(path)) locations.push_back(packwiz::when_off(path));
    for (const std::string& location : locations)
        if (!can_be_fetched(content, records, path, location)) base::move_to_trash(content.plain(location), how);
    with_io_errors([&] {
        if (!remove_own(content, records, path)) throw failed_on(content.plain(path));
    });
    if (records.is_own(path)) forget(launcher, instance_id, path);
}

void restore_pack_content(const Launcher& launcher, const std::string& instance_id) {
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    ContentRecords records = content_records(launcher, instance_id);
    const packwiz::Manifest installed = installed_pack(launcher, instance_id);
    const packwiz::PackFiles files(installed, {records.own});
    records.pack = installed.mods;
    std::erase_if(records.pack, [&](const packwiz::ManagedMod& mod) { return !files.lists(mod.path); });  // never came
    std::set<ProjectRef> of_pack;
    for (const packwiz::ManagedMod& mod : records.pack)
        if (const ContentIds ids = ids_of(mod); ids.project_id) of_pack.emplace(*ids.provider, *ids.project_id);
    const auto replaces_pack = [&](const UserItem& item) {
        const ContentIds ids = ids_of(item);
        return records.pack_lists(item.path) || (ids.project_id && of_pack.contains({*ids.provider, *ids.project_id}));
    };

    for (const UserItem& item : records.own)
        if (replaces_pack(item) && ContentFolder::accepts(item.path)) replace_own(content, records, item.path);
    for (const packwiz::ManagedMod& mod : records.pack) {
        if (!files.find(content, mod.path) || content.has_file(mod.path) || installed.is_outdated(mod.path)) continue;
        try {
            content.switch_on(mod.path);
        } catch (const base::FileError&) {}  // the others still come back
    }
    with_io_errors([&] { switch_off_doubles(content, launcher.paths.instance_game_dir(instance_id), records); });
    record_choices(launcher, instance_id, content, Gone::come_on);
    if (std::ranges::any_of(records.own, replaces_pack))
        change_record<UserContent>(launcher.paths.user_content(instance_id),
                                   [&](UserContent& own) { std::erase_if(own.items, replaces_pack); });
}

void set_modpack_locked(Launcher& launcher, const std::string& instance_id, bool locked) {
    launcher.instances.change(instance_id, [&](Instance& instance) { instance.modpack_locked = locked; });
    if (!locked) return;
    try {
        const packwiz::Manifest installed = installed_pack(launcher, instance_id);
        launcher.instances.change(instance_id, [&](Instance& instance) { take_back_versions(instance, installed); });
        restore_pack_content(launcher, instance_id);
    } catch (const CoreError&) {
        // It is locked all the same, and the next synchronisation brings what is missing.
    }
}

}  // namespace Vornick_core
