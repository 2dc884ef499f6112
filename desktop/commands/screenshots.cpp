#include "Vornick-core/screenshots/screenshots.h"
#include "Vornick-core/screenshots/thumbnail.h"
#include "desktop/app_state.h"
#include "desktop/calls/worlds.h"
#include "desktop/commands/all.h"
#include "desktop/commands/removal.h"

namespace desktop {

namespace {

std::vector<Vornick_core::Screenshot> list_screenshots(AppState& state, const call::ListScreenshots&) {
    return Vornick_core::list_screenshots(state.launcher);
}

std::string screenshot_thumb(AppState& state, const call::ScreenshotThumb& args) {
    return Vornick_core::thumbnail(state.launcher.paths.root() / "thumbnails", args.path, args.large);
}

void delete_screenshot(AppState& state, const call::DeleteScreenshot& args) {
    Vornick_core::delete_screenshot(state.launcher.paths, args.instance_id, args.name, removal(args.for_good));
}

}  // namespace

Commands screenshot_commands() { return {list_screenshots, screenshot_thumb, delete_screenshot}; }

}  // namespace desktop
