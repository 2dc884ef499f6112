#include "Vornick-core/sharing/tokens.h"

#include "Vornick-core/error.h"
#include "Vornick-core/sharing/git_host.h"
#include "base/text.h"

#include <algorithm>
#include <stdexcept>

namespace Vornick_core {
namespace {

std::string key_of(GitHost host) { return std::string(json_names(host)[static_cast<std::size_t>(host)]); }

void remember_token(Launcher& launcher, GitHost host, const std::optional<std::string>& token) {
    launcher.change_settings([&](LauncherSettings& settings) {
        if (host == GitHost::github) settings.github_token.reset();
        settings.git_host_tokens.erase(key_of(host));
        if (token) settings.git_host_tokens[key_of(host)] = {*token};
    });
}

}  // namespace

GitHost parse_git_host(const std::string& text) {
    const std::string name = base::ascii_lower(base::trim(text));
    for (const GitHost host : {GitHost::github, GitHost::gitlab})
        if (name == key_of(host)) return host;
    throw std::runtime_error("unknown git provider: " + text);
}

std::optional<std::string> remembered_git_token(const Launcher& launcher, GitHost host) {
    const LauncherSettings settings = launcher.settings();
    const auto entry = settings.git_host_tokens.find(key_of(host));
    std::optional<std::string> token;
    if (entry != settings.git_host_tokens.end()) token = entry->second.text();
    else if (host == GitHost::github && settings.github_token) token = settings.github_token->text();
    if (!is_set(token)) return std::nullopt;
    return std::string(base::trim(*token));
}

std::optional<std::string> git_token(const Launcher& launcher, GitHost host) {
    if (auto token = launcher.session_git_token(host)) return token;
    return remembered_git_token(launcher, host);
}

std::string need_git_token(const Launcher& launcher, GitHost host) {
    if (auto token = git_token(launcher, host)) return *std::move(token);
    throw AuthError("connect a " + std::string(api_of(host).label()) + " account first");
}

std::string connect_git_host(Launcher& launcher, GitHost host, std::string_view given, bool remember,
                             const std::stop_token& stop) {
    const std::string token(base::trim(given));
    // It would end the header that carries it.
    const auto is_visible = [](char c) { return c > ' ' && c < 0x7f; };
    if (token.empty() || !std::ranges::all_of(token, is_visible)) throw AuthError("this is not an access token");
    std::string account = api_of(host).account(token, stop);
    if (remember) remember_token(launcher, host, token);
    launcher.set_session_git_token(host, remember ? std::nullopt : std::optional(token));
    return account;
}

void disconnect_git_host(Launcher& launcher, GitHost host) {
    launcher.set_session_git_token(host, std::nullopt);
    remember_token(launcher, host, std::nullopt);
}

}  // namespace Vornick_core
