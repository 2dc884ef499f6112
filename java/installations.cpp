#include "java/installations.h"

#include "base/installed_java.h"
#include "base/process.h"

#include <algorithm>
#include <future>
#include <system_error>

namespace java {
namespace {

namespace fs = std::filesystem;

// Subfolders, links to folders included; none when the folder cannot be read.
std::vector<fs::path> subfolders(const fs::path& folder) {
    std::vector<fs::path> out;
    std::error_code error, unreadable;
    for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
         entry.increment(error))
        if (entry->is_directory(unreadable)) out.push_back(entry->path());
    return out;
}

std::optional<fs::path> walk(const fs::path& folder, int depth) {
    if (fs::path java = folder / "bin" / "java"; base::is_executable(java)) return java;
    if (depth == 0) return std::nullopt;
    for (const fs::path& subfolder : subfolders(folder))
        if (auto java = walk(subfolder, depth - 1)) return java;
    return std::nullopt;
}

JavaInstall describe(const fs::path& executable, JavaKind kind, const std::stop_token& stop) {
    JavaInstall install{.path = executable.string(), .kind = kind};
    install.label = kind == JavaKind::bundled ? "Bundled Java" : "System Java";
    if (auto version = probe(executable, stop)) {
        install.major = version->major;
        install.version = std::move(version->text);
    }
    if (install.major) install.label += " " + std::to_string(*install.major);
    return install;
}

}  // namespace

std::span<const std::string_view> json_names(JavaKind) {
    static constexpr std::string_view names[] = {"system", "bundled", "custom"};
    return names;
}

json::Fields JavaInstall::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&JavaInstall::path>("path"),       json::required<&JavaInstall::major>("major"),
        json::required<&JavaInstall::version>("version"), json::required<&JavaInstall::kind>("kind"),
        json::required<&JavaInstall::label>("label"),
    };
    return {"JavaInstall", fields};
}

std::optional<Version> probe(const fs::path& executable, std::stop_token stop) {
    base::Command command{{executable.string(), "-version"}};
    // Java announces these on the stream where its version is looked for.
    for (const char* options : {"JAVA_TOOL_OPTIONS", "_JAVA_OPTIONS", "JDK_JAVA_OPTIONS"})
        command.environment[options] = std::nullopt;
    try {
        const base::Finished finished = base::run(command, std::move(stop), std::chrono::seconds(10));
        auto version = parse_version(finished.err);
        return version ? version : parse_version(finished.out);
    } catch (const std::system_error&) {
        return std::nullopt;  // cannot be started: one more thing that is no Java
    }
}

std::optional<fs::path> find_java_exe(const fs::path& folder) { return walk(folder, 4); }

std::vector<JavaInstall> list_runtimes(const fs::path& folder, std::stop_token stop) {
    std::vector<std::future<JavaInstall>> probes;  // side by side: each takes as long as Java takes to start
    for (const fs::path& subfolder : subfolders(folder))
        if (const auto java = find_java_exe(subfolder))
            probes.push_back(std::async(std::launch::async, describe, *java, JavaKind::bundled, stop));
    std::vector<JavaInstall> out;
    for (auto& install : probes) out.push_back(install.get());
    std::ranges::stable_sort(out, std::greater(), &JavaInstall::major);  // none is less than any
    return out;
}

std::optional<JavaInstall> find_system_java() {
    const std::vector<fs::path> executables = base::java_in_environment();
    if (executables.empty()) return std::nullopt;
    return describe(executables.front(), JavaKind::system, {});
}

}  // namespace java
