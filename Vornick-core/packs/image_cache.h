// Local copies of images that packs and providers name by address, for when the network is down. One flat folder;
// failures only mean that there is no image.
#pragma once

#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace Vornick_core::image_cache {

// Where the copy of an address lies, or would lie.
std::filesystem::path cache_path(const std::filesystem::path& folder, std::string_view address);

// The copy, however old.
std::optional<std::filesystem::path> cached_image(const std::filesystem::path& folder, std::string_view address);

// The copy, fetched first unless there is one less than a day old.
std::optional<std::filesystem::path> cache_image(const std::filesystem::path& folder, const std::string& address,
                                                 std::stop_token = {});

// The same, for those who have to know why there is none: throws http::Error when the server does not answer.
std::optional<std::filesystem::path> fetch_image(const std::filesystem::path& folder, const std::string& address,
                                                 std::stop_token = {});

// The image itself, from the web or a local file; at most 10 MiB.
std::optional<std::string> fetch(const std::string& address, std::stop_token = {});

}  // namespace Vornick_core::image_cache
