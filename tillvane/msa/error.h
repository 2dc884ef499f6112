#pragma once

#include "base/error.h"

#include <string>
#include <string_view>

namespace tillvane::msa {

// Why a Microsoft sign-in or the renewal of a session failed.
class AuthError : public base::Error {
public:
    enum class Kind {
        declined,        // by the user
        timed_out,       // the code expired before the user entered it
        outdated_token,  // Minecraft refuses the access token
        does_not_own_game,
        invalid_status,    // a reply that the step does not expect; see status()
        refresh_rejected,  // Microsoft refuses the refresh token
        unknown,           // refused for the reason in the text
        internal,          // no reply, or one that cannot be read
    };

    explicit AuthError(Kind, const std::string& text = {}, std::string_view code = {});
    static AuthError invalid_status(int status);

    Kind kind() const { return kind_; }
    int status() const { return status_; }
    // The kind's name with its detail in parentheses: RefreshRejected("..."). what() is the plain sentence.
    std::string debug() const;

private:
    Kind kind_;
    int status_ = 0;
    std::string text_;
};

}  // namespace tillvane::msa
