// Files dropped on the page. WebKitGTK keeps them from every page, so they are taken from GTK; bridge.js asks for them.
#pragma once

#include <gtk/gtk.h>

#include <filesystem>
#include <vector>

namespace desktop {

class Drops {
public:
    void watch(GtkWidget* view);
    const std::vector<std::filesystem::path>& files() const { return dropped_; }  // of the last drop

private:
    std::vector<std::filesystem::path> dragged_, dropped_;
};

}  // namespace desktop
