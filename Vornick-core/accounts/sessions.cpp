// The Microsoft sessions of the accounts: renewed one at a time for each player.
#include "Vornick-core/accounts/accounts.h"
#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/file.h"
#include "base/secrets.h"
#include "base/threads.h"
#include "base/uuid.h"
#include "tillvane/msa/login.h"

namespace Vornick_core {

namespace msa = tillvane::msa;

struct Accounts::Renewal {
    enum class State { under_way, ended, cancelled } state = State::under_way;
    msa::Account account;
    std::exception_ptr failure;
};

namespace {

using Kind = msa::AuthError::Kind;

// Who only has to unlock their session need not sign in again.
void throw_if_locked() {
    if (base::is_keyring_closed()) throw AuthError("the keyring is locked or does not answer", "keyring");
}

// What signing in again would not change, such as a ban; it would say the same.
void throw_refusal(const msa::AuthError& error) {
    if (error.kind() == Kind::does_not_own_game || error.kind() == Kind::unknown) throw AuthError(error.what());
}

[[noreturn]] void reword(const msa::AuthError& error) {
    throw_refusal(error);
    if (error.kind() == Kind::outdated_token || error.kind() == Kind::refresh_rejected || error.status() == 401 ||
        error.status() == 403)
        throw SignInNeeded("Your Microsoft session has expired — please sign in again.");
    throw AuthError("Couldn't reach Microsoft to refresh your session (" + std::string(error.what()) +
                        "). Check your connection and try again.",
                    error.status() ? error.code() : "offline-microsoft");
}

// Asks Minecraft, which takes few logins in a row but any number of such questions. Without an answer the clock counts:
// somebody waits to play.
bool still_holds(msa::Account& session, const std::stop_token& stop) {
    if (session.valid_until <= msa::now_seconds()) return false;
    const base::TimeLimit limit(std::chrono::seconds(5), stop);
    try {
        session.username = msa::request_minecraft_profile(session.access_token, limit.token()).name;
    } catch (const msa::AuthError& error) {
        if (error.kind() == Kind::outdated_token) return false;
        if (error.kind() == Kind::does_not_own_game) throw;
    } catch (const base::Cancelled&) { base::throw_if_cancelled(stop); }
    return true;
}

}  // namespace

msa::Account Accounts::refreshed_session(const std::string& uuid, std::stop_token stop) {
    try {
        msa::Account session = renewed(uuid, nullptr, stop);
        keep_name(session);
        return session;
    } catch (const msa::AuthError& error) { reword(error); }
}

void Accounts::keep_name(const msa::Account& session) {
    const auto rename = [&](AccountStore& store) {
        for (Account& account : store.accounts)
            if (account.id == session.uuid) account.username = session.username;
    };
    try {
        change(rename, false);
    } catch (const CoreError&) {}  // the next start tries again
}

msa::Account Accounts::stored_session(const std::string& id) const {
    const AccountStore store = list();
    const Account* account = store.find(id);
    if (!account) throw AuthError("account not found");
    if (account->kind != AccountKind::microsoft) throw AuthError("Skins require a Microsoft account");
    const auto uuid = base::parse_uuid(account->uuid);
    if (!uuid) throw AuthError("invalid account uuid: " + account->uuid);
    try {
        if (auto session = sessions_.load_from_uuid(*uuid)) return std::move(*session);
    } catch (const msa::DatabaseCorrupted&) {
        throw_if_locked();
        throw AuthError("Corrupted");
    } catch (const base::FileError& error) { throw AuthError("Io(" + std::string(error.what()) + ")"); }
    throw AuthError("Sign in again");
}

std::string Accounts::renewed_token(const msa::Account& refused) {
    try {
        return renewed(refused.uuid, &refused.access_token, {}).access_token;
    } catch (const msa::AuthError& error) {
        throw_refusal(error);
        throw AuthError("session expired, sign in again (" + error.debug() + ")");
    }
}

msa::Account Accounts::renewed(const std::string& uuid, const std::string* refused, const std::stop_token& stop) {
    std::unique_lock lock(renewals_mutex_);
    const auto result = [](const Renewal& renewal) {
        if (renewal.failure) std::rethrow_exception(renewal.failure);
        return renewal.account;
    };
    while (renewals_.contains(uuid)) {
        const auto renewal = renewals_[uuid];
        renewal_ended_.wait(lock, stop, [&] { return renewal->state != Renewal::State::under_way; });
        base::throw_if_cancelled(stop);
        const bool helps = !refused || renewal->account.access_token != *refused;
        if (renewal->state == Renewal::State::ended && helps) return result(*renewal);
    }

    const auto renewal = renewals_[uuid] = std::make_shared<Renewal>();
    lock.unlock();
    auto state = Renewal::State::ended;
    try {
        renewal->account = renew(uuid, refused, stop);
    } catch (const base::Cancelled&) {
        state = Renewal::State::cancelled;
        renewal->failure = std::current_exception();
    } catch (...) { renewal->failure = std::current_exception(); }
    lock.lock();
    renewal->state = state;
    renewals_.erase(uuid);
    renewal_ended_.notify_all();
    return result(*renewal);
}

msa::Account Accounts::renew(const std::string& uuid, const std::string* refused, const std::stop_token& stop) {
    std::optional<msa::Account> account;
    try {
        account = sessions_.load_from_uuid(uuid, stop);
    } catch (const std::runtime_error&) {
        throw_if_locked();
        throw SignInNeeded("Your saved Microsoft session couldn't be read — please sign in again.");
    }
    if (!account) throw SignInNeeded("Your Microsoft session is no longer saved — please sign in again.");
    const bool fresh = account->is_fresh();
    if (refused ? account->access_token != *refused : fresh && still_holds(*account, stop)) return *account;

    std::string stored_token = account->refresh_token;
    const auto save = [&] {
        try {
            sessions_.renew(*account, stored_token);
            stored_token = account->refresh_token;
        } catch (const std::runtime_error&) {
            // The session is good for now; at worst the next start asks for a new sign-in.
        }
    };
    try {
        account->request_refresh(stop, save);
    } catch (const msa::AuthError&) {
        // Its last hour is better than nothing; a fresh one has just been refused.
        if (refused || fresh || !still_holds(*account, stop)) throw;
        return *account;
    }
    save();
    return *account;
}

std::vector<std::string> Accounts::tokens() const {
    std::vector<std::string> out;
    try {
        for (msa::Account& account : sessions_.load_all()) {
            out.push_back(std::move(account.access_token));
            out.push_back(std::move(account.refresh_token));
        }
    } catch (const msa::DatabaseCorrupted&) {
        // Then no session can come from it either.
    }
    return out;
}

AccountStatus Accounts::status(const std::string& id, std::stop_token stop) {
    try {
        const AccountStore store = list();
        const Account* account = store.find(id);
        if (!account) return AccountStatus::needs_relogin;
        if (account->kind == AccountKind::offline) return AccountStatus::offline;
        const auto uuid = base::parse_uuid(account->uuid);
        if (!uuid) return AccountStatus::needs_relogin;
        refreshed_session(*uuid, stop);
    } catch (const AuthError&) {
        return AccountStatus::ok;  // nothing says that the session is over
    } catch (const CoreError&) { return AccountStatus::needs_relogin; }
    return AccountStatus::ok;
}

}  // namespace Vornick_core
