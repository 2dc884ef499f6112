#include "tillvane/msa/login.h"

#include "base/json_rows.h"
#include "base/services.h"
#include "base/uuid.h"
#include "tillvane/msa/request.h"

#include <chrono>

namespace tillvane::msa {
namespace {

struct XblXui {
    std::string uhs;  // the user's hash
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&XblXui::uhs>("uhs")};
        return {"XblXui", fields};
    }
    bool operator==(const XblXui&) const = default;
};

struct XblDisplayClaims {
    std::vector<XblXui> xui;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&XblDisplayClaims::xui>("xui")};
        return {"XblDisplayClaims", fields};
    }
};

struct XblSuccess {
    std::string token;
    XblDisplayClaims display_claims;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&XblSuccess::token>("Token"),
            json::required<&XblSuccess::display_claims>("DisplayClaims"),
        };
        return {"XblSuccess", fields};
    }
};

struct XblError {
    std::uint32_t code = 0;
    std::string message;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&XblError::code>("XErr"),
            json::if_readable<&XblError::message>("Message"),
        };
        return {"XblError", fields};
    }
};

struct MinecraftWithXblSuccess {
    std::string access_token;
    std::string token_type;
    std::uint32_t expires_in = 0;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&MinecraftWithXblSuccess::access_token>("access_token"),
            json::required<&MinecraftWithXblSuccess::token_type>("token_type"),
            json::required<&MinecraftWithXblSuccess::expires_in>("expires_in"),
        };
        return {"MinecraftWithXblSuccess", fields};
    }
};

// Xbox Live usually refuses with a code alone.
std::string reason(const XblError& error) {
    if (!error.message.empty()) return error.message;
    switch (error.code) {
        case 2148916227: return "This account has been banned from Xbox Live.";
        case 2148916229: return "The parental settings of this account do not allow playing online.";
        case 2148916233:
            return "This Microsoft account has no Xbox profile yet. Create one at xbox.com, then sign in again.";
        case 2148916234:
            return "The terms of Xbox Live have not been accepted. Sign in at xbox.com once, then try again.";
        case 2148916235: return "Xbox Live is not available in the country of this account.";
        case 2148916236: return "This account needs an age verification. Sign in at xbox.com, then try again.";
        case 2148916237: return "This account has reached its limit of play time.";
        case 2148916238: return "This is a child's account: an adult must add it to a family before it can sign in.";
        default: return "Xbox Live refused the sign-in with code " + std::to_string(error.code) + ".";
    }
}

XblSuccess request_xbl_user(const std::string& ms_access_token, std::stop_token stop) {
    const auto reply =
        post_json(base::service("xbl-user") + "/user/authenticate",
                  R"({"Properties":{"AuthMethod":"RPS","RpsTicket":)" + json::to_text("d=" + ms_access_token) +
                      R"(,"SiteName":"user.auth.xboxlive.com"},)"
                      R"("RelyingParty":"http://auth.xboxlive.com","TokenType":"JWT"})",
                  stop);
    if (reply.status != 200) throw AuthError::invalid_status(reply.status);
    return decode<XblSuccess>(reply);
}

XblSuccess request_xbl_xsts(const std::string& user_token, std::stop_token stop) {
    const auto reply = post_json(base::service("xbl-xsts") + "/xsts/authorize",
                                 R"({"Properties":{"SandboxId":"RETAIL","UserTokens":[)" + json::to_text(user_token) +
                                     R"(]},"RelyingParty":"rp://api.minecraftservices.com/","TokenType":"JWT"})",
                                 stop);
    if (reply.status == 401) throw AuthError(AuthError::Kind::unknown, reason(decode<XblError>(reply)));
    if (reply.status != 200) throw AuthError::invalid_status(reply.status);
    return decode<XblSuccess>(reply);
}

MinecraftWithXblSuccess request_minecraft_with_xbl(const std::string& user_hash, const std::string& xsts_token,
                                                   std::stop_token stop) {
    const auto reply =
        post_json(base::service("mc-services") + "/authentication/login_with_xbox",
                  R"({"identityToken":)" + json::to_text("XBL3.0 x=" + user_hash + ";" + xsts_token) + "}", stop);
    if (reply.status != 200) throw AuthError::invalid_status(reply.status);
    auto login = decode<MinecraftWithXblSuccess>(reply);
    if (login.token_type != "Bearer")
        throw AuthError(AuthError::Kind::unknown, "Unexpected token type: " + login.token_type);
    return login;
}

std::string xuid_now(const std::string& access_token) {
    try {
        return xuid_of(access_token, static_cast<std::int64_t>(now_seconds()));
    } catch (const ExpiredToken&) {  // though it has only just been made
        throw AuthError(AuthError::Kind::unknown, "The clock of this computer is wrong. Set it, then try again.");
    } catch (const InvalidToken& error) { throw AuthError(AuthError::Kind::internal, error.what()); }
}

}  // namespace

std::uint64_t now_seconds() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return static_cast<std::uint64_t>(std::chrono::duration_cast<std::chrono::seconds>(now).count());
}

json::Fields MinecraftProfile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&MinecraftProfile::id>("id"),
        json::required<&MinecraftProfile::name>("name"),
    };
    return {"MinecraftProfileSuccess", fields};
}

MinecraftProfile request_minecraft_profile(const std::string& access_token, std::stop_token stop) {
    const auto reply = exchange({.url = base::service("mc-services") + "/minecraft/profile",
                                 .secret_headers = {{"Authorization", "Bearer " + access_token}}},
                                stop);
    switch (reply.status) {
        case 200: break;
        case 401: throw AuthError(AuthError::Kind::outdated_token);
        case 403:
            throw AuthError(AuthError::Kind::unknown,
                            "Forbidden access to api.minecraftservices.com, likely because the application lacks "
                            "approval from Mojang, see https://minecraft.wiki/w/Microsoft_authentication.");
        case 404: throw AuthError(AuthError::Kind::does_not_own_game);
        default: throw AuthError::invalid_status(reply.status);
    }
    auto profile = decode<MinecraftProfile>(reply);
    const auto uuid = profile.id.size() == 32 ? base::parse_uuid(profile.id) : std::nullopt;
    if (!uuid) throw AuthError(AuthError::Kind::internal, "the profile's id is not a UUID in the simple format");
    profile.id = *uuid;
    return profile;
}

Account request_minecraft_account(const std::string& ms_access_token, std::stop_token stop) {
    const XblSuccess user = request_xbl_user(ms_access_token, stop);
    const XblSuccess xsts = request_xbl_xsts(user.token, stop);
    const auto& claims = user.display_claims.xui;
    if (claims.empty() || claims != xsts.display_claims.xui)
        throw AuthError(AuthError::Kind::unknown, "Invalid or incoherent display claims.");

    Account account;
    auto login = request_minecraft_with_xbl(claims.front().uhs, xsts.token, stop);
    account.access_token = std::move(login.access_token);
    account.valid_until = now_seconds() + login.expires_in;
    account.xuid = xuid_now(account.access_token);
    const auto profile = request_minecraft_profile(account.access_token, stop);
    account.uuid = profile.id;
    account.username = profile.name;
    return account;
}

}  // namespace tillvane::msa
