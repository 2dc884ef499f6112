#pragma once

#include "base/json.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <vector>

namespace tillvane::msa {

// A player signed in with Microsoft.
struct Account {
    std::string app_id;         // the application that the tokens were issued to
    std::string refresh_token;  // Microsoft's
    std::string access_token;   // Minecraft's
    std::string uuid;           // the player's; lower case with hyphens
    std::string username;
    std::string xuid;
    std::uint64_t valid_until = 0;  // when Minecraft's token ends, in seconds since 1970; 0 in older records
    static json::Fields json_fields();

    // Whether Minecraft's token can be used for some time yet, going by the clock alone.
    bool is_fresh() const;

    // Trades the refresh token, which is good for one use, for new tokens and the player's current name. The new one
    // comes first and is worth saving at once: `on_traded` is called. Throws AuthError and base::Cancelled; all else is
    // then as it was.
    void request_refresh(
        std::stop_token = {}, const std::function<void()>& on_traded = [] {});

    bool operator==(const Account&) const = default;
};

struct DatabaseCorrupted : std::runtime_error {
    DatabaseCorrupted() : std::runtime_error("the file of Microsoft accounts cannot be understood") {}
};

// The file that keeps the tokens between runs, encrypted and readable by its owner alone. May be used from
// several threads. All throw base::FileError.
class Database {
public:
    explicit Database(std::filesystem::path file) : file_(std::move(file)) {}

    // May wait for the keyring's owner. Throws DatabaseCorrupted and base::Cancelled.
    std::optional<Account> load_from_uuid(const std::string& uuid, const std::stop_token& = {}) const;
    // Without those whose tokens cannot be read, or not without the keyring's owner. Throws DatabaseCorrupted.
    std::vector<Account> load_all() const;

    // Adds the account or takes the place of its older entry. A file that cannot be understood is set aside.
    void store(const Account&);
    // Writes renewed tokens over the entry that still holds `old_refresh_token`. An account that was removed or
    // signed in anew in the meantime stays as it is.
    void renew(const Account&, const std::string& old_refresh_token);
    void remove_by_uuid(const std::string& uuid);

private:
    std::vector<Account> load_stored() const;
    void change(const std::function<void(std::vector<Account>&)>& edit, bool replace_damaged);

    std::filesystem::path file_;
};

}  // namespace tillvane::msa
