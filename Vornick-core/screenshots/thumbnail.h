// Small copies of screenshots, for the page.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace Vornick_core {

// The file with a screenshot's small copy, made unless there is one of the file as it is now.
std::filesystem::path thumbnail(const std::filesystem::path& cache, const std::string& screenshot, bool large);

// SipHash-1-3 with the key 0, which names the copies.
std::uint64_t name_hash(std::string_view bytes);

}  // namespace Vornick_core
