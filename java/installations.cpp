#include "java/installations.h"

#include "base/file.h"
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

JavaInstall describe(const fs::path& executable, JavaKind kind, std::optional<Version> version) {
    JavaInstall install{.path = executable.string(), .kind = kind};
    install.label = kind == JavaKind::bundled ? "Bundled Java" : "System Java";
    if (version) {
        install.major = version->major;
        install.version = std::move(version->text);
    }
    if (install.major) install.label += " " + std::to_string(*install.major);
    return install;
}

// An installation says in a file "release" what it is.
std::optional<Version> read_notes(const fs::path& executable) {
    std::error_code error;
    const fs::path real = fs::canonical(executable, error);  // often a link into the installation
    if (error) return std::nullopt;
    const fs::path home = real.parent_path().parent_path();
    for (const fs::path& folder : {home, home.parent_path()}) {  // the executable may be that of "jre" in there
        try {
            const std::string notes = base::read_file_if_present(folder / "release").value_or("");
            if (const std::size_t at = notes.find("JAVA_VERSION=\""); at != notes.npos)
                return parse_version(std::string_view(notes).substr(at));
        } catch (const base::FileError&) {}
    }
    return std::nullopt;
}

std::optional<Version> ask(const fs::path& executable, std::stop_token stop) {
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

// Old mod loaders break on a Java that is newer than the game wants.
bool can_run(std::uint32_t java, std::uint32_t wanted) { return java == wanted || (java > wanted && wanted >= 16); }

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

std::optional<Version> find_version(const fs::path& executable, std::stop_token stop) {
    const auto noted = read_notes(executable);
    return noted && noted->major ? noted : ask(executable, std::move(stop));
}

std::optional<fs::path> find_java_exe(const fs::path& folder) { return walk(folder, 4); }

std::vector<JavaInstall> list_runtimes(const fs::path& folder, std::stop_token stop) {
    const auto look_at = [&](const fs::path& java) {
        return describe(java, JavaKind::bundled, find_version(java, stop));
    };
    std::vector<std::future<JavaInstall>> probes;  // side by side: one may take as long as Java takes to start
    for (const fs::path& subfolder : subfolders(folder))
        if (const auto java = find_java_exe(subfolder))
            probes.push_back(std::async(std::launch::async, look_at, *java));
    std::vector<JavaInstall> out;
    for (auto& install : probes) out.push_back(install.get());
    std::ranges::stable_sort(out, std::greater(), &JavaInstall::major);  // none is less than any
    return out;
}

std::optional<JavaInstall> find_system_java(std::optional<std::uint32_t> major, std::stop_token stop) {
    std::optional<JavaInstall> newer;
    for (const fs::path& java : system_executables()) {
        auto version = find_version(java, stop);
        if (!version || !version->major || (major && !can_run(*version->major, *major))) continue;
        const bool exact = !major || version->major == major;
        if (!exact && newer) continue;
        newer = describe(java, JavaKind::system, std::move(version));
        if (exact) return newer;
    }
    return newer;
}

}  // namespace java
