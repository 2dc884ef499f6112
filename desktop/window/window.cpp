#include "desktop/window/window.h"

#include "base/services.h"
#include "desktop/app_state.h"
#include "desktop/calls/window.h"
#include "desktop/commands/all.h"
#include "desktop/window/backdrop.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/web_view.h"

#include <gdk/gdkwayland.h>

#include <algorithm>
#include <utility>

namespace desktop {

namespace {

std::vector<std::filesystem::path> image_folders(const std::filesystem::path& root) {
    return {root / "instances", root / "shared/skins", root / "thumbnails", root / "image-cache"};
}

struct Size {
    int width, height;
};

// What has room beside a panel on every screen: nobody knows on which one the window will open. Where it is larger, its
// title bar may be out of reach.
Size room_for_window(GdkDisplay* display) {
    constexpr int panel = 48;
    Size room{G_MAXINT, G_MAXINT};
    for (int i = 0; i < gdk_display_get_n_monitors(display); ++i) {
        GdkRectangle screen;
        gdk_monitor_get_geometry(gdk_display_get_monitor(display, i), &screen);
        room = {std::min(room.width, screen.width), std::min(room.height, screen.height - panel)};
    }
    return room;
}

bool is_wayland() { return GDK_IS_WAYLAND_DISPLAY(gdk_display_get_default()); }

}  // namespace

Window::Window(GtkApplication* application, AppState& state, std::string_view theme, bool automation)
    : events_(state.events), operations_(state.operations), scheme_(image_folders(state.launcher.paths.root()), drops_),
      dispatcher_(all_commands(), {&state, this}), bridge_(dispatcher_, state.events),
      window_(GTK_WINDOW(gtk_application_window_new(application))),
      view_(make_web_view(scheme_, bridge_, state.launcher.paths.root() / "web-view", automation)) {
    gtk_window_set_title(window_, "Vornick Launcher");
    // An empty title bar that is never shown leaves GTK's shadow and resize edges, but no frame.
    GtkWidget* title_bar = gtk_fixed_new();
    gtk_widget_set_no_show_all(title_bar, TRUE);
    gtk_window_set_titlebar(window_, title_bar);
    constexpr Size size{1200, 780};
    const Size room = room_for_window(gdk_display_get_default());
    const Size least{std::min(1000, room.width), std::min(640, room.height)};  // no desktop maximises a larger one
    if (room.width >= size.width && room.height >= size.height) {
        gtk_window_set_default_size(window_, size.width, size.height);
    } else {
        gtk_window_set_default_size(window_, least.width, least.height);  // once it is no longer maximised
        gtk_window_maximize(window_);
    }
    gtk_window_set_position(window_, GTK_WIN_POS_CENTER);
    // Of the view: the window's own would count the shadow.
    gtk_widget_set_size_request(GTK_WIDGET(view_), least.width, least.height);
    gtk_container_add(GTK_CONTAINER(window_), GTK_WIDGET(view_));
    const GdkRGBA color = paint_backdrop(theme);  // also takes away the frame, which the window's size would include
    webkit_web_view_set_background_color(view_, &color);

    watch_window(state);
    watch_view(state);
    webkit_web_view_load_uri(view_, page_address);
    gtk_widget_show_all(GTK_WIDGET(window_));
    gtk_widget_grab_focus(GTK_WIDGET(view_));
}

void Window::watch_window(AppState& state) {
    g_object_add_weak_pointer(G_OBJECT(window_), reinterpret_cast<gpointer*>(&window_));
    const auto closing = +[](GtkWidget*, GdkEvent*, gpointer self) -> gboolean {
        auto* window = static_cast<Window*>(self);
        window->hides() ? window->hide() : window->let_page_save();
        return TRUE;
    };
    g_signal_connect(window_, "delete-event", G_CALLBACK(closing), this);

    const auto maximized = +[](GtkWindow* window, GParamSpec*, gpointer data) {
        static_cast<AppState*>(data)->events.emit(event::window_resized, gtk_window_is_maximized(window));
    };
    g_signal_connect(window_, "notify::is-maximized", G_CALLBACK(maximized), &state);

    const auto activated = +[](GtkWindow* window, GParamSpec*, gpointer self) {
        if (!gtk_window_is_active(window)) return;
        static_cast<Window*>(self)->minimized_ = false;  // the user has restored it
        static_cast<Window*>(self)->is_wanted_ = true;
    };
    g_signal_connect(window_, "notify::is-active", G_CALLBACK(activated), this);
}

void Window::watch_view(AppState& state) {
    drops_.watch(GTK_WIDGET(view_));

    const auto pressed = +[](GtkWidget*, GdkEventButton* event, gpointer self) -> gboolean {
        static_cast<Window*>(self)->last_press_ = *event;
        return FALSE;
    };
    g_signal_connect(view_, "button-press-event", G_CALLBACK(pressed), this);

    const auto loading = +[](WebKitWebView*, WebKitLoadEvent event, gpointer data) {
        if (event == WEBKIT_LOAD_STARTED) static_cast<AppState*>(data)->startup_input.page_left();
    };
    g_signal_connect(view_, "load-changed", G_CALLBACK(loading), &state);

    const auto crashed = +[](WebKitWebView*, WebKitWebProcessTerminationReason, gpointer self) {
        on_main_thread_after(1000, [window = static_cast<Window*>(self)] {
            if (window->window_) webkit_web_view_load_uri(window->view_, page_address);
        });
    };
    g_signal_connect(view_, "web-process-terminated", G_CALLBACK(crashed), this);
}

void Window::let_page_save() {
    const Ending ending = ending_.value_or(Ending());
    Closing closing{.id = ++closings_, .restarts = ending.restarts};
    if (ending.asks) closing.work = operations_.unfinished();
    if (closing.work.empty()) hide();
    if (!closing_) unanswered_ = closing.id;
    closing_ = closing.id;
    events_.emit(event::window_closing, closing);
    // A page that hangs does not keep the launcher open, however often it is closed. One that is only busy still asks
    // before work breaks off.
    const unsigned patience = closing.work.empty() ? 2000 : 20'000;
    on_main_thread_after(patience, [this, first = unanswered_] {
        if (closing_ && first == unanswered_) page_saved(*closing_, true);
    });
}

void Window::page_saved(std::uint32_t closing, bool saved) {
    if (closing != closing_) return;  // the window was wanted again meanwhile
    if (saved) gtk_widget_destroy(GTK_WIDGET(window_));
    else show();
}

bool Window::show(bool allowed) {
    if (!window_) return false;
    ending_.reset();
    closing_.reset();
    is_wanted_ = true;
    // Wayland has no way to undo a minimising, and leaves a window behind others unless the desktop allows more. But it
    // shows a hidden one in front.
    const bool is_behind = !allowed && is_wayland() && !gtk_window_is_active(window_);
    if (std::exchange(minimized_, false) || is_behind) hide();
    gtk_widget_show(GTK_WIDGET(window_));
    gtk_window_deiconify(window_);
    gtk_window_present(window_);
    return true;
}

void Window::hide() {
    gtk_widget_hide(GTK_WIDGET(window_));
    if (!is_maximized()) return;
    int width = 0, height = 0;  // else it would keep the maximised size once it is no longer maximised
    gtk_window_get_default_size(window_, &width, &height);
    gtk_window_resize(window_, width, height);
}

void Window::minimize() {
    minimized_ = is_wayland();
    gtk_window_iconify(window_);
}

void Window::toggle_maximized() { is_maximized() ? gtk_window_unmaximize(window_) : gtk_window_maximize(window_); }

bool Window::is_maximized() const { return gtk_window_is_maximized(window_); }

void Window::close() { gtk_window_close(window_); }

void Window::close_after_work(std::chrono::seconds at_least) {
    if (hides()) return close();
    operations_.unfinished().empty() ? hide() : minimize();
    is_wanted_ = false;
    stays_until_ = std::chrono::steady_clock::now() + at_least;
    wait_for_work();
}

void Window::wait_for_work() {
    on_main_thread_after(1000, [this] {
        if (!window_ || is_wanted_) return;
        if (gtk_widget_get_visible(GTK_WIDGET(window_)) && gtk_window_is_active(window_))
            return;  // not every desktop minimises windows
        const bool may_close = std::chrono::steady_clock::now() >= stays_until_ && operations_.unfinished().empty();
        may_close ? close() : wait_for_work();
    });
}

void Window::quit(Ending ending) {
    ending_ = ending;
    if (window_) close();
}

void Window::begin_move() {
    gtk_window_begin_move_drag(window_, static_cast<int>(last_press_.button), static_cast<int>(last_press_.x_root),
                               static_cast<int>(last_press_.y_root), last_press_.time);
}

}  // namespace desktop
