#include "Vornick-core/content/records.h"

#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/record_file.h"
#include "base/text.h"
#include "base/trash.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>

#include <fmt/format.h>

namespace Vornick_core {

ProjectRef project_of(const UserItem& item) {
    const ContentIds ids = ids_of(item);
    return {ids.provider.value_or(packwiz::Source::modrinth), ids.project_id.value_or("")};
}

bool ContentRecords::pack_lists(std::string_view path) const {
    return std::ranges::find(pack, path, &packwiz::ManagedMod::path) != pack.end();
}

bool ContentRecords::pack_has(const ProjectRef& project) const {
    return std::ranges::any_of(pack, [&](const packwiz::ManagedMod& mod) { return is_of(mod, project); });
}

bool ContentRecords::is_own(std::string_view path) const {
    return std::ranges::find(own, path, &UserItem::path) != own.end();
}

bool ContentRecords::has_own(const ProjectRef& project) const {
    return std::ranges::any_of(own, [&](const UserItem& item) { return is_of(item, project); });
}

void ContentRecords::drop_missing(const packwiz::ContentFolder& content) {
    std::erase_if(own, [&](const UserItem& item) { return !is_there(content, item); });
}

bool ContentRecords::is_there(const packwiz::ContentFolder& content, const UserItem& item) const {
    if (!packwiz::ContentFolder::accepts(item.path)) return false;
    std::error_code missing;
    return fs::exists(content.plain(item.path), missing) ||
           (!pack_lists(item.path) && fs::exists(content.switched_off(item.path), missing));
}

void ContentRecords::check_path(const std::string& path, const ProjectRef& project, const std::string& title) const {
    const auto check = [&](const auto& item) {
        const ContentIds ids = ids_of(item);
        if (item.path != path || !ids.project_id || is_of(item, project)) return;
        const bool has_title = item.name != item.filename;
        if (ids.provider != project.provider && (!has_title || base::lower(item.name) == base::lower(title))) return;
        throw ModpackError(fmt::format("{} is already the file of {}; remove that first to install {}", item.filename,
                                       item.name, title));
    };
    std::ranges::for_each(own, check);
    std::ranges::for_each(pack, check);
}

ContentRecords content_records(const Launcher& launcher, const std::string& instance_id) {
    ContentRecords records{.own = load_record<UserContent>(launcher.paths.user_content(instance_id)).items};
    try {
        records.pack = installed_pack(launcher, instance_id).mods;
    } catch (const ModpackError&) {}
    return records;
}

bool can_be_fetched(const packwiz::ContentFolder& content, const ContentRecords& records, const std::string& path,
                    const std::string& location) {
    const auto item = std::ranges::find(records.own, path, &UserItem::path);
    return item != records.own.end() && ids_of(*item).project_id &&
           packwiz::is_as_it_came(*item, content.plain(location));
}

void keep_own(const packwiz::ContentFolder& content, const ContentRecords& records, const std::string& path,
              const std::string& location) {
    if (content.has_file(location) && !can_be_fetched(content, records, path, location) &&
        !base::move_to_trash(content.plain(location)) && content.has_file(location))
        content.step_aside(location);
}

bool replace_own(const packwiz::ContentFolder& content, const ContentRecords& records, const std::string& path) {
    using packwiz::ContentFolder;
    // The one that is off first: the other may step aside to its name.
    if (!records.pack_lists(path)) {
        const std::string off = packwiz::when_off(path);
        keep_own(content, records, path, off);
        if (!ContentFolder::remove(content.plain(off))) return false;
    }
    keep_own(content, records, path, path);
    if (records.pack_lists(path)) return remove_own(content, records, path);
    return ContentFolder::remove(content.plain(path));
}

bool remove_own(const packwiz::ContentFolder& content, const ContentRecords& records, const std::string& path) {
    using packwiz::ContentFolder;
    if (records.pack_lists(path)) return content.switch_off(path) || ContentFolder::remove(content.plain(path));
    return ContentFolder::remove(content.switched_off(path)) && ContentFolder::remove(content.plain(path));
}

void record_choices(const Launcher& launcher, const std::string& instance_id, const packwiz::ContentFolder& content,
                    Gone gone, const std::set<std::string>& switched_off) {
    packwiz::Manifest installed;
    try {
        installed = installed_pack(launcher, instance_id);
    } catch (const ModpackError&) { return; }  // a damaged one knows no choices
    const packwiz::Manifest before = installed;
    for (auto& [path, file] : installed.files) {
        const bool is_there = content.has_file(packwiz::when_off(path));
        const bool stays_off = file.off && !content.has_file(path) && (is_there || gone == Gone::stay_off);
        file.off = stays_off || switched_off.contains(path);
    }
    if (gone == Gone::come_on) installed.resting.clear();
    if (installed != before) with_modpack_errors([&] { installed.save(launcher.paths.modpack_manifest(instance_id)); });
}

bool is_modpack_locked(const Launcher& launcher, const std::string& instance_id) {
    try {
        return launcher.instances.get(instance_id).modpack_locked;
    } catch (const CoreError&) { return true; }
}

}  // namespace Vornick_core
