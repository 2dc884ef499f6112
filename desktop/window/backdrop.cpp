#include "desktop/window/backdrop.h"

#include <string>

namespace desktop {

namespace {

// As the page sees `prefers-color-scheme`.
bool desktop_is_dark() {
    gboolean prefers_dark = FALSE;
    g_autofree char* theme = nullptr;
    g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &prefers_dark, "gtk-theme-name",
                 &theme, nullptr);
    return prefers_dark || (theme && g_str_has_suffix(theme, "-dark"));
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
    GdkRGBA parsed;
    gdk_rgba_parse(&parsed, color.c_str());
    return parsed;
}

}  // namespace desktop
