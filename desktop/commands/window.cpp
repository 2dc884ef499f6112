#include "desktop/window/window.h"

#include "desktop/calls/window.h"
#include "desktop/commands/all.h"
#include "desktop/open.h"

#include <stdexcept>

namespace desktop {

namespace {

std::string app_version(Window&, const call::AppVersion&) { return VORNICK_VERSION; }

void window_minimize(Window& window, const call::WindowMinimize&) { window.minimize(); }
void window_restore(Window& window, const call::WindowRestore&) { window.show(); }
void window_toggle_maximized(Window& window, const call::WindowToggleMaximized&) { window.toggle_maximized(); }
bool window_is_maximized(Window& window, const call::WindowIsMaximized&) { return window.is_maximized(); }
void window_close(Window& window, const call::WindowClose&) { window.close(); }
void window_close_after_work(Window& window, const call::WindowCloseAfterWork& args) {
    window.close_after_work(std::chrono::seconds(args.seconds));
}
void window_quit(Window& window, const call::WindowQuit& args) {
    window.quit({.restarts = args.restarts, .asks = false});
}
void window_saved(Window& window, const call::WindowSaved& args) { window.page_saved(args.closing, args.saved); }
void window_drag(Window& window, const call::WindowDrag&) { window.begin_move(); }

using PathAnswer = Answer<std::optional<std::string>>;

void pick_path(Window& window, const call::PickPath& args, PathAnswer answer) {
    const auto action = args.folder ? GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER : GTK_FILE_CHOOSER_ACTION_OPEN;
    const char* title = args.title ? args.title->c_str() : nullptr;
    GtkFileChooserNative* dialog = gtk_file_chooser_native_new(title, window.gtk(), action, nullptr, nullptr);
    if (args.extensions) {
        GtkFileFilter* filter = gtk_file_filter_new();  // the dialog takes it over
        if (args.filter_name) gtk_file_filter_set_name(filter, args.filter_name->c_str());
        for (const std::string& extension : *args.extensions) {
            std::string pattern = "*.";
            for (const char c : extension) {  // in either letter case
                pattern += {'[', g_ascii_tolower(c), g_ascii_toupper(c), ']'};
            }
            gtk_file_filter_add_pattern(filter, pattern.c_str());
        }
        gtk_file_chooser_add_filter(GTK_FILE_CHOOSER(dialog), filter);
    }
    const auto decided = +[](GtkNativeDialog* self, int response, gpointer data) {
        g_autofree char* path =
            response == GTK_RESPONSE_ACCEPT ? gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(self)) : nullptr;
        (*static_cast<PathAnswer*>(data))(path ? std::optional<std::string>(path) : std::nullopt);
        g_object_unref(self);
    };
    const auto forget = +[](gpointer data, GClosure*) { delete static_cast<PathAnswer*>(data); };
    g_signal_connect_data(dialog, "response", G_CALLBACK(decided), new PathAnswer(std::move(answer)), forget,
                          GConnectFlags(0));
    gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
}

// Only what belongs to a browser, mail or telephone program: a file or another scheme could start anything.
void open_url(Window&, const call::OpenUrl& args) {
    g_autofree char* scheme = g_uri_parse_scheme(args.url.c_str());
    const auto is = [&](const char* allowed) { return scheme && g_ascii_strcasecmp(scheme, allowed) == 0; };
    if (!is("http") && !is("https") && !is("mailto") && !is("tel"))
        throw std::runtime_error("not allowed to open this address: " + args.url);
    open_address(args.url);
}

}  // namespace

Commands window_commands() {
    return {app_version,
            window_minimize,
            window_restore,
            window_toggle_maximized,
            window_is_maximized,
            window_close,
            window_close_after_work,
            window_saved,
            window_quit,
            window_drag,
            pick_path,
            open_url};
}

}  // namespace desktop
