#include "tillvane/msa/error.h"

#include "base/http.h"
#include "tillvane/error.h"

namespace tillvane::msa {
namespace {

struct Form {
    const char* name;
    const char* sentence;
    bool has_detail;
    const char* code = "";
};

// In the order of AuthError::Kind.
constexpr Form forms[] = {
    {"Declined", "declined", false, "declined"},
    {"TimedOut", "timed out", false, "sign-in-timed-out"},
    {"OutdatedToken", "outdated token", false},
    {"DoesNotOwnGame", "does not own the game", false, "no-game"},
    {"InvalidStatus", "invalid status: ", true},
    {"RefreshRejected", "refresh token rejected: ", true},
    {"Unknown", "", true},
    {"Internal", "internal: ", true},
};

const Form& form(AuthError::Kind kind) { return forms[static_cast<std::size_t>(kind)]; }

}  // namespace

AuthError::AuthError(Kind kind, const std::string& text, std::string_view code)
    : base::Error(form(kind).sentence + text, code.empty() ? form(kind).code : code), kind_(kind), text_(text) {}

AuthError AuthError::invalid_status(int status) {
    AuthError error(Kind::invalid_status, std::to_string(status), http::refusal_code(status));
    error.status_ = status;
    return error;
}

std::string AuthError::debug() const {
    const Form& f = form(kind_);
    if (!f.has_detail) return f.name;
    return std::string(f.name) + "(" + (kind_ == Kind::invalid_status ? text_ : in_quotes(text_)) + ")";
}

}  // namespace tillvane::msa
