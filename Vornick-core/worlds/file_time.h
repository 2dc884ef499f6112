#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>

namespace Vornick_core::saves {

// When a file was last written, in milliseconds since 1970, as the page has it; 0 when that is not known.
inline std::int64_t modified_ms(const std::filesystem::path& file) {
    std::error_code error;
    const auto written = std::filesystem::last_write_time(file, error);
    if (error) return 0;
    const auto since = std::chrono::file_clock::to_sys(written).time_since_epoch();
    return std::max<std::int64_t>(0, std::chrono::floor<std::chrono::milliseconds>(since).count());
}

}  // namespace Vornick_core::saves
