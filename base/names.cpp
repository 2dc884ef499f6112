#include "base/names.h"

#include "base/text.h"

#include <algorithm>

namespace base {
namespace {

constexpr std::string_view separators_and_nul("/\\:\0", 4);

}  // namespace

bool is_plain_name(std::string_view name) {
    return !name.empty() && name != "." && name != ".." &&
           name.find_first_of(separators_and_nul) == std::string_view::npos;
}

bool is_safe_path(std::string_view path) {
    constexpr std::string_view backslash_and_nul("\\\0", 2);
    if (path.starts_with('/') || path.find_first_of(backslash_and_nul) != std::string_view::npos) return false;
    if (path.size() >= 2 && path[1] == ':') return false;  // a drive
    bool names_something = false;
    while (!path.empty()) {
        const std::string_view component = path.substr(0, path.find('/'));
        if (component == "..") return false;
        names_something |= !component.empty() && component != ".";
        path.remove_prefix(std::min(path.size(), component.size() + 1));
    }
    return names_something;
}

std::filesystem::path below(const std::filesystem::path& folder, std::string_view path) {
    if (!is_safe_path(path)) throw UnsafePath(path);
    return folder / path;
}

std::string slug(std::string_view name) {
    std::string out;
    for (const char c : ascii_lower(name)) {
        if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) out += c;
        else if (!out.empty() && out.back() != '-') out += '-';
    }
    if (out.ends_with('-')) out.pop_back();
    return out;
}

}  // namespace base
