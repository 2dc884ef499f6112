#include "Vornick-core/packs/image_cache.h"
#include "base/text.h"
#include "desktop/app_state.h"
#include "desktop/calls/app.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

void cache_images(AppState& state, const call::CacheImages& args) {
    for (const std::string& address : args.values)
        if (!base::trim(address).empty())
            Vornick_core::image_cache::cache_image(state.launcher.paths.image_cache_dir(), address);
}

std::optional<std::string> cached_image(AppState& state, const call::CachedImage& args) {
    return Vornick_core::image_cache::cached_image(state.launcher.paths.image_cache_dir(), args.value);
}

}  // namespace

Commands image_commands() { return {cache_images, cached_image}; }

}  // namespace desktop
