#include "tillvane/msa/account.h"

#include "base/record_file.h"
#include "base/secrets.h"
#include "base/uuid.h"

#include <algorithm>

namespace tillvane::msa {
namespace {

struct DatabaseData {
    std::vector<Account> accounts;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&DatabaseData::accounts>("accounts")};
        return {"DatabaseData", fields};
    }
    void complete() {
        for (Account& account : accounts) {
            const auto uuid = base::parse_uuid(account.uuid);
            if (!uuid) throw json::Error("invalid uuid");
            account.uuid = *uuid;
        }
    }
};

template <class Action>
auto with_database_errors(Action&& action) {
    try {
        return action();
    } catch (const base::DamagedRecord&) { throw DatabaseCorrupted(); }
}

void protect(std::string& token) {
    if (!base::is_protected(token)) token = base::protect(token);
}

// False when a token cannot be read here, as on another computer.
bool reveal(Account& account, base::Keyring keyring, const std::stop_token& stop = {}) {
    const auto refresh_token = base::reveal(account.refresh_token, keyring, stop),
               access_token = base::reveal(account.access_token, keyring, stop);
    if (!refresh_token || !access_token) return false;
    account.refresh_token = *refresh_token;
    account.access_token = *access_token;
    return true;
}

auto find(std::vector<Account>& accounts, const std::string& uuid) {
    return std::ranges::find(accounts, uuid, &Account::uuid);
}

}  // namespace

json::Fields Account::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Account::app_id>("app_id"),
        json::required<&Account::refresh_token>("refresh_token"),
        json::required<&Account::access_token>("access_token"),
        json::required<&Account::uuid>("uuid"),
        json::required<&Account::username>("username"),
        json::required<&Account::xuid>("xuid"),
        json::optional<&Account::valid_until>("valid_until"),
    };
    return {"DatabaseDataAccount", fields};
}

std::vector<Account> Database::load_stored() const {
    return with_database_errors([&] { return base::read_record<DatabaseData>(file_).accounts; });
}

std::vector<Account> Database::load_all() const {
    auto accounts = load_stored();
    std::erase_if(accounts, [](Account& account) { return !reveal(account, base::Keyring::at_hand); });
    return accounts;
}

std::optional<Account> Database::load_from_uuid(const std::string& uuid, const std::stop_token& stop) const {
    auto accounts = load_stored();
    const auto found = find(accounts, uuid);
    if (found == accounts.end()) return std::nullopt;
    if (!reveal(*found, base::Keyring::ask_owner, stop)) throw DatabaseCorrupted();
    return std::move(*found);
}

void Database::store(const Account& account) {
    const auto add = [&](std::vector<Account>& accounts) {
        const auto found = find(accounts, account.uuid);
        if (found == accounts.end()) accounts.push_back(account);
        else *found = account;
    };
    change(add, true);
}

void Database::renew(const Account& account, const std::string& old_refresh_token) {
    const auto replace = [&](std::vector<Account>& accounts) {
        const auto found = find(accounts, account.uuid);
        if (found != accounts.end() && base::reveal(found->refresh_token, base::Keyring::at_hand) == old_refresh_token)
            *found = account;
    };
    change(replace, false);
}

void Database::remove_by_uuid(const std::string& uuid) {
    change(
        [&](std::vector<Account>& accounts) {
            std::erase_if(accounts, [&](const Account& a) { return a.uuid == uuid; });
        },
        false);
}

void Database::change(const std::function<void(std::vector<Account>&)>& edit, bool replace_damaged) {
    const auto edit_and_protect = [&](DatabaseData& data) {
        edit(data.accounts);
        for (Account& account : data.accounts) {
            protect(account.refresh_token);
            protect(account.access_token);
        }
    };
    with_database_errors([&] {
        base::change_record<DatabaseData>(file_, edit_and_protect, {.replace_damaged = replace_damaged, .mode = 0600});
    });
}

}  // namespace tillvane::msa
