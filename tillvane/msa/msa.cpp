#include "tillvane/msa/msa.h"

#include "base/services.h"
#include "tillvane/msa/login.h"
#include "tillvane/msa/request.h"
#include "tillvane/msa/token.h"

namespace tillvane::msa {

json::Fields MsDeviceAuthSuccess::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&MsDeviceAuthSuccess::device_code>("device_code"),
        json::required<&MsDeviceAuthSuccess::user_code>("user_code"),
        json::required<&MsDeviceAuthSuccess::verification_uri>("verification_uri"),
        json::required<&MsDeviceAuthSuccess::expires_in>("expires_in"),
        json::required<&MsDeviceAuthSuccess::interval>("interval"),
        json::required<&MsDeviceAuthSuccess::message>("message"),
    };
    return {"MsDeviceAuthSuccess", fields};
}

DeviceCodeFlow Auth::request_device_code(std::stop_token stop) const {
    const auto reply = post_form(base::service("ms-login") + "/consumers/oauth2/v2.0/devicecode",
                                 {{"client_id", app_id}, {"scope", "XboxLive.signin offline_access"}}, stop);
    if (reply.status != 200) throw AuthError::invalid_status(reply.status);
    return {app_id, decode<MsDeviceAuthSuccess>(reply)};
}

Account DeviceCodeFlow::wait(std::stop_token stop, const Pause& pause) const {
    constexpr std::chrono::seconds slower(5);  // as RFC 8628 asks
    std::chrono::seconds interval(reply_.interval);
    for (int unanswered = 0;;) {
        pause(interval, stop);
        MsTokenReply reply;
        try {
            reply = request_ms_token(MsDeviceCodeGrant{app_id_, reply_.device_code}, stop);
        } catch (const AuthError& error) {
            const bool may_pass = error.kind() == AuthError::Kind::internal || error.code() == "busy";
            if (!may_pass || ++unanswered == 3) throw;
            interval += slower;
            continue;
        }
        if (const auto* refusal = std::get_if<MsAuthError>(&reply)) {
            if (refusal->error == "authorization_pending") continue;
            if (refusal->error == "slow_down") {
                interval += slower;
                continue;
            }
            if (refusal->error == "authorization_declined") throw AuthError(AuthError::Kind::declined);
            if (refusal->error == "expired_token") throw AuthError(AuthError::Kind::timed_out);
            throw AuthError(AuthError::Kind::unknown, refusal->error_description);
        }
        auto& tokens = std::get<MsTokenSuccess>(reply);
        Account account = request_minecraft_account(tokens.access_token, stop);
        account.app_id = app_id_;
        account.refresh_token = std::move(tokens.refresh_token);
        return account;
    }
}

bool Account::is_fresh() const {
    constexpr std::uint64_t margin = 60 * 60;  // for the game, which cannot renew it
    return valid_until > now_seconds() + margin;
}

void Account::request_refresh(std::stop_token stop, const std::function<void()>& on_traded) {
    auto reply = request_ms_token(MsRefreshGrant{app_id, refresh_token}, stop);
    if (const auto* refusal = std::get_if<MsAuthError>(&reply))
        throw AuthError(AuthError::Kind::refresh_rejected, refusal->error_description);
    auto& tokens = std::get<MsTokenSuccess>(reply);
    refresh_token = std::move(tokens.refresh_token);
    on_traded();
    Account renewed = request_minecraft_account(tokens.access_token, stop);
    access_token = std::move(renewed.access_token);
    username = std::move(renewed.username);
    uuid = std::move(renewed.uuid);
    valid_until = renewed.valid_until;
}

}  // namespace tillvane::msa
