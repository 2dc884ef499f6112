#include "Vornick-core/accounts/accounts.h"

#include "Vornick-core/error.h"
#include "Vornick-core/record_file.h"
#include "base/digest.h"
#include "base/uuid.h"

#include <algorithm>

namespace Vornick_core {

std::span<const std::string_view> json_names(AccountKind) {
    static constexpr std::string_view names[] = {"offline", "microsoft"};
    return names;
}

std::span<const std::string_view> json_names(AccountStatus) {
    static constexpr std::string_view names[] = {"ok", "needs_relogin", "offline"};
    return names;
}

json::Fields Account::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Account::id>("id"),
        json::required<&Account::username>("username"),
        json::optional<&Account::uuid>("uuid"),
        json::required<&Account::kind>("kind"),
    };
    return {"Account", fields};
}

json::Fields AccountStore::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&AccountStore::accounts>("accounts"),
        json::optional<&AccountStore::selected>("selected"),
    };
    return {"AccountStore", fields};
}

const Account* AccountStore::find(std::string_view id) const {
    const auto found = std::ranges::find(accounts, id, &Account::id);
    return found == accounts.end() ? nullptr : &*found;
}

void AccountStore::upsert(Account account) {
    selected = account.id;
    const auto found = std::ranges::find(accounts, account.id, &Account::id);
    if (found == accounts.end()) accounts.push_back(std::move(account));
    else *found = std::move(account);
}

void AccountStore::complete() {
    for (Account& account : accounts) {
        if (account.kind != AccountKind::offline || !account.uuid.empty()) continue;
        account.uuid = offline_uuid(account.username);
        if (account.id.empty()) account.id = account.uuid;
    }
}

std::string offline_uuid(std::string_view name) {
    std::string digits = base::hex_digest(base::DigestKind::md5, "OfflinePlayer:" + std::string(name));
    digits[12] = '3';  // version 3: made from a name
    digits[16] = "89ab"[std::stoi(digits.substr(16, 1), nullptr, 16) & 3];
    return *base::parse_uuid(digits);
}

Accounts::Accounts(const Paths& paths) : file_(paths.accounts_file()), sessions_(paths.msa_db_file()) {}

AccountStore Accounts::list() const { return read_record<AccountStore>(file_); }

AccountStore Accounts::select(const std::string& id) {
    return change(
        [&](AccountStore& store) {
            if (store.find(id)) store.selected = id;
        },
        false);
}

AccountStore Accounts::add_offline(const std::string& username) {
    const std::string uuid = offline_uuid(username);
    return add({uuid, username, uuid, AccountKind::offline});
}

AccountStore Accounts::add_microsoft(const tillvane::msa::Account& session) {
    try {
        sessions_.store(session);
    } catch (const base::FileError& error) { throw AuthError("Io(" + std::string(error.what()) + ")"); }
    return add({session.uuid, session.username, session.uuid, AccountKind::microsoft});
}

AccountStore Accounts::add(Account account) {
    return change([&](AccountStore& store) { store.upsert(std::move(account)); }, true);
}

AccountStore Accounts::remove(const std::string& id) {
    const AccountStore before = list();
    if (const Account* account = before.find(id); account && account->kind == AccountKind::microsoft) {
        try {
            if (const auto uuid = base::parse_uuid(account->uuid)) sessions_.remove_by_uuid(*uuid);
        } catch (const std::exception&) {
            // The player leaves the list all the same.
        }
    }
    const auto forget = [&](AccountStore& store) {
        std::erase_if(store.accounts, [&](const Account& account) { return account.id == id; });
        if (store.selected != id) return;
        if (store.accounts.empty()) store.selected.reset();
        else store.selected = store.accounts.front().id;
    };
    return change(forget, false);
}

AccountStore Accounts::change(const std::function<void(AccountStore&)>& edit, bool replace_damaged) {
    const auto edit_and_answer = [&](AccountStore& store) {
        edit(store);
        return store;
    };
    return change_record<AccountStore>(file_, edit_and_answer, {.replace_damaged = replace_damaged, .mode = 0600});
}

}  // namespace Vornick_core
