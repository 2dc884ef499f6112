// The core as the commands reach it. One object lives as long as the process; all threads use it by reference.
#pragma once

#include "Vornick-core/accounts/accounts.h"
#include "Vornick-core/instance_manager.h"
#include "Vornick-core/paths.h"
#include "Vornick-core/settings.h"
#include "base/changes.h"
#include "packwiz/providers/line.h"
#include "packwiz/providers/provider.h"
#include "packwiz/source.h"
#include "packwiz/sync/installer.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace Vornick_core {

class Launcher {
public:
    Launcher(const fs::path& root) : paths(root), instances(paths), accounts(paths) {}

    const Paths paths;
    InstanceManager instances;
    Accounts accounts;

    LauncherSettings settings() const;  // without a file the defaults
    // The CurseForge key in the clear, and no tokens of Git hosts. Waits for nobody: a key that the keyring does not
    // give away at once is left out.
    LauncherSettings settings_for_page() const;
    // Changes and saves the settings as they are now; a damaged file is set aside. `edit` is short and calls nothing of
    // this class.
    void change_settings(const std::function<void(LauncherSettings&)>& edit);
    // Saves what the page changed and returns all. It knows no tokens of Git hosts: the stored ones stay.
    LauncherSettings save_settings(const json::Changes<LauncherSettings>&);

    // A token given for this run only.
    std::optional<std::string> session_git_token(GitHost) const;
    void set_session_git_token(GitHost, std::optional<std::string> token);

    std::string cf_key() const;                 // for CurseForge: the user's own key, else the deployment's
    packwiz::Installer pack_installer() const;  // as the settings have it

    // Where content comes from, for one operation.
    std::unique_ptr<packwiz::Provider> provider(packwiz::Source, packwiz::Urgency = packwiz::Urgency::waiting,
                                                std::stop_token = {}) const;

    // Of replies and images.
    std::uint64_t cache_size() const;
    std::uint64_t clear_cache() const;  // returns what is left

private:
    mutable std::mutex tokens_lock_;
    std::map<GitHost, std::string> session_tokens_;
};

}  // namespace Vornick_core
