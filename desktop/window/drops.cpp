#include "desktop/window/drops.h"

#include <utility>

namespace desktop {

void Drops::watch(GtkWidget* view) {
    const auto data_received =
        +[](GtkWidget*, GdkDragContext*, int, int, GtkSelectionData* data, guint, guint, gpointer self) {
            g_auto(GStrv) addresses = gtk_selection_data_get_uris(data);
            if (!addresses) return;
            auto& dragged = static_cast<Drops*>(self)->dragged_;
            dragged.clear();
            for (char** address = addresses; *address; ++address) {
                g_autofree char* path = g_filename_from_uri(*address, nullptr, nullptr);
                if (path) dragged.emplace_back(path);
            }
        };
    const auto drop = +[](GtkWidget*, GdkDragContext*, int, int, guint, gpointer self) -> gboolean {
        auto* drops = static_cast<Drops*>(self);
        drops->dropped_ = std::exchange(drops->dragged_, {});
        return FALSE;  // the view sends the page its drop event
    };
    g_signal_connect(view, "drag-data-received", G_CALLBACK(data_received), this);
    g_signal_connect(view, "drag-drop", G_CALLBACK(drop), this);
}

}  // namespace desktop
