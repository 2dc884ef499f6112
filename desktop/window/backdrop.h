// The colour behind the page: of the window until the page has painted, and of its edges where the desktop draws no
// shadow.
#pragma once

#include <gtk/gtk.h>

#include <string_view>

namespace desktop {

// For one of the page's themes. On the main thread; answers the colour.
GdkRGBA paint_backdrop(std::string_view theme);

}  // namespace desktop
