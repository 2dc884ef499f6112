// Instances published as packs in their players' repositories.
#include "desktop/calls/sharing.h"
#include "Vornick-core/sharing/publish.h"
#include "Vornick-core/sharing/relink.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/share_state.h"
#include "Vornick-core/sharing/tokens.h"
#include "base/secrets.h"
#include "desktop/app_state.h"
#include "desktop/calls/modpacks.h"
#include "desktop/commands/all.h"
#include "desktop/run_operation.h"

#include <stdexcept>

namespace desktop {
namespace {

using Vornick_core::parse_git_host;

std::string forge_connect(AppState& state, const call::ForgeConnect& args) {
    if (args.remember.value_or(true)) state.side_by_side.post(base::prepare_keyring);
    return connect_git_host(state.launcher, parse_git_host(args.provider), args.token, args.remember.value_or(true),
                            state.background.quitting());
}

void forge_disconnect(AppState& state, const call::ForgeDisconnect& args) {
    disconnect_git_host(state.launcher, parse_git_host(args.provider));
}

bool forge_remembered(AppState& state, const call::ForgeRemembered& args) {
    return remembered_git_token(state.launcher, parse_git_host(args.provider)).has_value();
}

bool forge_token_present(AppState& state, const call::ForgeTokenPresent& args) {
    if (args.unlock.value_or(false)) base::ask_owner_again();
    return git_token(state.launcher, parse_git_host(args.provider)).has_value();
}

// Changes an instance's share; one change at a time. It goes on while the instance is played.
template <class Work>
auto change_share(AppState& state, const std::string& instance_id, Work work) try {
    Operation operation = state.operations.begin("publish:" + instance_id);
    const std::stop_callback on_quit(state.background.quitting(), [&] { operation.quit(); });
    return work(operation.stop_token());
} catch (const Busy&) { throw std::runtime_error("this modpack is already being published"); }

Vornick_core::PublishResult publish_pack(AppState& state, const call::PublishPack& args) {
    Vornick_core::PublishRequest request{.instance_id = args.instance_id,
                                         .config_id = args.config_id,
                                         .host = parse_git_host(args.provider),
                                         .shown = args.shown,
                                         .replace_key = args.replace_key.value_or(false),
                                         .replace_newer = args.replace_newer.value_or(false)};
    return change_share(state, args.instance_id, [&](const std::stop_token& stop) {
        if (args.confirm_embedded) {
            const auto asked = state.asked_to_upload.lock();
            request.agreed_on = (*asked)[args.instance_id];
        }
        const auto report = [&](const Vornick_core::PublishProgress& progress) {
            state.events.emit(event::publish_progress, progress);
        };
        auto result = Vornick_core::publish_pack(state.launcher, request, report, stop);
        std::vector<std::string>& named = request.agreed_on;
        if (!result.new_key && !result.newer) {  // those questions come later
            named = result.embedded;
            named.insert(named.end(), result.personal.begin(), result.personal.end());
        }
        state.asked_to_upload.lock()->insert_or_assign(args.instance_id, named);
        return result;
    });
}

void disconnect_share(AppState& state, const call::DisconnectShare& args) {
    change_share(state, args.instance_id,
                 [&](const std::stop_token&) { Vornick_core::disconnect_share(state.launcher, args.instance_id); });
}

Vornick_core::PackShare relink_share(AppState& state, const call::RelinkShare& args) {
    return change_share(state, args.instance_id, [&](const std::stop_token& stop) {
        return Vornick_core::relink_share(state.launcher, args.instance_id, args.repo_url, stop);
    });
}

void sync_from_shared(AppState& state, const call::SyncFromShared& args) {
    run_operation<ModpackDone>(state, args.instance_id, event::modpack_done,
                               [&state, goes_on = args.go_on.value_or(false)](Operation& operation, ModpackDone&) {
                                   Vornick_core::sync_from_shared(state.launcher, operation.key(),
                                                                  relay(state, event::modpack_progress),
                                                                  operation.stop_token(), goes_on);
                               });
}

Vornick_core::SharePackParams share_params(AppState& state, const call::ShareParams& args) {
    const auto share = state.launcher.instances.get(args.instance_id).share;
    return share ? share->params : Vornick_core::SharePackParams();
}

void set_share_params(AppState& state, const call::SetShareParams& args) {
    state.launcher.instances.change(args.instance_id, [&](Vornick_core::Instance& instance) {
        if (instance.share) instance.share->params = args.params;
    });
}

bool share_pending_changes(AppState& state, const call::SharePendingChanges& args) {
    if (!state.operations.under_way("publish:" + args.instance_id))
        confirm_publication(state.launcher, args.instance_id, state.background.quitting());
    return has_unpublished_changes(state.launcher, args.instance_id, state.background.quitting());
}

std::vector<Vornick_core::ShareDiffEntry> share_diff(AppState& state, const call::ShareDiff& args) {
    return unpublished_changes(state.launcher, args.instance_id, state.background.quitting());
}

Vornick_core::ShareRepoInfo share_repo_info(AppState& state, const call::ShareRepoInfo& args) {
    return Vornick_core::share_repo_info(state.launcher, args.instance_id, state.background.quitting());
}

std::string share_link(AppState& state, const call::ShareLink& args) {
    return install_link(describe_published(state.launcher, state.launcher.instances.get(args.instance_id)));
}

std::string write_share_file(AppState& state, const call::WriteShareFile& args) {
    return Vornick_core::write_share_file(state.launcher, args.instance_id).string();
}

}  // namespace

Commands sharing_commands() {
    return {forge_connect,    forge_disconnect, forge_remembered, forge_token_present, publish_pack,
            disconnect_share, relink_share,     sync_from_shared, share_params,        set_share_params,
            share_diff,       share_repo_info,  share_link,       write_share_file,    share_pending_changes};
}

}  // namespace desktop
