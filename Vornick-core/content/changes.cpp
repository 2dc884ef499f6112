#include "Vornick-core/content/changes.h"

#include "Vornick-core/content/content_ids.h"
#include "Vornick-core/content/user_content.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/record_file.h"
#include "base/names.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>
#include <cerrno>
#include <set>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::ContentFolder;

void remove_file(const fs::path& file) {
    if (!ContentFolder::remove(file)) throw IoError(file, std::error_code(errno, std::generic_category()));
}

bool is_there(const fs::path& file) {
    std::error_code missing;
    return fs::exists(file, missing);
}

bool is_pack_path(const packwiz::Manifest& pack, std::string_view path) {
    return std::ranges::find(pack.mods, path, &packwiz::ManagedMod::path) != pack.mods.end();
}

// What cannot be read protects nothing.
packwiz::Manifest pack_or_none(const Launcher& launcher, const std::string& instance_id) {
    try {
        return installed_pack(launcher, instance_id);
    } catch (const ModpackError&) { return {}; }
}

bool is_own(const Launcher& launcher, const std::string& instance_id, const std::string& path) {
    const auto own = load_record<UserContent>(launcher.paths.user_content(instance_id));
    return std::ranges::find(own.items, path, &UserItem::path) != own.items.end();
}

void forget(const Launcher& launcher, const std::string& instance_id, const std::string& path) {
    if (!is_own(launcher, instance_id, path)) return;
    change_record<UserContent>(launcher.paths.user_content(instance_id), [&](UserContent& own) {
        std::erase_if(own.items, [&](const UserItem& item) { return item.path == path; });
    });
}

// Names a file of the instance, or throws.
void check_path(const std::string& path) {
    if (!ContentFolder::accepts(path)) throw ModpackError("unsafe content path");
}

void relock(const Launcher& launcher, const std::string& instance_id) {
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    const packwiz::Manifest pack = installed_pack(launcher, instance_id);
    std::set<std::pair<std::string, std::string>> projects;
    for (const packwiz::ManagedMod& mod : pack.mods)
        if (const ContentIds ids = ids_of(mod); ids.project_id) projects.emplace(ids.provider, *ids.project_id);
    const auto replaces_pack = [&](const UserItem& item) {
        const ContentIds ids = ids_of(item);
        return ids.project_id && projects.contains({ids.provider, *ids.project_id});
    };

    const fs::path record = launcher.paths.user_content(instance_id);
    const auto own = load_record<UserContent>(record);
    for (const UserItem& item : own.items) {
        if (!replaces_pack(item) || !ContentFolder::accepts(item.path) || is_pack_path(pack, item.path)) continue;
        ContentFolder::remove(content.plain(item.path));
        ContentFolder::remove(content.switched_off(item.path));
    }
    for (const packwiz::ManagedMod& mod : pack.mods)
        if (ContentFolder::accepts(mod.path)) try {
                content.switch_on(mod.path);
            } catch (const base::FileError&) {
                // The others still come back.
            }
    if (std::ranges::any_of(own.items, replaces_pack))
        change_record<UserContent>(record, [&](UserContent& now) { std::erase_if(now.items, replaces_pack); });
}

}  // namespace

bool is_modpack_locked(const Launcher& launcher, const std::string& instance_id) {
    try {
        return launcher.instances.get(instance_id).modpack_locked;
    } catch (const CoreError&) { return true; }
}

void set_content_enabled(const Launcher& launcher, const std::string& instance_id, const std::string& path,
                         bool enabled) {
    check_path(path);
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    const bool of_pack = is_pack_path(pack_or_none(launcher, instance_id), path);
    if (of_pack && is_modpack_locked(launcher, instance_id))
        throw ModpackError("Unlock the modpack to disable its content");
    with_io_errors([&] {
        if (enabled) {
            if (content.switch_on(path) && of_pack) forget(launcher, instance_id, path);
        } else if (!content.switch_off(path) && is_there(content.plain(path))) {
            // The name of a file that is off is taken.
            if (!of_pack) {
                remove_file(content.switched_off(path));
                content.switch_off(path);
            } else if (is_own(launcher, instance_id, path)) {
                remove_file(content.plain(path));
                forget(launcher, instance_id, path);
            } else {
                throw IoError(content.switched_off(path), std::make_error_code(std::errc::file_exists));
            }
        }
    });
}

void remove_content(const Launcher& launcher, const std::string& instance_id, const std::string& path) {
    check_path(path);
    const ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    const bool of_pack = is_pack_path(pack_or_none(launcher, instance_id), path);
    if (of_pack && !is_own(launcher, instance_id, path)) throw ModpackError("Modpack content can't be removed");
    with_io_errors([&] {
        if (!of_pack) remove_file(content.switched_off(path));
        if (!of_pack || !content.switch_off(path)) remove_file(content.plain(path));
    });
    forget(launcher, instance_id, path);
}

void set_modpack_locked(Launcher& launcher, const std::string& instance_id, bool locked) {
    launcher.instances.change(instance_id, [&](Instance& instance) { instance.modpack_locked = locked; });
    if (!locked) return;
    try {
        relock(launcher, instance_id);
    } catch (const CoreError&) {
        // It is locked all the same, and the next synchronisation brings what is missing.
    }
}

}  // namespace Vornick_core
