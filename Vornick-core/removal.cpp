#include "Vornick-core/removal.h"

#include "Vornick-core/error.h"
#include "base/digest.h"
#include "base/file.h"

namespace Vornick_core {

// It only moves, since a full disk may leave no room for anything new.
fs::path discard(const Paths& paths, const fs::path& folder) {
    with_io_errors([&] { base::create_folders(paths.removed_dir()); });
    const fs::path away = paths.removed_dir() / base::hex(base::random_bytes(8));
    std::error_code error;
    fs::rename(folder, away, error);
    if (error == std::errc::cross_device_link) return folder;  // below a link to another disk
    if (error && error != std::errc::no_such_file_or_directory) throw IoError(folder, error);
    return away;
}

void delete_folder(const fs::path& folder) {
    std::error_code error;
    fs::remove_all(folder, error);
    if (error) throw IoError(folder, error);
}

}  // namespace Vornick_core
