#include "base/trash.h"

#include <gio/gio.h>

namespace base {

bool move_to_trash(const std::filesystem::path& path) {
    g_autoptr(GFile) file = g_file_new_for_path(path.c_str());
    return g_file_trash(file, nullptr, nullptr);
}

}  // namespace base
