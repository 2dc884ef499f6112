// Names and paths that come from outside: the page, documents, archives, servers.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

namespace base {

// One path component: not empty, "." or "..", without "/", "\", ":" or a NUL byte.
bool is_plain_name(std::string_view);

// Names something below whatever folder it is joined to: relative, without "..", "\" or a drive, not empty or "."
// alone.
bool is_safe_path(std::string_view);

// An id made of a name: ASCII letters in lower case and digits, with one "-" in place of whatever stands between them.
// Empty when there are none.
std::string slug(std::string_view name);

// `first`, or else the first of its numbered forms that is not taken.
template <class Taken, class Numbered>
std::string first_free(const std::string& first, const Taken& taken, const Numbered& numbered) {
    std::string candidate = first;
    for (int n = 2; taken(candidate); ++n) candidate = numbered(std::to_string(n));
    return candidate;
}

struct UnsafePath : std::runtime_error {
    explicit UnsafePath(std::string_view unsafe)
        : std::runtime_error("path is not relative or contains unsafe components"), path(unsafe) {}
    std::string path;
};

// `folder` joined with a path that must be safe; throws UnsafePath. Links that lie inside the folder are followed.
std::filesystem::path below(const std::filesystem::path& folder, std::string_view path);

}  // namespace base
