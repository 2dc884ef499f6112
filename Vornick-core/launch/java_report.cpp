#include "Vornick-core/launch/java_report.h"

#include "base/names.h"
#include "tillvane/version.h"

namespace Vornick_core {
namespace {

constexpr const char* usual_version = "1.21.1";

// The version's own document knows best, once it is there.
std::uint32_t required_major(const Paths& paths, const std::string& game_version) {
    try {
        const fs::path file = base::below(paths.shared_dir() / "versions", game_version + '/' + game_version + ".json");
        if (const auto version = tillvane::read_version_metadata(file); version && version->java_version)
            return version->java_version->major_version;
    } catch (const std::runtime_error&) {}
    return java::major_for_minecraft(game_version);
}

}  // namespace

json::Fields JavaReport::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&JavaReport::system>("system"),
        json::required<&JavaReport::runtimes>("runtimes"),
        json::required<&JavaReport::required_major>("required_major"),
        json::required<&JavaReport::policy>("policy"),
        json::required<&JavaReport::custom_path>("custom_path"),
    };
    return {"JavaReport", fields};
}

JavaReport java_report(const Launcher& launcher, const std::string& instance_id) {
    JavaReport report;
    std::optional<std::uint32_t> wanted;  // by the instance
    try {
        wanted = required_major(launcher.paths, launcher.instances.get(instance_id).minecraft_version);
    } catch (const std::runtime_error&) {}
    LauncherSettings settings;
    try {
        settings = launcher.settings();
    } catch (const std::runtime_error&) {}
    report.system = java::find_system_java(wanted);
    report.runtimes = java::list_runtimes(launcher.paths.jvm_dir());
    report.required_major = wanted ? *wanted : required_major(launcher.paths, usual_version);
    report.policy = settings.java_policy;
    report.custom_path = settings.java_path;
    return report;
}

}  // namespace Vornick_core
