#pragma once

#include <string_view>

namespace base {

// The media type of a raster image, by how its content begins; empty for anything else. An SVG is none: a few KB of it
// can keep whoever draws it busy for hours.
std::string_view image_type(std::string_view content);

}  // namespace base
