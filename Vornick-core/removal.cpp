#include "Vornick-core/removal.h"

#include "Vornick-core/error.h"
#include "base/digest.h"
#include "base/file.h"

#include <thread>

namespace Vornick_core {

void delete_folder(const Paths& paths, const fs::path& folder) {
    with_io_errors([&] { base::create_folders(paths.removed_dir()); });
    const fs::path away = paths.removed_dir() / base::hex(base::random_bytes(8));
    std::error_code error;
    fs::rename(folder, away, error);
    if (error == std::errc::no_such_file_or_directory) return;
    // It lies below a link to another disk, or a full one has no room to move it.
    if (error == std::errc::cross_device_link || error == std::errc::no_space_on_device) fs::remove_all(folder, error);
    if (error) throw IoError(folder, error);
    try {
        std::thread([away] {
            std::error_code ignored;
            fs::remove_all(away, ignored);
        }).detach();
    } catch (const std::system_error&) {}  // no further thread
}

}  // namespace Vornick_core
