#pragma once

#include <string_view>

namespace base {

// The media type of an image, by how its content begins; empty for anything else.
std::string_view image_type(std::string_view content);

}  // namespace base
