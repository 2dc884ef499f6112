#include "desktop/calls/files.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launch/game_log.h"
#include "Vornick-core/launch/log_upload.h"
#include "base/names.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"
#include "desktop/open.h"
#include "desktop/window/page_scheme.h"

namespace desktop {

namespace {

namespace fs = std::filesystem;

void open_new(const fs::path& folder) {
    base::create_folders(folder);
    open_with_system(folder);
}

void open_dir(AppState& state, const call::OpenDir& args) {
    const fs::path game = state.launcher.paths.instance_game_dir(args.instance_id);
    open_new(args.sub.value_or("").empty() ? game : base::below(game, *args.sub));
}

void open_instance_dir(AppState& state, const call::OpenInstanceDir& args) {
    open_new(state.launcher.paths.instance_dir(args.instance_id));
}

void reveal_path(AppState&, const call::RevealPath& args) {
    const fs::path path = args.path;
    open_with_system(path.has_parent_path() ? path.parent_path() : path);
}

// Only what the launcher keeps itself: opening a file may run it.
void open_file(AppState& state, const call::OpenFile& args) {
    if (!is_below(state.launcher.paths.root(), args.path)) throw base::UnsafePath(args.path);
    open_with_system(args.path);
}

fs::path latest_log(const AppState& state, const std::string& instance_id) {
    return Vornick_core::latest_log(state.launcher.paths, state.launcher.instances.get(instance_id));
}

std::string read_log(AppState& state, const call::ReadLog& args) {
    const std::string log = Vornick_core::tail_log(latest_log(state, args.instance_id), 0).content;
    return Vornick_core::mask_tokens(log, state.launcher.accounts.tokens());  // it is copied for others to read
}

Vornick_core::LogTail tail_log(AppState& state, const call::TailLog& args) {
    constexpr std::uint64_t piece = 1 << 18;  // more would hold the page up; it asks until nothing is left
    Vornick_core::LogTail tail = Vornick_core::tail_latest_log(
        state.launcher.paths, state.launcher.instances.get(args.instance_id), args.offset, piece);
    tail.content = Vornick_core::mask_tokens(tail.content, {});  // players post pictures and pieces of it as well
    return tail;
}

Vornick_core::LogUpload upload_log(AppState& state, const call::UploadLog& args) {
    return Vornick_core::upload_log(latest_log(state, args.instance_id), state.launcher.accounts);
}

}  // namespace

Commands file_commands() {
    return {open_dir, open_file, open_instance_dir, read_log, reveal_path, tail_log, upload_log};
}

}  // namespace desktop
