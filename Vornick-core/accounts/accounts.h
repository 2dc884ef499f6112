// The players one can play as. Their list is in "accounts.json"; the tokens of those signed in with Microsoft are in
// "msa_accounts.json" under the same uuid.
#pragma once

#include "Vornick-core/error.h"
#include "Vornick-core/paths.h"
#include "base/json.h"
#include "tillvane/msa/account.h"

#include <condition_variable>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

enum class AccountKind { offline, microsoft };
std::span<const std::string_view> json_names(AccountKind);

struct Account {
    std::string id;
    std::string username;
    std::string uuid;
    AccountKind kind = AccountKind::offline;
    static json::Fields json_fields();
};

struct AccountStore {
    std::vector<Account> accounts;
    std::optional<std::string> selected;  // may name an account that is gone; the first one stands in
    static json::Fields json_fields();
    void complete();  // older lists know offline players by name alone

    const Account* find(std::string_view id) const;
    void upsert(Account);  // and selects it
};

// What the game makes of a player's name when nobody has signed in.
std::string offline_uuid(std::string_view name);

enum class AccountStatus { ok, needs_relogin, offline };
std::span<const std::string_view> json_names(AccountStatus);

// Both files. May be used from several threads.
class Accounts {
public:
    explicit Accounts(const Paths&);

    AccountStore list() const;

    // Each answers the list as it then is.
    AccountStore select(const std::string& id);             // an unknown id changes nothing
    AccountStore add_offline(const std::string& username);  // as the next one, sets aside a damaged list
    AccountStore add_microsoft(const tillvane::msa::Account&);
    AccountStore remove(const std::string& id);

    // The session of a player, renewed with Microsoft unless the stored one still holds. A second call during a renewal
    // shares its outcome, since a refresh token may be good for one use only. Throws SignInNeeded, AuthError or
    // base::Cancelled.
    tillvane::msa::Account refreshed_session(const std::string& uuid, std::stop_token = {});

    // Runs `action` with the Minecraft token of an account. When it throws SessionExpired, the session is renewed and
    // `action` runs once more. Throws AuthError when there is no token to be had.
    template <class Action>
    auto with_token(const std::string& id, Action action) {
        const tillvane::msa::Account session = stored_session(id);
        try {
            return action(session.access_token);
        } catch (const SessionExpired&) {}
        return action(renewed_token(session));
    }

    // Whether the player could start the game; a network that is down speaks for nobody's session being over.
    AccountStatus status(const std::string& id, std::stop_token = {});

    // Those on disk that can be read at once, for keeping them out of what leaves this machine.
    std::vector<std::string> tokens() const;

private:
    struct Renewal;

    AccountStore add(Account);
    void keep_name(const tillvane::msa::Account&);  // players change it
    AccountStore change(const std::function<void(AccountStore&)>& edit, bool replace_damaged);
    tillvane::msa::Account stored_session(const std::string& id) const;
    std::string renewed_token(const tillvane::msa::Account& refused);
    // Without a refresh when another token than the refused one is stored by now. Throws SignInNeeded,
    // tillvane::msa::AuthError and base::Cancelled.
    tillvane::msa::Account renewed(const std::string& uuid, const std::string* refused, const std::stop_token&);
    tillvane::msa::Account renew(const std::string& uuid, const std::string* refused, const std::stop_token&);

    std::filesystem::path file_;
    tillvane::msa::Database sessions_;
    std::mutex renewals_mutex_;
    std::condition_variable_any renewal_ended_;
    std::map<std::string, std::shared_ptr<Renewal>> renewals_;  // those under way, by uuid
};

}  // namespace Vornick_core
