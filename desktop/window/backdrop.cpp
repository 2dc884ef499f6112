#include "desktop/window/backdrop.h"

#include <string>

namespace desktop {

namespace {

std::string shown_theme;

// As the page sees `prefers-color-scheme`.
bool desktop_is_dark() {
    gboolean prefers_dark = FALSE;
    g_autofree char* theme = nullptr;
    g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &prefers_dark, "gtk-theme-name",
                 &theme, nullptr);
    return prefers_dark || (theme && g_str_has_suffix(theme, "-dark"));
}

constexpr char portal[] = "org.freedesktop.portal.Desktop";
constexpr char portal_path[] = "/org/freedesktop/portal/desktop";
constexpr char portal_settings[] = "org.freedesktop.portal.Settings";
constexpr char appearance[] = "org.freedesktop.appearance";
constexpr char color_scheme[] = "color-scheme";

void heed(GVariant* scheme) {
    constexpr guint32 dark = 1;
    constexpr char preference[] = "gtk-application-prefer-dark-theme";
    GtkSettings* settings = gtk_settings_get_default();
    if (g_variant_is_of_type(scheme, G_VARIANT_TYPE_UINT32) && g_variant_get_uint32(scheme) == dark)
        g_object_set(settings, preference, TRUE, nullptr);
    else gtk_settings_reset_property(settings, preference);
    paint_backdrop(shown_theme);
}

}  // namespace

GdkRGBA paint_backdrop(std::string_view theme) {
    static GtkCssProvider* const style = [] {
        GtkCssProvider* provider = gtk_css_provider_new();
        gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider),
                                                  GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
        return provider;
    }();
    const bool light = theme == "ambrel-light" || ((theme.empty() || theme == "system") && !desktop_is_dark());
    const std::string color = light ? "#ececea" : "#181a1d";
    const std::string rules = "window.background { background: " + color +
                              "; } .solid-csd decoration { background: " + color +
                              "; border: none; box-shadow: none; }";
    gtk_css_provider_load_from_data(style, rules.c_str(), -1, nullptr);
    shown_theme = std::string(theme);
    GdkRGBA parsed;
    gdk_rgba_parse(&parsed, color.c_str());
    return parsed;
}

void follow_dark_style(GDBusConnection* bus) {
    if (!bus) return;
    const auto changed = [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* setting,
                            gpointer) {
        const char* key = nullptr;
        g_autoptr(GVariant) value = nullptr;
        g_variant_get(setting, "(&s&sv)", nullptr, &key, &value);
        if (g_str_equal(key, color_scheme)) heed(value);
    };
    g_dbus_connection_signal_subscribe(bus, portal, portal_settings, "SettingChanged", portal_path, appearance,
                                       G_DBUS_SIGNAL_FLAGS_NONE, changed, nullptr, nullptr);

    const auto read = [](GObject* connection, GAsyncResult* result, gpointer) {
        g_autoptr(GVariant) answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(connection), result, nullptr);
        if (!answer) return;  // there is no portal
        g_autoptr(GVariant) outer = nullptr;
        g_variant_get(answer, "(v)", &outer);
        g_autoptr(GVariant) value = g_variant_get_variant(outer);  // this one call wraps it twice
        heed(value);
    };
    g_dbus_connection_call(bus, portal, portal_path, portal_settings, "Read",
                           g_variant_new("(ss)", appearance, color_scheme), G_VARIANT_TYPE("(v)"),
                           G_DBUS_CALL_FLAGS_NONE, -1, nullptr, read, nullptr);
}

}  // namespace desktop
