#include "Vornick-core/accounts/player.h"

#include "Vornick-core/error.h"
#include "base/secrets.h"
#include "base/text.h"
#include "base/uuid.h"

namespace Vornick_core {
namespace {

constexpr std::size_t longest_name = 16;  // that the game takes

const Account& choose_account(const AccountStore& store, const Instance& instance) {
    for (const auto& id : {instance.account_override, store.selected})
        if (const Account* account = id ? store.find(*id) : nullptr) return *account;
    if (store.accounts.empty()) throw NoAccount();
    return store.accounts.front();
}

}  // namespace

tillvane::moj::Player find_player(Accounts& accounts, const Instance& instance, std::stop_token stop) {
    const AccountStore store = accounts.list();
    const Account& account = choose_account(store, instance);
    if (account.kind == AccountKind::offline) {
        const std::string name(base::first_bytes(account.username, longest_name));
        return {.uuid = offline_uuid(name), .name = name};
    }
    const auto uuid = base::parse_uuid(account.uuid);
    if (!uuid) throw AuthError("invalid account uuid: " + account.uuid);
    base::ask_owner_again();
    const tillvane::msa::Account session = accounts.refreshed_session(*uuid, stop);
    return {session.uuid, session.username, session.access_token, "msa", session.xuid};
}

}  // namespace Vornick_core
