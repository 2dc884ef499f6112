#include "packwiz/format/address.h"

#include "base/http.h"

#include <algorithm>

namespace packwiz {
namespace {

constexpr std::string_view local = "file://";

}  // namespace

// Without a slash, rfind() gives npos and npos + 1 wraps to 0, so the result is empty. last_name()
// gets the whole path by the same step.
std::string base_url(std::string_view url) { return std::string(url.substr(0, url.rfind('/') + 1)); }

std::string join_url(std::string_view base, std::string_view path) {
    std::string url(base);
    // Segments are encoded one by one so that the slashes between them stay, even around an empty
    // segment.
    for (std::size_t slash; (slash = path.find('/')) != std::string_view::npos; path.remove_prefix(slash + 1))
        url += http::percent_encode(path.substr(0, slash)) + '/';
    return url + http::percent_encode(path);
}

std::string sibling_path(std::string_view path, std::string_view name) { return base_url(path) + std::string(name); }

std::string_view top_dir(std::string_view path) {
    const std::size_t slash = path.find('/');
    return slash == std::string_view::npos ? "" : path.substr(0, slash);
}

std::string_view last_name(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::optional<std::filesystem::path> local_path(std::string_view url) {
    if (!url.starts_with(local)) return std::nullopt;
    return http::percent_decode(url.substr(local.size()));
}

// Compares decoded paths, so ".." is found in its encoded form too. The prefix is compared as
// text: without the "/" at its end, "/pack" would also hold "/packs/a".
bool is_below(std::string_view url, std::string_view folder) {
    const auto file = local_path(url), within = local_path(folder);
    return file && within && file->string().starts_with(within->string()) &&
           std::ranges::find(*file, "..") == file->end();
}

std::string local_url(const std::filesystem::path& path) { return join_url(local, path.string()); }

}  // namespace packwiz
