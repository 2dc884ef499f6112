// The launcher's icon in the desktop's tray, as a StatusNotifierItem spoken over D-Bus: the usual indicator library
// does not tell of a left click. Without a tray there simply is no icon.
#pragma once

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gio/gio.h>
#include <libdbusmenu-glib/dbusmenu-glib.h>

#include <functional>
#include <string>
#include <vector>

namespace desktop {

struct TrayItem {
    std::string label;  // empty: a line between items
    std::function<void()> chosen = {};
};

class Tray {
public:
    // `bus` may be null.
    Tray(GDBusConnection* bus, GdkPixbuf* icon, std::string title, std::function<void()> clicked,
         const std::vector<TrayItem>&);
    Tray(const Tray&) = delete;
    Tray& operator=(const Tray&) = delete;

    bool visible() const { return visible_; }  // somebody shows the icon

private:
    static GVariant* property(GDBusConnection*, const char*, const char*, const char*, const char* name, GError**,
                              gpointer self);
    static void method(GDBusConnection*, const char*, const char*, const char*, const char* name, GVariant*,
                       GDBusMethodInvocation*, gpointer self);
    void register_at(GDBusConnection*, const char* watcher);

    std::string title_;
    std::function<void()> clicked_;
    GVariant* icon_ = nullptr;
    DbusmenuServer* menu_ = nullptr;
    bool visible_ = false;
};

}  // namespace desktop
