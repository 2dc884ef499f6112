#include "tillvane/msa/token.h"

#include "base/json_rows.h"
#include "base/services.h"
#include "tillvane/msa/request.h"

namespace tillvane::msa {
namespace {

std::vector<http::Header> form_of(const MsDeviceCodeGrant& grant) {
    return {{"grant_type", "urn:ietf:params:oauth:grant-type:device_code"},
            {"client_id", grant.client_id},
            {"device_code", grant.device_code}};
}

std::vector<http::Header> form_of(const MsRefreshGrant& grant) {
    return {{"grant_type", "refresh_token"},
            {"client_id", grant.client_id},
            {"scope", "XboxLive.signin offline_access"},
            {"refresh_token", grant.refresh_token}};
}

}  // namespace

json::Fields MsTokenSuccess::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&MsTokenSuccess::token_type>("token_type"),
        json::required<&MsTokenSuccess::expires_in>("expires_in"),
        json::required<&MsTokenSuccess::scope>("scope"),
        json::required<&MsTokenSuccess::access_token>("access_token"),
        json::required<&MsTokenSuccess::refresh_token>("refresh_token"),
    };
    return {"MsTokenSuccess", fields};
}

json::Fields MsAuthError::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&MsAuthError::error>("error"),
        json::if_readable<&MsAuthError::error_description>("error_description"),
    };
    return {"MsAuthError", fields};
}

MsTokenReply request_ms_token(const MsTokenRequest& request, std::stop_token stop) {
    const auto fields = std::visit([](const auto& grant) { return form_of(grant); }, request);
    const auto reply = post_form(base::service("ms-login") + "/consumers/oauth2/v2.0/token", fields, stop);
    if (reply.status == 400) return decode<MsAuthError>(reply);
    if (reply.status != 200) throw AuthError::invalid_status(reply.status);

    auto tokens = decode<MsTokenSuccess>(reply);
    if (tokens.token_type != "Bearer")
        throw AuthError(AuthError::Kind::unknown, "Unexpected token type: " + tokens.token_type);
    if (tokens.scope != "XboxLive.signin")
        throw AuthError(AuthError::Kind::unknown, "Unexpected scope: " + tokens.scope);
    return tokens;
}

}  // namespace tillvane::msa
