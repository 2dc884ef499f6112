// Where a shared instance and its repository stand.
#pragma once

#include "Vornick-core/launcher.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

// Whether publishing would change anything for the pack's players. Asks no host: cheap enough for every look at the
// instance.
bool has_unpublished_changes(const Launcher&, const std::string& instance_id, const std::stop_token& = {});

struct ShareDiffEntry {
    std::string path;    // in the repository, or "__pack_settings__" for the share's parameters
    std::string status;  // "added", "modified" or "removed" by the next publication

    static json::Fields json_fields();
    bool operator==(const ShareDiffEntry&) const = default;
};
// By path.
std::vector<ShareDiffEntry> unpublished_changes(const Launcher&, const std::string& instance_id,
                                                const std::stop_token& = {});

struct ShareRepoInfo {
    std::uint64_t size_kb = 0;
    std::optional<std::string> pushed_at;
    std::string html_url, default_branch;
    bool is_private = false;
    std::uint64_t stargazers = 0, forks = 0;
    std::uint64_t file_count = 0;

    static json::Fields json_fields();
};
ShareRepoInfo share_repo_info(const Launcher&, const std::string& instance_id, const std::stop_token& = {});

}  // namespace Vornick_core
