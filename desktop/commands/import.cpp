#include "Vornick-core/import/importer.h"
#include "desktop/app_state.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"

namespace desktop {

namespace import = Vornick_core::import;

namespace {

std::vector<import::Candidate> scan_importable(AppState&, const call::ScanImportable&) {
    return import::scan(import::Places::usual());
}

std::vector<Vornick_core::Instance> import_external(AppState& state, const call::ImportExternal& args) {
    Operation operation = state.operations.begin("__import__");
    const std::stop_callback on_quit(state.background.quitting(), [&] { operation.quit(); });
    return import::import_external(state.launcher, import::Places::usual(), args.keys, operation.stop_token());
}

}  // namespace

Commands import_commands() { return {scan_importable, import_external}; }

}  // namespace desktop
