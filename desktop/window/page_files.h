// The page's files, compressed inside the executable.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace desktop {

std::optional<std::string> page_file(std::string_view path);  // such as "/index.html"
std::string_view page_script_sources();                       // the page's scripts as content-security-policy sources
const char* bridge_script();

// The media type, by the path's ending or the content's signature.
std::string_view page_file_type(std::string_view path, std::string_view content);

}  // namespace desktop
