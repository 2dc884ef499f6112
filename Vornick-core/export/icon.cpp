#include "Vornick-core/export/icon.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/inside.h"
#include "Vornick-core/packs/image_cache.h"
#include "base/file.h"
#include "base/http.h"
#include "base/image_type.h"

namespace Vornick_core {
namespace {

constexpr std::uint64_t most_bytes = 10 << 20;

bool is_from_web(const std::string& icon) { return icon.starts_with("http://") || icon.starts_with("https://"); }

std::optional<fs::path> icon_file(const Launcher& launcher, const Instance& instance, const std::stop_token& stop) {
    const std::string& icon = *instance.icon;
    if (is_from_web(icon)) {
        const fs::path images = launcher.paths.image_cache_dir();
        if (auto known = image_cache::cached_image(images, icon)) return known;  // of any age: the pack stays the same
        try {
            return image_cache::fetch_image(images, icon, stop);
        } catch (const http::Error& error) {
            throw PackUnreachable("the instance's icon could not be loaded from " + icon + " (" + error.what() +
                                  "). Try again later, or choose another icon");
        }
    }
    if (!lies_inside(launcher.paths.instance_dir(instance.id), icon)) return std::nullopt;
    return icon;
}

}  // namespace

bool has_picture(const Instance& instance) {
    const std::string icon = instance.icon.value_or("");
    return !icon.empty() && !icon.starts_with("builtin:");
}

bool has_icon_at_hand(const Launcher& launcher, const Instance& instance) {
    const std::string icon = instance.icon.value_or("");
    return !is_from_web(icon) || image_cache::cached_image(launcher.paths.image_cache_dir(), icon);
}

std::optional<std::string> pack_icon(const Launcher& launcher, const Instance& instance, const std::stop_token& stop) {
    if (!has_picture(instance)) return std::nullopt;
    const auto file = icon_file(launcher, instance, stop);
    std::error_code error;
    if (!file || !fs::is_regular_file(*file, error) || fs::file_size(*file, error) > most_bytes) return std::nullopt;
    try {
        std::string bytes = base::read_file(*file);
        if (!base::image_type(bytes).empty()) return bytes;
    } catch (const base::FileError&) {}  // a pack without an icon is a pack
    return std::nullopt;
}

}  // namespace Vornick_core
