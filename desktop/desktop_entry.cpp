/*
 * Writes the launcher's icon and desktop entry to the user's data folder and makes that entry the
 * default for the launcher's links. The files come first because GIO reads the entry back from
 * disk before registering it. Without a data folder nothing happens.
 */
#include "desktop/desktop_entry.h"

#include "base/file.h"
#include "base/folders.h"
#include "base/services.h"
#include "desktop/window/page_files.h"

#include <fmt/format.h>
#include <gio/gdesktopappinfo.h>

#include <filesystem>
#include <string>

namespace desktop {

namespace fs = std::filesystem;

namespace {

constexpr char link_type[] = "x-scheme-handler/vornick";

// A path as the Exec key of a desktop entry wants it.
std::string quoted(const fs::path& path) {
    // The value is unescaped twice, first as a string of the entry, then as a quoted argument, so
    // a $ needs two backslashes before it and a backslash becomes four. A % is doubled, or it
    // would start a field code: /a$b%c gives "/a\\$b%%c".
    std::string text = "\"";
    for (const char c : path.string()) {
        if (c == '"' || c == '`' || c == '$') text += R"(\\)";
        if (c == '\\') text += R"(\\\)";
        if (c == '%') text += '%';
        text += c;
    }
    return text + '"';
}

void replace_if_other(const fs::path& file, const std::string& content) {
    if (base::read_file_if_present(file) == content) return;
    base::create_folders(file.parent_path());
    base::replace_file(file, content);
}

}  // namespace

void install_desktop_entry() {
    const auto data = base::data_home();
    if (!data) return;
    const std::string id = base::service("application-id");
    const fs::path file = *data / "applications" / (id + ".desktop");
    const fs::path icon = *data / "icons" / (id + ".png");
    replace_if_other(icon, *page_file("/Vornick-logo.png"));
    // The link that was opened takes the place of %u. Exec holds the real path of the running
    // program, so a launcher that was moved rewrites its entry at the next call.
    const std::string entry = fmt::format(R"([Desktop Entry]
Type=Application
Name=Vornick Launcher
Icon={}
Categories=Game;
Exec={} %u
MimeType={};
StartupNotify=true
)",
                                          icon.string(), quoted(fs::read_symlink("/proc/self/exe")), link_type);
    replace_if_other(file, entry);
    g_autoptr(GAppInfo) current = g_app_info_get_default_for_type(link_type, FALSE);
    g_autoptr(GDesktopAppInfo) own = g_desktop_app_info_new_from_filename(file.c_str());
    // An entry that GIO cannot load gives null and is not registered; one that is already the
    // default is left alone.
    if (own && !(current && g_app_info_equal(current, G_APP_INFO(own))))
        g_app_info_set_as_default_for_type(G_APP_INFO(own), link_type, nullptr);
}

}  // namespace desktop
