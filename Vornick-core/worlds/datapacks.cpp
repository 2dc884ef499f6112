/*
 * Lists a world's datapacks, switches them on and off by renaming, and removes them along with
 * their entry in the index. What lies on disk decides which datapacks there are; the index adds
 * the provider's details to a file once is_of has matched the two. Names are checked before they
 * are joined to a path. Renames go through move, which turns a taken name into an error, so a
 * switch that takes two renames can undo the first.
 */
#include "Vornick-core/worlds/datapacks.h"

#include "Vornick-core/paths.h"
#include "Vornick-core/record_file.h"
#include "Vornick-core/worlds/worlds.h"
#include "base/new_file.h"
#include "base/text.h"
#include "base/trash.h"
#include "packwiz/hash.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>

namespace Vornick_core::saves {
namespace {

constexpr std::string_view disabled = ".disabled";

// Strips repeats too: "a.zip.zip" without ".zip" is "a". The suffix must not be empty, since any
// name ends with an empty one and the loop would not stop.
std::string without_suffixes(std::string name, std::string_view suffix) {
    while (name.ends_with(suffix)) name.resize(name.size() - suffix.size());
    return name;
}
std::string base_name(const std::string& filename) { return without_suffixes(filename, disabled); }

// A file name has to meet the same rule as a world's folder, because a separator or ".." would
// lead the joined path out of "datapacks".
void check_names(const std::string& world, const std::string& filename) {
    if (!valid_world_folder(world) || !valid_world_folder(filename)) throw ModpackError("invalid datapack name");
}

// A recorded title wins as it stands. Otherwise "Sky_Islands-pack.zip" becomes "Sky Islands pack".
// For "_.zip" nothing is left after trimming, so the base name is shown instead. The suffix is
// matched by case, so "x.ZIP" keeps it.
std::string display_name(const std::string& base, const TrackedDatapack* tracked) {
    if (tracked && tracked->title) return *tracked->title;
    std::string name = without_suffixes(base, ".zip");
    std::ranges::replace_if(
        name, [](char c) { return c == '-' || c == '_'; }, ' ');
    name = std::string(base::trim(name));
    return name.empty() ? base : name;
}

// Whether the record tells of this file. A copy that the player edited may lie beside the provider's, switched off.
bool is_of(const TrackedDatapack& record, const fs::path& file) {
    const std::string filename = file.filename();
    const bool is_plain = filename == record.filename;
    // The record holds the name without ".disabled", so "a.zip.disabled" also belongs to a record
    // of "a.zip".
    if (!is_plain && base_name(filename) != record.filename) return false;
    const fs::path other = file.parent_path() / (record.filename + (is_plain ? std::string(disabled) : ""));
    std::error_code missing;
    // With no second copy the name is enough, even when the contents have changed since the
    // install.
    if (!fs::exists(other, missing)) return true;
    const bool fits = can_be_fetched(record, file);
    // When one copy alone has the recorded digest, that one is the record's. When both or neither
    // have it, the copy with the plain name is, so the two do not both claim the record.
    return fits == can_be_fetched(record, other) ? is_plain : fits;
}

DatapackInfo describe(const fs::directory_entry& entry, const std::vector<TrackedDatapack>& installed) {
    DatapackInfo info;
    info.filename = entry.path().filename().string();
    info.enabled = !info.filename.ends_with(disabled);
    std::error_code unknown;
    info.is_dir = entry.is_directory(unknown);
    const auto size = info.is_dir ? dir_size(entry.path()) : entry.file_size(unknown);
    // On failure file_size gives the largest number there is, so the error has to be looked at
    // before the size is used.
    info.size_bytes = unknown ? 0 : size;

    const std::string base = base_name(info.filename);
    const auto tracked =
        std::ranges::find_if(installed, [&](const TrackedDatapack& one) { return is_of(one, entry.path()); });
    info.name = display_name(base, tracked == installed.end() ? nullptr : &*tracked);
    // Without a record the provider's fields stay empty, and as sparse fields they are left out of
    // the JSON.
    if (tracked == installed.end()) return info;
    info.source = tracked->source;
    info.project_id = tracked->project_id;
    info.version_id = tracked->version_id;
    info.title = tracked->title;
    info.description = tracked->description;
    info.icon_url = tracked->icon_url;
    return info;
}

void move(const fs::path& from, const fs::path& to) {
    with_io_errors([&] {
        if (!base::rename_if_free(from, to)) throw IoError(to, std::make_error_code(std::errc::file_exists));
    });
}

}  // namespace

// An entry may lack version_id, which is then written back as an empty text. The sparse fields are
// left out when they have no value.
json::Fields TrackedDatapack::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&TrackedDatapack::source>("source"),
        json::required<&TrackedDatapack::project_id>("project_id"),
        json::optional<&TrackedDatapack::version_id>("version_id"),
        json::required<&TrackedDatapack::filename>("filename"),
        json::sparse<&TrackedDatapack::title>("title"),
        json::sparse<&TrackedDatapack::description>("description"),
        json::sparse<&TrackedDatapack::icon_url>("icon_url"),
        json::sparse<&TrackedDatapack::sha1>("sha1"),
    };
    return {"TrackedDatapack", fields};
}

json::Fields DatapackIndex::json_fields() {
    static constexpr json::Field fields[] = {json::optional<&DatapackIndex::worlds>("worlds")};
    return {"DatapackIndex", fields};
}

