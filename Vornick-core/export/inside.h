#pragma once

#include <algorithm>
#include <filesystem>

namespace Vornick_core {

// Whether a file is there and really lies below a folder, also when a link leads to it.
inline bool lies_inside(const std::filesystem::path& folder, const std::filesystem::path& file) {
    std::error_code error, missing;
    const auto outer = std::filesystem::canonical(folder, error), inner = std::filesystem::canonical(file, missing);
    return !error && !missing && std::ranges::mismatch(outer, inner).in1 == outer.end();
}

}  // namespace Vornick_core
