/*
 * Hands the path to GIO and turns its answer into true, false or an Error, as `how` demands.
 */
#include "base/trash.h"

#include "base/error.h"

#include <gio/gio.h>

namespace base {

bool move_to_trash(const std::filesystem::path& path, Removal how) {
    if (how == Removal::for_good) return false;
    g_autoptr(GFile) file = g_file_new_for_path(path.c_str());
    g_autoptr(GError) error = nullptr;
    if (g_file_trash(file, nullptr, &error)) return true;
    // A path that does not exist gives false even for `Removal::to_trash`: there is nothing to
    // keep.
    if (how == Removal::to_trash && !g_error_matches(error, G_IO_ERROR, G_IO_ERROR_NOT_FOUND))
        throw Error("cannot be moved to the trash: " + path.string() + ": " + error->message, "no-trash");
    return false;
}

}  // namespace base
