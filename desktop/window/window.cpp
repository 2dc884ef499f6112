#include "desktop/window/window.h"

#include "base/services.h"
#include "desktop/app_state.h"
#include "desktop/calls/window.h"
#include "desktop/commands/all.h"
#include "desktop/window/backdrop.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/web_view.h"

namespace desktop {

namespace {

std::vector<std::filesystem::path> image_folders(const std::filesystem::path& root) {
    return {root / "instances", root / "shared/skins", root / "thumbnails", root / "image-cache"};
}

}  // namespace

Window::Window(GtkApplication* application, AppState& state, std::string_view theme, bool automation)
    : events_(state.events), scheme_(image_folders(state.launcher.paths.root()), drops_),
      dispatcher_(all_commands(), {&state, this}), bridge_(dispatcher_, state.events),
      window_(GTK_WINDOW(gtk_application_window_new(application))),
      view_(make_web_view(scheme_, bridge_, state.launcher.paths.root() / "web-view", automation)) {
    gtk_window_set_title(window_, "Vornick Launcher");
    // An empty title bar that is never shown leaves GTK's shadow and resize edges, but no frame.
    GtkWidget* title_bar = gtk_fixed_new();
    gtk_widget_set_no_show_all(title_bar, TRUE);
    gtk_window_set_titlebar(window_, title_bar);
    gtk_window_set_default_size(window_, 1200, 780);
    gtk_window_set_position(window_, GTK_WIN_POS_CENTER);
    gtk_widget_set_size_request(GTK_WIDGET(view_), 1000, 640);  // of the view: the window's own would count the shadow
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
    const auto closing = +[](GtkWidget*, GdkEvent*, gpointer self) -> gboolean {
        auto* window = static_cast<Window*>(self);
        const bool stays = !window->quits_ && window->hides_on_close_ && window->hides_on_close_();
        if (!stays && window->page_has_saved_) return FALSE;
        window->hide();
        if (!stays) window->let_page_save();
        return TRUE;
    };
    g_signal_connect(window_, "delete-event", G_CALLBACK(closing), this);

    const auto maximized = +[](GtkWindow* window, GParamSpec*, gpointer data) {
        static_cast<AppState*>(data)->events.emit(event::window_resized, gtk_window_is_maximized(window));
    };
    g_signal_connect(window_, "notify::is-maximized", G_CALLBACK(maximized), &state);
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
}

void Window::let_page_save() {
    constexpr unsigned patience = 2000;  // milliseconds: a page that hangs does not keep the launcher open
    page_has_saved_ = true;
    events_.emit(event::window_closing, patience);
    on_main_thread_after(patience, [this] {
        if (page_has_saved_) close();
    });
}

void Window::show() {
    quits_ = page_has_saved_ = false;
    gtk_widget_show(GTK_WIDGET(window_));
    gtk_window_deiconify(window_);
    gtk_window_present(window_);
}

void Window::hide() { gtk_widget_hide(GTK_WIDGET(window_)); }

void Window::minimize() { gtk_window_iconify(window_); }

void Window::toggle_maximized() { is_maximized() ? gtk_window_unmaximize(window_) : gtk_window_maximize(window_); }

bool Window::is_maximized() const { return gtk_window_is_maximized(window_); }

void Window::close() { gtk_window_close(window_); }

void Window::quit() {
    quits_ = true;
    if (!page_has_saved_) close();
}

void Window::begin_move() {
    gtk_window_begin_move_drag(window_, static_cast<int>(last_press_.button), static_cast<int>(last_press_.x_root),
                               static_cast<int>(last_press_.y_root), last_press_.time);
}

}  // namespace desktop
