#include "base/folders.h"

#include <cstdlib>

#include <glib.h>
#include <pwd.h>
#include <unistd.h>

namespace base {
namespace {

namespace fs = std::filesystem;

std::optional<fs::path> from_environment(const char* name) {
    const char* value = std::getenv(name);
    if (!value || *value != '/') return std::nullopt;  // a relative one is to be ignored
    return value;
}

std::optional<fs::path> folder(const char* variable, const char* below_home) {
    if (auto path = from_environment(variable)) return path;
    if (auto path = home()) return *path / below_home;
    return std::nullopt;
}

}  // namespace

std::optional<fs::path> home() {
    if (auto path = from_environment("HOME")) return path;
    passwd entry = {}, *found = nullptr;
    char texts[4096];
    if (::getpwuid_r(::getuid(), &entry, texts, sizeof texts, &found) != 0 || !found || *found->pw_dir != '/')
        return std::nullopt;
    return found->pw_dir;
}

std::optional<fs::path> data_home() { return folder("XDG_DATA_HOME", ".local/share"); }
std::optional<fs::path> cache_home() { return folder("XDG_CACHE_HOME", ".cache"); }
std::optional<fs::path> config_home() { return folder("XDG_CONFIG_HOME", ".config"); }

std::optional<fs::path> downloads() {
    if (const char* path = g_get_user_special_dir(G_USER_DIRECTORY_DOWNLOAD)) return path;
    if (auto path = home()) return *path / "Downloads";
    return std::nullopt;
}

}  // namespace base
