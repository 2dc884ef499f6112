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

// Runs the executable with -version, for some seconds at most. Nothing when it does not start or names no version.
std::optional<Version> probe(const std::filesystem::path& executable, std::stop_token = {});

// The first bin/java in the folder or up to four levels below it.
std::optional<std::filesystem::path> find_java_exe(const std::filesystem::path& folder);

// The runtimes in the subfolders of `folder`, newest first; those that do not answer come last.
std::vector<JavaInstall> list_runtimes(const std::filesystem::path& folder, std::stop_token = {});

// From JAVA_HOME, else from PATH.
std::optional<JavaInstall> find_system_java();

}  // namespace java
