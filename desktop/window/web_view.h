#pragma once

#include "desktop/window/bridge.h"
#include "desktop/window/page_scheme.h"

#include <webkit2/webkit2.h>

#include <filesystem>

namespace desktop {

// For pages that run in WebKit's sandbox, wherever the system lets it make one.
WebKitWebContext* make_web_context(WebKitWebsiteDataManager* storage);

// The view that shows the page and nothing else: it refuses to go anywhere. `data` keeps the page's own storage.
WebKitWebView* make_web_view(PageScheme&, Bridge&, const std::filesystem::path& data, bool automation);

}  // namespace desktop
