#include "tillvane/msa/account.h"

#include "base/file.h"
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
};

std::vector<Account> decode(const std::string& text) {
    try {
        auto accounts = json::from_text<DatabaseData>(text).accounts;
        for (Account& account : accounts) {
            const auto uuid = base::parse_uuid(account.uuid);
            if (!uuid) throw DatabaseCorrupted();
            account.uuid = *uuid;
        }
        return accounts;
    } catch (const json::Error&) { throw DatabaseCorrupted(); }
}

std::vector<Account> read(const std::filesystem::path& file) {
    const auto text = base::read_file_if_present(file);
    return text ? decode(*text) : std::vector<Account>{};
}

void protect(std::string& token) {
    if (!base::is_protected(token)) token = base::protect(token);
}

// False when a token cannot be read here, as on another computer. May wait for the owner of the keyring.
bool reveal(Account& account) {
    const auto refresh_token = base::reveal(account.refresh_token), access_token = base::reveal(account.access_token);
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
    };
    return {"DatabaseDataAccount", fields};
}

std::vector<Account> Database::load_stored() const {
    const std::lock_guard lock(mutex_);
    return read(file_);
}

std::vector<Account> Database::load_all() const {
    auto accounts = load_stored();
    std::erase_if(accounts, [](Account& account) { return !reveal(account); });
    return accounts;
}

std::optional<Account> Database::load_from_uuid(const std::string& uuid) const {
    auto accounts = load_stored();
    const auto found = find(accounts, uuid);
    if (found == accounts.end()) return std::nullopt;
    if (!reveal(*found)) throw DatabaseCorrupted();
    return std::move(*found);
}

void Database::store(const Account& account) {
    const std::lock_guard lock(mutex_);
    std::vector<Account> accounts;
    try {
        accounts = read(file_);
    } catch (const DatabaseCorrupted&) { base::set_aside(file_); }
    const auto found = find(accounts, account.uuid);
    if (found == accounts.end()) accounts.push_back(account);
    else *found = account;
    write(accounts);
}

void Database::renew(const Account& account, const std::string& old_refresh_token) {
    const std::lock_guard lock(mutex_);
    auto accounts = read(file_);
    const auto found = find(accounts, account.uuid);
    if (found == accounts.end() || base::reveal(found->refresh_token, base::Keyring::at_hand) != old_refresh_token)
        return;
    *found = account;
    write(accounts);
}

void Database::remove_by_uuid(const std::string& uuid) {
    const std::lock_guard lock(mutex_);
    auto accounts = read(file_);
    const auto found = find(accounts, uuid);
    if (found == accounts.end()) return;
    accounts.erase(found);
    write(accounts);
}

void Database::write(std::vector<Account> accounts) const {
    for (Account& account : accounts) {
        protect(account.refresh_token);
        protect(account.access_token);
    }
    base::create_folders(file_.parent_path());
    base::replace_file(file_, json::to_text(DatabaseData{std::move(accounts)}), 0600);
}

}  // namespace tillvane::msa
