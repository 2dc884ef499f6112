// The player's access tokens for Git hosts. A token given for this run only comes before a remembered one.
#pragma once

#include "Vornick-core/launcher.h"

#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace Vornick_core {

GitHost parse_git_host(const std::string&);  // "github" or "gitlab" in any case; throws std::runtime_error

std::optional<std::string> remembered_git_token(const Launcher&, GitHost);
std::optional<std::string> git_token(const Launcher&, GitHost);
std::string need_git_token(const Launcher&, GitHost);  // throws AuthError when there is none

// Asks the host whose token it is before it is kept, and answers the account's name.
std::string connect_git_host(Launcher&, GitHost, std::string_view token, bool remember, const std::stop_token& = {});
void disconnect_git_host(Launcher&, GitHost);

}  // namespace Vornick_core
