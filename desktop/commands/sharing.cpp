#include "desktop/calls/sharing.h"
#include "Vornick-core/packs/signing_key.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"

namespace desktop {
namespace {

using packwiz::unsup::public_key_text, packwiz::unsup::sign_format;

std::string unsup_public_key(AppState& state, const call::UnsupPublicKey& args) {
    return public_key_text(Vornick_core::signing_key(state.launcher.paths, args.instance_id), sign_format(args.format));
}

std::string regenerate_unsup_key(AppState& state, const call::RegenerateUnsupKey& args) {
    return public_key_text(Vornick_core::replace_signing_key(state.launcher.paths, args.instance_id),
                           sign_format(args.format));
}

}  // namespace

Commands sharing_commands() { return {unsup_public_key, regenerate_unsup_key}; }

}  // namespace desktop
