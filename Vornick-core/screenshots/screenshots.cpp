/*
 * Lists and deletes the pictures in the instances' screenshots folders, reading the disk afresh on
 * each call. list_screenshots has add_screenshots append what lies in one instance's folder after
 * the other, and sorts the whole only then. Deleting takes an instance and a bare file name, from
 * which the path is built here after a check of the name.
 */
#include "Vornick-core/screenshots/screenshots.h"

#include "Vornick-core/worlds/file_time.h"
#include "Vornick-core/worlds/stars.h"
#include "Vornick-core/worlds/worlds.h"
#include "base/text.h"
#include "base/trash.h"

#include <algorithm>
#include <array>

namespace Vornick_core {
namespace {

fs::path screenshots_dir(const Paths& paths, const std::string& instance_id) {
    return paths.instance_game_dir(instance_id) / "screenshots";
}

bool is_picture(const std::string& name) {
    constexpr std::array endings = {".png", ".jpg", ".jpeg"};
    return std::ranges::any_of(endings, [lower = base::lower(name)](const char* end) { return lower.ends_with(end); });
}

void add_screenshots(std::vector<Screenshot>& all, const Paths& paths, const std::string& instance_id) {
    const auto starred = stars::load(paths, instance_id).screenshots;
    std::error_code error;
    fs::directory_iterator entry(screenshots_dir(paths, instance_id), error);
    // An instance without the folder sets the error at once and adds nothing. An error on the way
    // ends the walk but keeps the pictures found so far.
    for (const fs::directory_iterator end; !error && entry != end; entry.increment(error)) {
        Screenshot one{
            .name = entry->path().filename().string(), .path = entry->path().string(), .instance = instance_id};
        std::error_code gone;
        // A folder may be called "x.png" too, so the kind of entry counts as well as its name.
        if (!is_picture(one.name) || !base::is_utf8(one.name) || !entry->is_regular_file(gone)) continue;
        one.size = entry->file_size(gone);
        // The file may have gone since it was listed.
        if (gone) continue;
        one.modified = static_cast<std::uint64_t>(saves::modified_ms(entry->path()));
        one.starred = std::ranges::count(starred, one.name) > 0;
        all.push_back(std::move(one));
    }
}

}  // namespace

json::Fields Screenshot::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Screenshot::name>("name"),         json::required<&Screenshot::path>("path"),
        json::required<&Screenshot::modified>("modified"), json::required<&Screenshot::size>("size"),
        json::required<&Screenshot::instance>("instance"), json::required<&Screenshot::starred>("starred"),
    };
    return {"Screenshot", fields};
}

std::vector<Screenshot> list_screenshots(const Launcher& launcher) {
    std::vector<Screenshot> all;
    for (const Instance& instance : launcher.instances.list().instances)
        add_screenshots(all, launcher.paths, instance.id);
    std::ranges::stable_sort(all, [](const Screenshot& a, const Screenshot& b) {
        // Stars decide only where they differ, so a starred picture of last year comes before a
        // plain one of today.
        return a.starred != b.starred ? a.starred : a.modified > b.modified;
    });
    return all;
}

void delete_screenshot(const Paths& paths, const std::string& instance_id, const std::string& name, base::Removal how) {
    if (!saves::valid_world_folder(name)) throw std::runtime_error("invalid screenshot name");
    const fs::path file = screenshots_dir(paths, instance_id) / name;
    std::error_code error;
    if (base::move_to_trash(file, how)) return;
    // remove() reports a file that is not there as false without an error, so one is made for the
    // caller.
    if (!fs::remove(file, error) && !error) error = std::make_error_code(std::errc::no_such_file_or_directory);
    if (error) throw base::FileError(file, error);
}

}  // namespace Vornick_core
