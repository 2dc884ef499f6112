/*
 * Connects a shared instance with its Git copy: the share's host, owner, name and branch become
 * the remote that git::with_clone() fetches. The other functions read documents from the clone
 * that the work receives.
 */
#include "Vornick-core/sharing/clone.h"

#include "Vornick-core/sharing/git_host.h"
#include "Vornick-core/sharing/share_files.h"
#include "base/text.h"
#include "base/threads.h"
#include "packwiz/format/pack.h"
#include "packwiz/format/read.h"

namespace Vornick_core {

fs::path share_clone_folder(const Paths& paths, const std::string& instance_id) {
    return paths.instance_dir(instance_id) / "share-repo";
}

void with_share_clone(const Launcher& launcher, const Instance& instance, const std::string& token,
                      const std::stop_token& stop, const std::function<void(git::Clone&)>& work) {
    const PackShare& share = share_of(instance);
    const GitHostApi& api = api_of(share.host);
    const fs::path folder = share_clone_folder(launcher.paths, instance.id);
    // Held until the work has returned, since a Clone clears away lock files and must have the
    // folder to itself. The stop token is passed along for the wait.
    const base::Turn turn(folder.string(), stop);
    const std::string url = api.web_url(share.repo_owner, share.repo_name) + ".git";
    git::with_clone(folder, {url, api.git_user(), token, share.branch}, stop, work);
}

std::optional<std::string> read_document(const git::Clone& clone, std::string_view path) {
    auto text = clone.read(std::string(path));
    if (text && text->size() > packwiz::longest_document) throw ModpackError(std::string(path) + " is too long");
    return text;
}

std::string version_in(const git::Clone& clone) {
    // Only a pack that cannot be understood counts as having no version; errors of the clone
    // itself go on to the caller.
    try {
        if (const auto pack = clone.read("pack.toml"))
            return std::string(base::trim(packwiz::model::read_pack(*pack).version));
    } catch (const packwiz::Error&) {}
    return "";
}

}  // namespace Vornick_core
