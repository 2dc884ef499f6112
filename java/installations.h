// The Java installations of this machine: the launcher's own runtimes and the system's Java.
#pragma once

#include "base/json.h"
#include "java/version.h"

#include <filesystem>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace java {

enum class JavaKind { system, bundled, custom };
std::span<const std::string_view> json_names(JavaKind);

struct JavaInstall {
    std::string path;  // of the executable
    std::optional<std::uint32_t> major;
    std::optional<std::string> version;
    JavaKind kind = JavaKind::system;
    std::string label;  // "Bundled Java 21"
    static json::Fields json_fields();
};

// What the installation's own notes say; without any the executable is run with -version, for some seconds at most.
// Nothing when it does not start or names no version.
std::optional<Version> find_version(const std::filesystem::path& executable, std::stop_token = {});

// The first bin/java in the folder or up to four levels below it.
std::optional<std::filesystem::path> find_java_exe(const std::filesystem::path& folder);

// The runtimes in the subfolders of `folder`, newest first; those that do not answer come last.
std::vector<JavaInstall> list_runtimes(const std::filesystem::path& folder, std::stop_token = {});

// Executables outside of the launcher's folders: that of JAVA_HOME, those in PATH, those of packages.
std::vector<std::filesystem::path> system_executables();

// The first of them that can run what needs `major`, or without a major the first that tells its version.
std::optional<JavaInstall> find_system_java(std::optional<std::uint32_t> major, std::stop_token = {});

}  // namespace java
