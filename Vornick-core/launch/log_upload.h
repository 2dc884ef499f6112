#pragma once

#include "Vornick-core/accounts/accounts.h"
#include "Vornick-core/paths.h"

#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// Where the log-paste service shows a log.
struct LogUpload {
    std::string id;
    std::string url;
    std::string raw;
    bool shortened = false;  // only its end: the whole log is too long for the service
    static json::Fields json_fields();
};

// Sends the log, or as much of its end as the service takes, without session tokens. Throws CoreError.
LogUpload upload_log(const fs::path& log, const Accounts&, std::stop_token = {});

std::vector<std::string_view> find_tokens(std::string_view text);  // for access to Minecraft, older ones too

// The log with every access token, and each of `secrets`, replaced by stars.
std::string mask_tokens(std::string_view log, const std::vector<std::string>& secrets);

}  // namespace Vornick_core
