#pragma once

#include "base/json.h"

#include <cstdint>
#include <stop_token>
#include <string>
#include <variant>

namespace tillvane::msa {

// Microsoft's tokens, as granted.
struct MsTokenSuccess {
    std::string token_type;
    std::uint32_t expires_in = 0;
    std::string scope;
    std::string access_token;
    std::string refresh_token;
    static json::Fields json_fields();
};

// Microsoft's refusal: `error` is a code that says what to do next.
struct MsAuthError {
    std::string error;
    std::string error_description;
    static json::Fields json_fields();
};

struct MsDeviceCodeGrant {
    std::string client_id;
    std::string device_code;
};
struct MsRefreshGrant {
    std::string client_id;
    std::string refresh_token;
};
using MsTokenRequest = std::variant<MsDeviceCodeGrant, MsRefreshGrant>;
using MsTokenReply = std::variant<MsTokenSuccess, MsAuthError>;

// Asks once. Throws AuthError when there is neither a grant nor a refusal.
MsTokenReply request_ms_token(const MsTokenRequest&, std::stop_token = {});

}  // namespace tillvane::msa