json::Fields DatapackInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&DatapackInfo::filename>("filename"),
        json::required<&DatapackInfo::name>("name"),
        json::required<&DatapackInfo::enabled>("enabled"),
        json::required<&DatapackInfo::is_dir>("is_dir"),
        json::required<&DatapackInfo::size_bytes>("size_bytes"),
        json::sparse<&DatapackInfo::source>("source"),
        json::sparse<&DatapackInfo::project_id>("project_id"),
        json::sparse<&DatapackInfo::version_id>("version_id"),
        json::sparse<&DatapackInfo::title>("title"),
        json::sparse<&DatapackInfo::description>("description"),
        json::sparse<&DatapackInfo::icon_url>("icon_url"),
    };
    return {"DatapackInfo", fields};
}

// Joins without a check, so a name from outside has to pass valid_world_folder first.
fs::path datapacks_dir(const fs::path& saves, const std::string& world) { return saves / world / "datapacks"; }

std::vector<DatapackInfo> list_datapacks(const fs::path& saves, const fs::path& index, const std::string& world) {
    if (!valid_world_folder(world)) return {};
    // The list is copied because the loaded index is gone at the end of this statement. For a
    // world without an entry, [] adds an empty list to that passing index, not to the file.
    const std::vector<TrackedDatapack> installed = load_record<DatapackIndex>(index).worlds[world];
    std::vector<DatapackInfo> datapacks;
    std::error_code error;
    fs::directory_iterator entry(datapacks_dir(saves, world), error);
    // A missing folder sets the error before the first step and gives an empty list. An error on
    // the way ends the loop but keeps what was found.
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        // count_datapacks in worlds.cpp skips the same names; change both together, or a world's
        // count will differ from its list.
        if (!name.starts_with('.') && base::is_utf8(name)) datapacks.push_back(describe(*entry, installed));
    }
    std::ranges::stable_sort(datapacks, {}, [](const DatapackInfo& one) { return base::lower(one.name); });
    return datapacks;
}

// Reads the file's contents, so an edit turns the answer to false though the name still matches
// the record.
bool can_be_fetched(const TrackedDatapack& datapack, const fs::path& file) {
    return packwiz::has_digest(file, datapack.sha1.value_or(""), "sha1");
}

void set_datapack_enabled(const fs::path& saves, const std::string& world, const std::string& filename, bool enabled) {
    check_names(world, filename);
    // Switching on strips each ".disabled" at the end, so "b.zip.disabled.disabled" becomes
    // "b.zip". Switching off adds one if there is none yet.
    const std::string target = enabled                        ? base_name(filename)
                               : filename.ends_with(disabled) ? filename
                                                              : filename + std::string(disabled);
    const fs::path folder = datapacks_dir(saves, world);
    std::error_code gone;
    if (target == filename || !fs::exists(folder / filename, gone)) return;
    // An older copy, or one that the player edited, may have the name.
    if (fs::exists(folder / target, gone)) {
        // Switching on stops here, as the other copy is in use. Switching off moves the older copy
        // that is off out of the way and goes on.
        if (enabled) throw CoreError("Another datapack is called " + target + ". Switch that off first.");
        with_io_errors([&] { packwiz::ContentFolder(folder).step_aside(target); });
    }
    move(folder / filename, folder / target);

    // The game loads every folder with a "pack.mcmeta", whatever the folder's name.
    const fs::path on = folder / target / "pack.mcmeta", off = folder / target / "pack.mcmeta.disabled";
    // A zip is done after one rename. A folder needs a second one, unless it has no file to
    // rename.
    if (!fs::is_directory(folder / target, gone) || !fs::exists(enabled ? off : on, gone)) return;
    try {
        move(enabled ? off : on, enabled ? on : off);
    } catch (const CoreError&) {
        // Gives the folder its former name again, so that its name and the file inside do not tell
        // different states.
        move(folder / target, folder / filename);
        throw;
    }
}

void remove_datapack(const fs::path& saves, const std::string& world, const std::string& filename,
                     const fs::path& index, base::Removal how) {
    check_names(world, filename);
    const fs::path path = datapacks_dir(saves, world) / filename;
    const std::vector<TrackedDatapack> installed = load_record<DatapackIndex>(index).worlds[world];
    // Has to come before the removal, since is_of may need to compare the contents of both copies.
    const auto record = std::ranges::find_if(installed, [&](const TrackedDatapack& one) { return is_of(one, path); });
    const bool is_known = record != installed.end();
    std::error_code error;
    // A copy that the provider still has is deleted outright. Others go to the trash, and are
    // deleted if that does not work. remove_all reports no error for a path that is already gone.
    if ((is_known && can_be_fetched(*record, path)) || !base::move_to_trash(path, how)) fs::remove_all(path, error);
    if (error) throw IoError(path, error);
    if (!is_known) return;
    try {
        change_record<DatapackIndex>(index, [&](DatapackIndex& all) {
            // Matches by file name, because `record` points into the copy loaded above and not
            // into `all`. Entries of the same name go with it.
            std::erase_if(all.worlds[world],
                          [&](const TrackedDatapack& one) { return one.filename == record->filename; });
        });
    } catch (const CoreError&) {
        // The datapack is gone; an entry without a file shows nowhere.
    }
}

}  // namespace Vornick_core::saves
