// The launcher's one window: frameless, with the page inside. Lives on the main thread.
#pragma once

#include "desktop/operations.h"
#include "desktop/window/bridge.h"
#include "desktop/window/closing.h"
#include "desktop/window/drops.h"
#include "desktop/window/page_scheme.h"

#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

namespace desktop {

struct AppState;

class Window {
public:
    // The window has the colour of the page's theme until the page has painted itself. With `automation`
    // WebKitWebDriver can drive the page.
    Window(GtkApplication*, AppState&, std::string_view theme, bool automation);

    // Also from the tray or the task bar, with the focus. Whatever was to end or restart the launcher is called off.
    // Where the desktop has not `allowed` that, Wayland has the window made anew. False when it is gone and the
    // launcher about to end.
    bool show(bool allowed = true);
    void hide();
    void minimize();
    void toggle_maximized();
    bool is_maximized() const;
    void close();  // as the user's own closing: the page may save before, and ask
    // Out of sight for that long, and until all work has ended, unless the user comes back to it.
    void close_after_work(std::chrono::seconds at_least);
    void quit(Ending = {});  // as close(), never into the tray
    bool restarts() const { return ending_ && ending_->restarts; }
    void page_saved(std::uint32_t closing, bool saved);  // the page's answer to that event; false keeps the window
    void begin_move();                                   // follows the pointer while its button is held

    // Asked when the window is about to close; true keeps it, hidden.
    void on_close(std::function<bool()> hides) { hides_on_close_ = std::move(hides); }

    GtkWindow* gtk() const { return window_; }

private:
    void watch_window(AppState&);
    void watch_view(AppState&);

    bool hides() const { return !ending_ && hides_on_close_ && hides_on_close_(); }
    void let_page_save();
    void wait_for_work();

    Events& events_;
    Operations& operations_;
    Drops drops_;
    PageScheme scheme_;
    Dispatcher dispatcher_;
    Bridge bridge_;
    GtkWindow* window_;  // null once it is gone
    WebKitWebView* view_;
    GdkEventButton last_press_{};
    std::function<bool()> hides_on_close_;
    std::optional<Ending> ending_;
    std::chrono::steady_clock::time_point stays_until_;
    bool is_wanted_ = false;                // since it was to close after its work
    bool minimized_ = false;                // under Wayland, which does not tell
    std::optional<std::uint32_t> closing_;  // of which the page was last told, until it has answered
    std::uint32_t unanswered_ = 0;          // the first one since its last answer
    std::uint32_t closings_ = 0;
};

}  // namespace desktop
