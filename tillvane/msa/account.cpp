#include "tillvane/msa/account.h"

#include "base/file.h"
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

std::vector<Account> Database::load_all() const {
    const std::lock_guard lock(mutex_);
    return read(file_);
}

std::optional<Account> Database::load_from_uuid(const std::string& uuid) const {
    auto accounts = load_all();
    const auto found = find(accounts, uuid);
    if (found == accounts.end()) return std::nullopt;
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
    const auto found = std::ranges::find(accounts, old_refresh_token, &Account::refresh_token);
    if (found == accounts.end()) return;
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

void Database::write(const std::vector<Account>& accounts) const {
    base::create_folders(file_.parent_path());
    base::replace_file(file_, json::to_text(DatabaseData{accounts}), 0600);
}

}  // namespace tillvane::msa
