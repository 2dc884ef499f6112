#include "desktop/open.h"

#include "base/process.h"
#include "desktop/end_signals.h"
#include "desktop/window/main_thread.h"

#include <gdk/gdkwayland.h>
#include <gio/gdesktopappinfo.h>
#include <gtk/gtk.h>

#include <stdexcept>

namespace desktop {

namespace {

// Under Wayland only a program with a token comes to the front. GLib hands one on where the program's entry asks for
// it. That of Plasma's file manager does not, so that a folder which is open already would stay behind the launcher.
void hand_on_focus(GAppLaunchContext* context, const std::string& address) {
    g_autofree char* path = g_filename_from_uri(address.c_str(), nullptr, nullptr);
    if (!path || !g_file_test(path, G_FILE_TEST_IS_DIR)) return;
    g_autoptr(GAppInfo) program = g_app_info_get_default_for_type("inode/directory", FALSE);
    if (!program || g_desktop_app_info_get_boolean(G_DESKTOP_APP_INFO(program), "StartupNotify")) return;
    g_autofree char* token = g_app_launch_context_get_startup_notify_id(context, program, nullptr);
    if (token) g_app_launch_context_setenv(context, "XDG_ACTIVATION_TOKEN", token);
}

}  // namespace

void open_address(const std::string& address) {
    GdkDisplay* display = gdk_display_get_default();
    if (!display) throw std::runtime_error("there is no display");
    g_autoptr(GdkAppLaunchContext) context = gdk_display_get_app_launch_context(display);
    if (GDK_IS_WAYLAND_DISPLAY(display)) hand_on_focus(G_APP_LAUNCH_CONTEXT(context), address);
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
