// Names and paths that come from outside: the page, documents, archives, servers.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>

namespace base {

// One path component: not empty, "." or "..", without "/", "\", ":" or a NUL byte.
bool is_plain_name(std::string_view);

// Relative, and every component an ordinary name or ".".
bool is_safe_path(std::string_view);

struct UnsafePath : std::runtime_error {
    explicit UnsafePath(std::string_view path)
        : std::runtime_error("path is not relative or contains unsafe components"), path(path) {}
    std::string path;
};

// `folder` joined with a path that must be safe; throws UnsafePath.
std::filesystem::path below(const std::filesystem::path& folder, std::string_view path);

}  // namespace base
