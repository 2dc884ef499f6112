/*
 * Keeps the pictures of an instance in its branding folder. import_branding checks a picture,
 * copies it there under a new name and removes the earlier ones of its kind; set_icon then puts
 * the new path into the record. name_pictures shortens such paths to folder and file name, and
 * find_pictures makes them whole again, so a record survives a move of the folder.
 */
#include "Vornick-core/error.h"
#include "Vornick-core/instance_manager.h"
#include "base/file.h"
#include "base/image_type.h"
#include "base/text.h"

#include <algorithm>
#include <array>

namespace Vornick_core {
namespace {

// Only names the copy: "A.JPG" gives ".jpg", and an unknown ending gives ".png". Whether it is a
// picture is decided by its first bytes in import_branding.
std::string image_extension(const fs::path& image) {
    const std::string extension = base::ascii_lower(image.extension().string());
    constexpr std::array known = {".png", ".jpg", ".jpeg", ".gif", ".webp", ".bmp"};
    return std::ranges::find(known, extension) == known.end() ? ".png" : extension;
}

constexpr std::array pictures = {&Instance::icon, &Instance::banner, &Instance::logo};

}  // namespace

void InstanceManager::name_pictures(Instance& instance) const {
    // If this is /x/a/pics, then "/x/a" and its slash are 5 characters, and /x/a/pics/icon-7.png
    // is cut to "pics/icon-7.png". A value that does not begin with this folder stays as it is.
    const fs::path branding = paths_.instance_branding_dir(instance.id);
    for (const auto picture : pictures)
        if (auto& file = instance.*picture; file && file->starts_with(branding.string() + '/'))
            file->erase(0, branding.parent_path().string().size() + 1);
}

void InstanceManager::find_pictures(Instance& instance) const {
    const fs::path branding = paths_.instance_branding_dir(instance.id);
    const std::string folder = branding.filename().string() + '/';
    for (const auto picture : pictures) {
        auto& file = instance.*picture;
        if (!file) continue;
        // Without a slash, npos + 1 is 0: the folder part is empty and the value is left alone.
        const std::size_t name = file->rfind('/') + 1;
        const fs::path own = branding / file->substr(name);
        // Older records have the whole path, from before the folder moved.
        std::error_code missing;
        // An old path is replaced only when a file of that name is in this instance's own folder.
        const bool is_old = file->starts_with('/') && file->substr(0, name).ends_with('/' + folder);
        if (file->substr(0, name) == folder || (is_old && fs::exists(own, missing))) file = own.string();
    }
}

fs::path InstanceManager::import_branding(const std::string& id, std::string_view kind, const fs::path& source) {
    // Held until the return, so the copying and the clearing up are under one lock.
    const auto locked = lock(id);
    if (!exists(id)) throw InstanceNotFound(id);
    // The kind becomes the beginning of a file name below, so only these three words may pass.
    if (kind != "icon" && kind != "banner" && kind != "logo")
        throw ModpackError("unknown branding kind '" + std::string(kind) + "'");

    char begin[16] = {};
    const std::size_t size = with_io_errors([&] { return base::OpenFile(source).read(begin).size(); });
    if (base::image_type({begin, size}).empty())
        throw ModpackError("this picture cannot be shown: take a PNG, JPEG, GIF, WebP or BMP");

    const fs::path folder = paths_.instance_branding_dir(id);
    with_io_errors([&] { base::create_folders(folder); });

    const std::string prefix(kind);
    // The time in milliseconds makes the name new. If icon-1000.png exists, 1001 is tried next.
    auto time = std::chrono::floor<std::chrono::milliseconds>(base::now()).time_since_epoch().count();
    fs::path copy;
    do copy = folder / (prefix + '-' + std::to_string(time++) + image_extension(source));
    while (fs::exists(copy));

    std::error_code error;
    fs::copy_file(source, copy, error);
    if (error) {
        // Made before the removal of the partial copy, which overwrites `error`.
        const IoError failure(copy, error);
        fs::remove(copy, error);
        throw failure;
    }

    // The older ones go only now: one of them may be the source.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        std::error_code ignored;
        // The sign behind the prefix matters: "icon-5.png" and "icon.png" go, "iconic.png" stays.
        // A failed removal does not fail the import.
        if (entry->path() != copy && (name.starts_with(prefix + '-') || name.starts_with(prefix + '.')))
            fs::remove_all(entry->path(), ignored);
    }
    return copy;
}

Instance InstanceManager::set_icon(const std::string& id, const fs::path& image) {
    const fs::path icon = import_branding(id, "icon", image);
    return change(id, [&](Instance& instance) { instance.icon = icon.string(); });
}

}  // namespace Vornick_core
