#pragma once

#include "Vornick-core/accounts/accounts.h"
#include "Vornick-core/instance.h"
#include "tillvane/moj/installer.h"

#include <stop_token>

namespace Vornick_core {

// Who plays an instance: the account it names, else the selected one. A Microsoft session is renewed first.
// Throws NoAccount, SignInNeeded, AuthError and base::Cancelled.
tillvane::moj::Player find_player(Accounts&, const Instance&, std::stop_token);

}  // namespace Vornick_core
