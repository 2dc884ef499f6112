#include "Vornick-core/error.h"
#include "Vornick-core/launch/java_report.h"
#include "desktop/app_state.h"
#include "desktop/calls/app.h"
#include "desktop/commands/all.h"
#include "java/runtime.h"

namespace desktop {

namespace {

Vornick_core::JavaReport java_info(AppState& state, const call::JavaInfo& args) {
    return Vornick_core::java_report(state.launcher, args.instance_id);
}

std::vector<java::JavaInstall> list_java_runtimes(AppState& state, const call::ListJavaRuntimes&) {
    return java::list_runtimes(state.launcher.paths.jvm_dir());
}

void download_java(AppState& state, const call::DownloadJava& args) {
    const Operation operation = state.operations.begin("__java__");
    try {
        java::ensure_runtime(state.launcher.paths.jvm_dir(), args.major, operation.stop_token());
    } catch (const java::RuntimeError& error) { throw Vornick_core::ModpackError(error.what()); }
}

void delete_java_runtime(AppState& state, const call::DeleteJavaRuntime& args) {
    try {
        java::delete_runtime(state.launcher.paths.jvm_dir(), args.path);
    } catch (const java::RuntimeError& error) { throw Vornick_core::ModpackError(error.what()); }
}

}  // namespace

Commands java_commands() { return {java_info, list_java_runtimes, download_java, delete_java_runtime}; }

}  // namespace desktop
