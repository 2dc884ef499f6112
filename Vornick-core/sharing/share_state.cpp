#include "Vornick-core/sharing/share_state.h"

#include "Vornick-core/error.h"
#include "Vornick-core/sharing/clone.h"
#include "Vornick-core/sharing/git_host.h"
#include "Vornick-core/sharing/share_files.h"
#include "Vornick-core/sharing/shared_pack.h"
#include "Vornick-core/sharing/tokens.h"

#include <algorithm>
#include <chrono>

namespace Vornick_core {

json::Fields ShareDiffEntry::json_fields() {
    static constexpr json::Field fields[] = {json::required<&ShareDiffEntry::path>("path"),
                                             json::required<&ShareDiffEntry::status>("status")};
    return {"ShareDiffEntry", fields};
}

json::Fields ShareRepoInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ShareRepoInfo::size_kb>("size_kb"),
        json::required<&ShareRepoInfo::pushed_at>("pushed_at"),
        json::required<&ShareRepoInfo::html_url>("html_url"),
        json::required<&ShareRepoInfo::default_branch>("default_branch"),
        json::required<&ShareRepoInfo::is_private>("private"),
        json::required<&ShareRepoInfo::stargazers>("stargazers"),
        json::required<&ShareRepoInfo::forks>("forks"),
        json::required<&ShareRepoInfo::file_count>("file_count"),
    };
    return {"ShareRepoInfo", fields};
}

namespace {

// As the last publication would have been with the files that are there now.
SharedPack pack_now(const Launcher& launcher, const Instance& instance, const ExportConfig& config,
                    const std::stop_token& stop) {
    const PackShare& share = *instance.share;
    const std::string version = is_set(share.published_version) ? *share.published_version : first_pack_version(config);
    return shared_pack(launcher, instance, shared_content(launcher, instance, config, Purpose::compare, stop), config,
                       version, share.params, stop);
}

bool changed_since(const fs::path& game_folder, base::Instant then) {
    for (const char* name : {"mods", "config", "defaultconfigs", "kubejs", "scripts"}) {
        std::error_code error;
        for (fs::recursive_directory_iterator entry(game_folder / name, error), end; !error && entry != end;
             entry.increment(error)) {
            std::error_code gone;
            const auto time = std::chrono::file_clock::to_sys(entry->last_write_time(gone));
            if (!gone && !entry->is_directory(gone) && time > then) return true;
        }
    }
    return false;
}

}  // namespace

bool has_unpublished_changes(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    if (!instance.share) return false;
    const PackShare& share = *instance.share;
    if (!share.last_published) return true;
    if (const auto config = published_config(launcher, instance); config && share.published_signature)
        return pack_now(launcher, instance, *config, stop).signature != share.published_signature;
    return share.params != share.published_params ||
           changed_since(launcher.paths.instance_game_dir(instance_id), *share.last_published);
}

std::vector<ShareDiffEntry> unpublished_changes(const Launcher& launcher, const std::string& instance_id,
                                                const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    const PackShare& share = share_of(instance);
    const std::string token = need_git_token(launcher, share.host);
    const auto config = published_config(launcher, instance);
    if (!config) throw ModpackError("share config not found");
    const SharedPack pack = pack_now(launcher, instance, *config, stop);

    std::map<std::string, std::string> there;
    with_share_clone(launcher, instance, token, stop, [&](git::Clone& clone) { there = clone.file_ids(); });
    std::erase_if(there, [](const auto& file) { return is_beside_pack(file.first); });
    std::vector<ShareDiffEntry> out;
    for (const packwiz::PackFile& file : pack.files) {
        if (is_beside_pack(file.path)) continue;
        const auto published = there.extract(file.path);
        if (!published) out.push_back({file.path, "added"});
        else if (published.mapped() != git::file_id(file)) out.push_back({file.path, "modified"});
    }
    for (const auto& [path, id] : there) out.push_back({path, "removed"});
    if (share.params != share.published_params) out.push_back({"__pack_settings__", "modified"});
    std::ranges::sort(out, {}, &ShareDiffEntry::path);
    return out;
}

ShareRepoInfo share_repo_info(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Instance instance = launcher.instances.get(instance_id);
    const PackShare& share = share_of(instance);
    const GitHostApi& api = api_of(share.host);
    auto found = api.find(need_git_token(launcher, share.host), share.repo_owner, share.repo_name, stop);
    if (!found) throw HostRefused(std::string(api.label()) + " 404 Not Found: " + share.repo_url);
    return {.size_kb = found->size_kb,
            .pushed_at = std::move(found->pushed_at),
            .html_url = std::move(found->url),
            .default_branch = std::move(found->branch),
            .is_private = found->is_private,
            .stargazers = found->stars,
            .forks = found->forks,
            .file_count = git::count_files(share_clone_folder(launcher.paths, instance_id), share.branch)};
}

}  // namespace Vornick_core
