// Signing in with Microsoft by a code that the user enters on a web page.
#pragma once

#include "base/threads.h"
#include "tillvane/msa/account.h"
#include "tillvane/msa/error.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>

namespace tillvane::msa {

// Microsoft's answer to the request for a code.
struct MsDeviceAuthSuccess {
    std::string device_code;
    std::string user_code;
    std::string verification_uri;
    std::uint32_t expires_in = 0;
    std::uint32_t interval = 0;  // seconds between two polls
    std::string message;
    static json::Fields json_fields();
};

// A sign-in that waits for its user: show the code, then wait().
class DeviceCodeFlow {
public:
    DeviceCodeFlow(std::string app_id, MsDeviceAuthSuccess reply)
        : app_id_(std::move(app_id)), reply_(std::move(reply)) {}

    const std::string& user_code() const { return reply_.user_code; }
    const std::string& verification_uri() const { return reply_.verification_uri; }
    const std::string& message() const { return reply_.message; }

    // Returns once the user has signed in. Throws AuthError or base::Cancelled. `pause` is for tests.
    using Pause = std::function<void(std::chrono::seconds, const std::stop_token&)>;
    Account wait(std::stop_token = {}, const Pause& pause = base::sleep) const;

private:
    std::string app_id_;
    MsDeviceAuthSuccess reply_;
};

struct Auth {
    std::string app_id;
    DeviceCodeFlow request_device_code(std::stop_token = {}) const;  // throws AuthError
};

}  // namespace tillvane::msa
