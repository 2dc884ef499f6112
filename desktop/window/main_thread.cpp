#include "desktop/window/main_thread.h"

#include <glib.h>

#include <utility>

namespace desktop {

void on_main_thread(std::function<void()> task) { on_main_thread_after(0, std::move(task)); }

void on_main_thread_after(unsigned milliseconds, std::function<void()> task) {
    const auto run = [](gpointer data) -> gboolean {
        (*static_cast<std::function<void()>*>(data))();
        return G_SOURCE_REMOVE;
    };
    const auto remove = [](gpointer data) { delete static_cast<std::function<void()>*>(data); };
    auto* own = new std::function<void()>(std::move(task));
    if (milliseconds) g_timeout_add_full(G_PRIORITY_DEFAULT, milliseconds, run, own, remove);
    else g_idle_add_full(G_PRIORITY_DEFAULT, run, own, remove);
}

}  // namespace desktop
