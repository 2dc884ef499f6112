#pragma once

#include "tillvane/msa/account.h"
#include "tillvane/msa/error.h"

#include <cstdint>
#include <stop_token>
#include <string>

namespace tillvane::msa {

struct MinecraftProfile {
    std::string id;  // a uuid, lower case with hyphens
    std::string name;
    static json::Fields json_fields();
};

std::uint64_t now_seconds();  // since 1970

// From Microsoft's access token to a player: Xbox Live, XSTS, Minecraft, profile. The account's app id and refresh
// token stay empty. Throws AuthError.
Account request_minecraft_account(const std::string& ms_access_token, std::stop_token = {});

MinecraftProfile request_minecraft_profile(const std::string& access_token, std::stop_token = {});

// What Minecraft's access token says about its owner. The signature is not checked: the token comes from its maker.
struct InvalidToken : std::runtime_error {
    using runtime_error::runtime_error;
};
struct ExpiredToken : InvalidToken {
    ExpiredToken() : InvalidToken("the access token has expired") {}
};
std::string xuid_of(const std::string& access_token, std::int64_t now_seconds);  // throws InvalidToken

}  // namespace tillvane::msa
