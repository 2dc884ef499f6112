#include "desktop/open.h"

#include "base/process.h"
#include "desktop/end_signals.h"
#include "desktop/window/main_thread.h"

#include <gtk/gtk.h>

#include <stdexcept>

namespace desktop {

void open_address(const std::string& address) {
    GdkDisplay* display = gdk_display_get_default();
    if (!display) throw std::runtime_error("there is no display");
    g_autoptr(GdkAppLaunchContext) context = gdk_display_get_app_launch_context(display);
    g_autoptr(GError) error = nullptr;
    block_end_signals(false);  // the other program is to heed them
    const bool opened = g_app_info_launch_default_for_uri(address.c_str(), G_APP_LAUNCH_CONTEXT(context), &error);
    block_end_signals(true);
    if (!opened) throw std::runtime_error(error->message);
}

void open_with_system(const std::string& what) {
    on_main_thread([what] {
        g_autofree char* file = g_filename_to_uri(what.c_str(), nullptr, nullptr);  // of an absolute path only
        try {
            open_address(file ? file : what);
        } catch (const std::runtime_error&) {  // xdg-open knows further ways
            try {
                base::Process({{"xdg-open", what}}, base::Process::Output::drop);
            } catch (const std::system_error&) {}
        }
    });
}

}  // namespace desktop
