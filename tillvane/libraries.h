// The libraries of a version: what goes on the class path, and archives of native code to unpack.
#pragma once

#include "tillvane/download/download.h"
#include "tillvane/version.h"

#include <filesystem>
#include <stop_token>
#include <string>
#include <vector>

namespace tillvane {

struct Libraries {
    std::vector<std::filesystem::path> class_path, native_archives;
};

// Adds what is missing to the batch. `strict` compares the files that are there by SHA-1, too.
// Throws LibraryNotFound for a missing library that cannot be downloaded.
Libraries find_libraries(const std::vector<VersionLibrary>&, const std::filesystem::path& folder, bool strict,
                         download::Batch& missing);

// Unpacks the native libraries themselves; those that are there already stay.
void unpack_natives(const std::vector<std::filesystem::path>& archives, const std::filesystem::path& folder,
                    std::stop_token);

}  // namespace tillvane
