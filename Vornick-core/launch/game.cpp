#include "Vornick-core/launch/game.h"

#include "Vornick-core/error.h"
#include "base/text.h"
#include "java/runtime.h"
#include "tillvane/error.h"
#include "tillvane/fabric/fabric.h"
#include "tillvane/forge/forge.h"
#include "tillvane/loader_error.h"

namespace Vornick_core {
namespace {

using namespace tillvane;

struct ProgressHandler : Handler {
    ProgressHandler(const std::string& instance_id, const OnProgress& progress)
        : instance_id(instance_id), progress(progress) {}

    void on_event(Event& event) override {
        if (const auto report = describe(instance_id, event)) progress(*report);
    }

    const std::string& instance_id;
    const OnProgress& progress;
};

moj::JavaChoice choose_java(const Paths& paths, const Instance& instance, const LauncherSettings& settings,
                            const std::stop_token& stop) {
    if (is_set(instance.java_path)) return fs::path(*instance.java_path);
    const std::string& policy = is_set(instance.java_policy) ? *instance.java_policy : settings.java_policy;
    if (policy == "system") return moj::SystemJava();
    if (policy == "custom" && is_set(settings.java_path)) return fs::path(*settings.java_path);
    if (policy != "auto") return moj::MojangJava();
    return [folder = paths.jvm_dir(), stop](std::uint32_t major) -> std::optional<fs::path> {
        try {
            return java::ensure_runtime(folder, major, stop);
        } catch (const java::RuntimeError&) { return std::nullopt; }
    };
}

moj::Installer game_installer(const Paths& paths, const Instance& instance, const LauncherSettings& settings) {
    moj::Installer installer(instance.minecraft_version);
    const fs::path shared = paths.shared_dir();
    installer.versions = shared / "versions";
    installer.assets = shared / "assets";
    installer.libraries = shared / "libraries";
    installer.natives = shared / "bin";
    installer.runtimes = paths.jvm_dir();
    installer.game_folder = paths.instance_game_dir(instance.id);
    installer.launcher_name = "VornickLauncher";
    installer.launcher_version = VORNICK_VERSION;
    if (const auto window = instance.resolution ? instance.resolution : settings.default_resolution)
        installer.window = {(*window)[0], (*window)[1]};
    return installer;
}

// The loader version that an instance asks for, in the terms of either family of loaders.
template <class Choice>
Choice choose(const LoaderVersion& version, const std::string& text_of_latest) {
    if (const auto* exact = std::get_if<ExactLoader>(&version); exact && !base::trim(exact->value).empty())
        return {Choice::Kind::name, exact->value};
    const bool unstable = std::holds_alternative<UnstableLoader>(version);
    return {unstable ? Choice::Kind::unstable : Choice::Kind::stable, text_of_latest};
}

Game install(const Instance& instance, moj::Installer mojang, Handler& handler, const std::stop_token& stop) {
    const std::string& version = instance.minecraft_version;
    switch (instance.loader) {
        case LoaderKind::vanilla: return mojang.install_dyn(handler, stop);
        case LoaderKind::neo_forge:
        case LoaderKind::forge:
            return forge::Installer{choose<forge::Version>(instance.loader_version, version), std::move(mojang),
                                    instance.loader == LoaderKind::neo_forge}
                .install_dyn(handler, stop);
        case LoaderKind::fabric:
        case LoaderKind::quilt: break;
    }
    return fabric::Installer{std::move(mojang),
                             instance.loader == LoaderKind::fabric ? fabric::ApiKind::Fabric : fabric::ApiKind::Quilt,
                             {fabric::Choice::Kind::name, version},
                             choose<fabric::Choice>(instance.loader_version, {})}
        .install_dyn(handler, stop);
}

[[noreturn]] void fail(const base::Error& error) {
    throw LaunchError(error.what(), error.code().empty() ? "installation" : error.code());
}

}  // namespace

Game install_game(const Paths& paths, const Instance& instance, const LauncherSettings& settings,
                  const moj::Player& player, const OnProgress& progress, std::stop_token stop) {
    moj::Installer installer = game_installer(paths, instance, settings);
    installer.java = choose_java(paths, instance, settings, stop);
    installer.player = player;
    progress({instance.id, LaunchStage::resolving, "Resolving loader version"});
    ProgressHandler handler(instance.id, progress);
    try {
        return install(instance, std::move(installer), handler, stop);
    } catch (const FileFailure& failure) { throw IoError(failure.file, failure.reason); } catch (const Error& error) {
        fail(error);
    } catch (const LoaderError& error) { fail(error); }
}

}  // namespace Vornick_core
