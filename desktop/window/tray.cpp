#include "desktop/window/tray.h"

#include <gdk/gdkwayland.h>

#include <string_view>
#include <utility>

namespace desktop {

namespace {

constexpr char item_path[] = "/StatusNotifierItem";
constexpr char menu_path[] = "/MenuBar";

constexpr char description[] = R"xml(<node><interface name="org.kde.StatusNotifierItem">
<property name="Category" type="s" access="read"/>
<property name="Id" type="s" access="read"/>
<property name="Title" type="s" access="read"/>
<property name="Status" type="s" access="read"/>
<property name="WindowId" type="i" access="read"/>
<property name="IconName" type="s" access="read"/>
<property name="IconPixmap" type="a(iiay)" access="read"/>
<property name="ToolTip" type="(sa(iiay)ss)" access="read"/>
<property name="ItemIsMenu" type="b" access="read"/>
<property name="Menu" type="o" access="read"/>
<method name="Activate"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
<method name="SecondaryActivate"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
<method name="ProvideXdgActivationToken"><arg type="s" direction="in"/></method>
<method name="ContextMenu"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
<method name="Scroll"><arg type="i" direction="in"/><arg type="s" direction="in"/></method>
<signal name="NewIcon"/><signal name="NewTitle"/><signal name="NewStatus"><arg type="s"/></signal>
</interface></node>)xml";

// The protocol's picture list: width, height, and the pixels as alpha, red, green, blue.
GVariant* pixels(GdkPixbuf* icon) {
    g_autoptr(GdkPixbuf) picture = gdk_pixbuf_add_alpha(icon, FALSE, 0, 0, 0);
    const int width = gdk_pixbuf_get_width(picture), height = gdk_pixbuf_get_height(picture);
    const guchar* row = gdk_pixbuf_read_pixels(picture);
    std::string bytes;
    for (int y = 0; y < height; ++y, row += gdk_pixbuf_get_rowstride(picture))
        for (const guchar* pixel = row; pixel != row + width * 4; pixel += 4)
            for (const int channel : {3, 0, 1, 2}) bytes += static_cast<char>(pixel[channel]);
    GVariantBuilder list;
    g_variant_builder_init(&list, G_VARIANT_TYPE("a(iiay)"));
    g_variant_builder_add(&list, "(ii@ay)", width, height,
                          g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, bytes.data(), bytes.size(), 1));
    return g_variant_ref_sink(g_variant_builder_end(&list));
}

DbusmenuServer* serve_menu(const std::vector<TrayItem>& items) {
    DbusmenuMenuitem* root = dbusmenu_menuitem_new();
    for (const TrayItem& item : items) {
        DbusmenuMenuitem* entry = dbusmenu_menuitem_new();
        if (item.label.empty()) {
            dbusmenu_menuitem_property_set(entry, DBUSMENU_MENUITEM_PROP_TYPE, DBUSMENU_CLIENT_TYPES_SEPARATOR);
        } else {
            dbusmenu_menuitem_property_set(entry, DBUSMENU_MENUITEM_PROP_LABEL, item.label.c_str());
            const auto chosen =
                +[](DbusmenuMenuitem*, guint, gpointer action) { (*static_cast<std::function<void()>*>(action))(); };
            const auto forget = +[](gpointer action, GClosure*) { delete static_cast<std::function<void()>*>(action); };
            g_signal_connect_data(entry, DBUSMENU_MENUITEM_SIGNAL_ITEM_ACTIVATED, G_CALLBACK(chosen),
                                  new std::function<void()>(item.chosen), forget, GConnectFlags(0));
        }
        dbusmenu_menuitem_child_append(root, entry);
        g_object_unref(entry);
    }
    DbusmenuServer* server = dbusmenu_server_new(menu_path);
    dbusmenu_server_set_root(server, root);
    g_object_unref(root);
    return server;
}

// Before a click, or the choice of an item, a panel hands over what Wayland wants to see before it lets the launcher
// bring its window to the front.
void allow_focus(GVariant* arguments) {
    GdkDisplay* display = gdk_display_get_default();
    const char* token = nullptr;
    g_variant_get(arguments, "(&s)", &token);
    if (GDK_IS_WAYLAND_DISPLAY(display)) gdk_wayland_display_set_startup_notification_id(display, token);
}

}  // namespace

Tray::Tray(GDBusConnection* bus, GdkPixbuf* icon, std::string title, std::function<void()> clicked,
           const std::vector<TrayItem>& items)
    : title_(std::move(title)), clicked_(std::move(clicked)) {
    if (!bus) return;
    icon_ = pixels(icon);
    menu_ = serve_menu(items);
    static const GDBusInterfaceVTable functions{method, property, nullptr, {}};
    g_autoptr(GDBusNodeInfo) info = g_dbus_node_info_new_for_xml(description, nullptr);
    g_dbus_connection_register_object(bus, item_path, info->interfaces[0], &functions, this, nullptr, nullptr);

    // A panel may appear later, or again after a restart.
    const auto appeared = [](GDBusConnection* connection, const char*, const char* owner, gpointer self) {
        static_cast<Tray*>(self)->register_at(connection, owner);
    };
    const auto vanished = [](GDBusConnection*, const char*, gpointer self) {
        static_cast<Tray*>(self)->visible_ = false;
    };
    g_bus_watch_name_on_connection(bus, "org.kde.StatusNotifierWatcher", G_BUS_NAME_WATCHER_FLAGS_NONE, appeared,
                                   vanished, this, nullptr);
}

void Tray::register_at(GDBusConnection* bus, const char* watcher) {
    const auto registered = [](GObject* connection, GAsyncResult* result, gpointer self) {
        g_autoptr(GVariant) answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(connection), result, nullptr);
        static_cast<Tray*>(self)->visible_ = answer != nullptr;
    };
    g_dbus_connection_call(bus, watcher, "/StatusNotifierWatcher", "org.kde.StatusNotifierWatcher",
                           "RegisterStatusNotifierItem", g_variant_new("(s)", g_dbus_connection_get_unique_name(bus)),
                           nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, registered, this);
}

GVariant* Tray::property(GDBusConnection*, const char*, const char*, const char*, const char* name, GError**,
                         gpointer self) {
    const auto* tray = static_cast<const Tray*>(self);
    const std::string_view asked = name;
    if (asked == "Category") return g_variant_new_string("ApplicationStatus");
    if (asked == "Id") return g_variant_new_string("main-tray");
    if (asked == "Title") return g_variant_new_string(tray->title_.c_str());
    if (asked == "Status") return g_variant_new_string("Active");
    if (asked == "WindowId") return g_variant_new_int32(0);
    if (asked == "IconName") return g_variant_new_string("");
    if (asked == "IconPixmap") return g_variant_ref(tray->icon_);
    if (asked == "ToolTip") {
        GVariant* no_icons = g_variant_new_array(G_VARIANT_TYPE("(iiay)"), nullptr, 0);
        return g_variant_new("(s@a(iiay)ss)", "", no_icons, tray->title_.c_str(), "");
    }
    if (asked == "ItemIsMenu") return g_variant_new_boolean(FALSE);
    return g_variant_new_object_path(menu_path);
}

void Tray::method(GDBusConnection*, const char*, const char*, const char*, const char* name, GVariant* arguments,
                  GDBusMethodInvocation* call, gpointer self) {
    const std::string_view asked = name;
    if (asked == "Activate") static_cast<Tray*>(self)->clicked_();
    if (asked == "ProvideXdgActivationToken") allow_focus(arguments);
    g_dbus_method_invocation_return_value(call, nullptr);
}

}  // namespace desktop
