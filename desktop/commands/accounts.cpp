#include "desktop/calls/accounts.h"
#include "base/secrets.h"
#include "desktop/app_state.h"
#include "desktop/commands/all.h"
#include "desktop/window/main_thread.h"
#include "desktop/window/sign_in_window.h"

namespace desktop {

namespace {

using Vornick_core::AccountStore;

AccountStore get_accounts(AppState& state, const call::GetAccounts&) { return state.launcher.accounts.list(); }

AccountStore select_account(AppState& state, const call::SelectAccount& args) {
    return state.launcher.accounts.select(args.id);
}

AccountStore add_offline_account(AppState& state, const call::AddOfflineAccount& args) {
    return state.launcher.accounts.add_offline(args.username);
}

AccountStore remove_account(AppState& state, const call::RemoveAccount& args) {
    return state.launcher.accounts.remove(args.id);
}

Vornick_core::AccountStatus account_status(AppState& state, const call::AccountStatus& args) {
    return state.launcher.accounts.status(args.id);
}

void start_microsoft_login(AppState& state, const call::StartMicrosoftLogin&) {
    state.side_by_side.post(base::prepare_keyring);
    state.sign_in.start([&events = state.events](const Vornick_core::AuthEvent& happened) {
        if (const auto* code = std::get_if<Vornick_core::SignInCode>(&happened))
            on_main_thread([code = *code] { open_sign_in_window(code.verification_uri, code.user_code); });
        else on_main_thread(close_sign_in_window);
        events.emit(event::auth_microsoft, happened);
    });
}

void clear_ms_login_cookies(Window&, const call::ClearMsLoginCookies&, Answer<void> answer) {
    forget_sign_ins([answer](const std::string& failure) { failure.empty() ? answer() : answer.fail(failure); });
}

}  // namespace

Commands account_commands() {
    return {get_accounts,   select_account,        add_offline_account,   remove_account,
            account_status, start_microsoft_login, clear_ms_login_cookies};
}

}  // namespace desktop
