// Modpacks that come as archives: looked into, installed as new instances, and updated.
#include "Vornick-core/packs/archives/pack_file.h"
#include "Vornick-core/packs/archives/provider_pack.h"
#include "Vornick-core/packs/modpack.h"
#include "base/error.h"
#include "base/names.h"
#include "base/text.h"
#include "desktop/app_state.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"
#include "desktop/run_operation.h"

#include <functional>
#include <optional>
#include <stop_token>

namespace desktop {
namespace {

namespace fs = std::filesystem;
using Vornick_core::ManualFiles;
using Vornick_core::OnCreated;
using Vornick_core::PackChoices;

constexpr const char* install_key = "__install__";  // the instance does not exist yet

Vornick_core::PackFileKind detect_pack_file(AppState&, const call::DetectPackFile& args) {
    return Vornick_core::detect_pack_file(args.path);
}

Vornick_core::Preflight preflight_modpack(AppState& state, const call::PreflightModpack& args) {
    Operation operation = state.operations.take_over("__preflight__");
    operation.let_go();
    const auto report = [&](const packwiz::SyncProgress& progress) {
        state.events.emit(event::pack_preflight, {progress.message, progress.current, progress.total});
    };
    return Vornick_core::preflight(state.launcher, {args.source, args.project_id, args.version_id}, report,
                                   operation.stop_token());
}

Vornick_core::Preflight preflight_modpack_file(AppState& state, const call::PreflightModpackFile& args) {
    return Vornick_core::preflight_file(state.launcher, args.file_path, args.source);
}

using Install = std::function<Vornick_core::Instance(const OnCreated&, const packwiz::OnSyncProgress&,
                                                     const std::stop_token&, const std::stop_token& quitting)>;

// Until its content is there, nobody plays or deletes the new instance. Who cancels work on it ends its installation.
struct OnInstance {
    OnInstance(AppState& state, const std::string& id, Operation& installation)
        : operation(state.operations.begin(id)), cancels(operation.stop_token(), [&] { installation.cancel(); }) {
        operation.let_go();  // the installation counts
    }

    Operation operation;
    const std::stop_callback<std::function<void()>> cancels;
};

void start_install(AppState& state, const Install& install) try {
    run_operation<PackDone>(
        state, install_key, event::pack_done, [&state, install](Operation& operation, PackDone& done) {
            std::optional<OnInstance> on_instance;
            const auto on_created = [&](const Vornick_core::Instance& instance) {
                on_instance.emplace(state, instance.id, operation);
                done.instance_id = instance.id;
                state.events.emit(event::pack_started, instance);
            };
            const auto on_progress = [&](const packwiz::SyncProgress& progress) {
                if (!on_instance) return;  // no place where the page would show it
                Vornick_core::as_launch_progress(done.instance_id, relay(state, event::pack_progress))(progress);
            };
            done.instance = install(on_created, on_progress, operation.stop_token(), operation.quitting());
        });
} catch (const Busy&) { throw base::Error("another modpack is being installed", "installing"); }

void install_modpack(AppState& state, const call::InstallModpack& args) {
    const PackChoices choices{args.name, args.optional, as_map(args.manual_mods)};
    start_install(state, [&state, args, choices](const auto&... how) {
        return Vornick_core::install_modpack(state.launcher, {args.source, args.project_id, args.version_id}, choices,
                                             how...);
    });
}

void install_modpack_file(AppState& state, const call::InstallModpackFile& args) {
    const PackChoices choices{args.name, args.optional, as_map(args.manual_mods)};
    start_install(state, [&state, args, choices](const auto&... how) {
        auto instance =
            Vornick_core::install_modpack_file(state.launcher, args.file_path, args.source, choices, how...);
        const fs::path folder = fs::path(args.file_path).parent_path();  // made by write_temp_pack
        std::error_code ignored;
        if (folder.parent_path() == state.launcher.paths.imported_dir()) fs::remove_all(folder, ignored);
        return instance;
    });
}

void update_modpack(AppState& state, const call::UpdateModpack& args) {
    run_operation<ModpackDone>(
        state, args.instance_id, event::modpack_done, [&state, args](Operation& operation, ModpackDone&) {
            Vornick_core::update_modpack(
                state.launcher, args.instance_id, args.version_id, as_map(args.manual_mods),
                Vornick_core::as_launch_progress(args.instance_id, relay(state, event::modpack_progress)),
                operation.stop_token());
        });
}

std::vector<StringPair> scan_manual_mods(AppState&, const call::ScanManualMods& args) {
    std::vector<StringPair> found;
    for (auto& [name, path] : Vornick_core::find_manual_files(args.folders, args.wanted))
        found.push_back({std::move(name), std::move(path)});
    return found;
}

bool validate_manual_mod(AppState&, const call::ValidateManualMod& args) {
    return Vornick_core::is_wanted_file(args.path, args.sha1);
}

// A file that the page holds, for the commands that want one on disk.
std::string write_temp_pack(AppState& state, const call::WriteTempPack& args) {
    const std::size_t slash = args.filename.find_last_of("/\\");
    std::string name = args.filename.substr(slash == args.filename.npos ? 0 : slash + 1);
    if (base::trim(name).empty() || !base::is_plain_name(name)) name = "pack.zip";
    const auto now = base::now().time_since_epoch().count();
    const auto folder = state.launcher.paths.imported_dir() / ("drop-" + std::to_string(now));
    return Vornick_core::with_io_errors([&] {
        base::create_folders(folder);
        base::replace_file(folder / name, args.bytes.text);
        return (folder / name).string();
    });
}

}  // namespace

Commands pack_install_commands() {
    return {detect_pack_file, preflight_modpack, preflight_modpack_file, install_modpack, install_modpack_file,
            update_modpack,   scan_manual_mods,  validate_manual_mod,    write_temp_pack};
}

}  // namespace desktop
