#include "desktop/window/page_files.h"

#include "base/image_type.h"

#include <brotli/decode.h>

#include <cstdint>
#include <stdexcept>

// Made by embed.mjs.
struct PageFile {
    const char* path;
    const std::uint8_t* begin;
    const std::uint8_t* end;
    std::size_t size;  // unpacked
};
extern "C" const PageFile page_files[];  // ends with an empty one
extern "C" const char page_script_sources[];
extern "C" const char bridge_script[];

namespace desktop {

std::optional<std::string> page_file(std::string_view path) {
    for (const PageFile* file = page_files; file->path; ++file) {
        if (path != file->path) continue;
        std::string content(file->size, '\0');
        std::size_t size = content.size();
        const std::size_t packed = static_cast<std::size_t>(file->end - file->begin);
        if (BrotliDecoderDecompress(packed, file->begin, &size, reinterpret_cast<std::uint8_t*>(content.data())) !=
            BROTLI_DECODER_RESULT_SUCCESS)
            throw std::runtime_error("damaged page file " + std::string(path));
        return content;
    }
    return {};
}

std::string_view page_script_sources() { return ::page_script_sources; }

const char* bridge_script() { return ::bridge_script; }

std::string_view page_file_type(std::string_view path, std::string_view content) {
    if (content.starts_with("wOF2") || content.starts_with("wOFF")) return "application/font-woff";
    static constexpr struct {
        std::string_view ending, type;
    } types[] = {
        {".css", "text/css"},          {".html", "text/html"}, {".js", "text/javascript"},
        {".json", "application/json"}, {".txt", "text/plain"},
    };
    for (const auto& [ending, type] : types)
        if (path.ends_with(ending)) return type;
    const std::string_view image = base::image_type(content);
    return image.empty() ? "application/octet-stream" : image;
}

}  // namespace desktop
