#pragma once

#include "Vornick-core/accounts/accounts.h"

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <variant>

namespace Vornick_core {

// How a Microsoft sign-in goes: nothing but "error", or "code" and then "done" or "error".
struct SignInCode {
    static constexpr std::string_view kind = "code";
    std::string user_code;
    std::string verification_uri;  // where the user enters it
    std::string message;           // Microsoft's instructions
    static json::Fields json_fields();
};
struct SignInDone {
    static constexpr std::string_view kind = "done";
    AccountStore store;
    static json::Fields json_fields();
};
struct SignInFailed {
    static constexpr std::string_view kind = "error";
    std::string message;
    std::optional<std::string> code;  // of the error
    static json::Fields json_fields();
};
using AuthEvent = std::variant<SignInCode, SignInDone, SignInFailed>;
constexpr std::array<std::string_view, 1> json_keys(const AuthEvent&) { return {"phase"}; }

// Signs in one player at a time, on a thread of its own.
class MicrosoftSignIn {
public:
    explicit MicrosoftSignIn(Accounts& accounts) : accounts_(accounts) {}

    // Ends a sign-in that is under way: nothing more is heard of it. `report` is called on the sign-in's thread and
    // must not wait for the one that calls this.
    using Report = std::function<void(const AuthEvent&)>;
    void start(Report report);

private:
    void run(const Report&, const std::stop_token&);
    AccountStore sign_in(const Report&, const std::stop_token&);

    Accounts& accounts_;
    std::jthread thread_;
};

}  // namespace Vornick_core
