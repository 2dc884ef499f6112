// The colour behind the page: of the window until the page has painted, and of its edges where the desktop draws no
// shadow.
#pragma once

#include <gtk/gtk.h>

#include <string_view>

namespace desktop {

// For one of the page's themes. On the main thread; answers the colour.
GdkRGBA paint_backdrop(std::string_view theme);

// Lets GTK, and with it the page, follow the desktop's dark style from now on. Newer desktops tell of it only through
// their portal. `bus` may be null.
void follow_dark_style(GDBusConnection* bus);

}  // namespace desktop
