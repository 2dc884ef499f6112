#include "desktop/screenshots.h"
#include "desktop/app_state.h"
#include "desktop/calls/worlds.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace {

std::vector<Screenshot> list_screenshots(AppState& state, const call::ListScreenshots&) {
    return desktop::list_screenshots(state.launcher);
}

std::string screenshot_thumb(AppState& state, const call::ScreenshotThumb& args) {
    return thumbnail(state.launcher.paths.root() / "thumbnails", args.path, args.large);
}

void delete_screenshot(AppState& state, const call::DeleteScreenshot& args) {
    desktop::delete_screenshot(state.launcher.paths, args.instance_id, args.name);
}

}  // namespace

Commands screenshot_commands() { return {list_screenshots, screenshot_thumb, delete_screenshot}; }

}  // namespace desktop
