// Addresses and paths of a pack's files. A pack lies on a web server ("https://") or in a folder ("file://").
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace packwiz {

std::string base_url(std::string_view url);                              // the folder's, with "/" at the end
std::string join_url(std::string_view base, std::string_view path);      // the path percent-encoded
std::string sibling_path(std::string_view path, std::string_view name);  // `name` in the folder of `path`
std::string_view top_dir(std::string_view path);  // "mods" of "mods/a.jar"; empty without a folder
std::string_view last_name(std::string_view path);

std::optional<std::filesystem::path> local_path(std::string_view url);  // only of a "file://" address
bool is_below(std::string_view url, std::string_view folder);           // both local; `folder` with "/" at its end
std::string local_url(const std::filesystem::path&);                    // absolute

}  // namespace packwiz
