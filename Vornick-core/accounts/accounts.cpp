#include "Vornick-core/accounts/accounts.h"

#include "Vornick-core/error.h"
#include "base/digest.h"
#include "base/file.h"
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

std::string offline_uuid(std::string_view name) {
    std::string digits = base::hex_digest(base::DigestKind::md5, "OfflinePlayer:" + std::string(name));
    digits[12] = '3';  // version 3: made from a name
    digits[16] = "89ab"[std::stoi(digits.substr(16, 1), nullptr, 16) & 3];
    return *base::parse_uuid(digits);
}

Accounts::Accounts(const Paths& paths) : file_(paths.accounts_file()), sessions_(paths.msa_db_file()) {}

AccountStore Accounts::list() const {
    const std::lock_guard lock(mutex_);
    return read();
}

AccountStore Accounts::select(const std::string& id) {
    const std::lock_guard lock(mutex_);
    AccountStore store = read();
    if (!store.find(id)) return store;
    store.selected = id;
    write(store);
    return store;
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
    const std::lock_guard lock(mutex_);
    AccountStore store;
    try {
        store = read();
    } catch (const SerializationError&) {
        with_io_errors([&] { base::set_aside(file_); });
    }
    store.upsert(std::move(account));
    write(store);
    return store;
}

AccountStore Accounts::remove(const std::string& id) {
    const std::lock_guard lock(mutex_);
    AccountStore store = read();
    if (const Account* account = store.find(id); account && account->kind == AccountKind::microsoft) {
        try {
            if (const auto uuid = base::parse_uuid(account->uuid)) sessions_.remove_by_uuid(*uuid);
        } catch (const std::exception&) {
            // The player leaves the list all the same.
        }
    }
    std::erase_if(store.accounts, [&](const Account& account) { return account.id == id; });
    if (store.selected == id) {
        store.selected.reset();
        if (!store.accounts.empty()) store.selected = store.accounts.front().id;
    }
    write(store);
    return store;
}

AccountStore Accounts::read() const {
    const auto text = with_io_errors([&] { return base::read_file_if_present(file_); });
    if (!text) return {};
    AccountStore store;
    try {
        store = json::from_text<AccountStore>(*text);
    } catch (const json::Error& error) { throw SerializationError(file_.string(), error.what()); }
    for (Account& account : store.accounts) {
        if (account.kind != AccountKind::offline || !account.uuid.empty()) continue;
        account.uuid = offline_uuid(account.username);
        if (account.id.empty()) account.id = account.uuid;
    }
    return store;
}

void Accounts::write(const AccountStore& store) const {
    with_io_errors([&] {
        base::create_folders(file_.parent_path());
        base::replace_file(file_, json::to_text(store, true), 0600);
    });
}

}  // namespace Vornick_core
