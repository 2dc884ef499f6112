#include "base/image_type.h"

#include <cstddef>

namespace base {

std::string_view image_type(std::string_view content) {
    static constexpr struct {
        std::size_t offset;
        std::string_view mark, type;
    } marks[] = {
        {0, "\x89PNG\r\n\x1a\n", "image/png"},
        {0, "\xff\xd8\xff", "image/jpeg"},
        {0, "GIF8", "image/gif"},
        {8, "WEBP", "image/webp"},
        {0, "BM", "image/bmp"},
        {4, "ftypavif", "image/avif"},
        {0, {"\0\0\1\0", 4}, "image/x-icon"},
    };
    for (const auto& [offset, mark, type] : marks)
        if (content.size() >= offset && content.substr(offset).starts_with(mark)) return type;
    return {};
}

}  // namespace base
