// A service that offers mods, resource packs, shaders, data packs and modpacks. Whoever needs one gets it from the
// core by the name that records carry ("modrinth", "curseforge") and never asks which one it is.
#pragma once

#include "packwiz/error.h"
#include "packwiz/providers/records.h"

#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

namespace packwiz {

struct Search {
    std::string query;
    std::string project_type;  // "mod", "resourcepack", "shader", "datapack" or "modpack"
    SearchFilters filters;
    std::uint32_t offset = 0;  // results to skip
    // What counts where the filters leave it open: those of an instance.
    std::string game_version = {};  // empty: any
    std::optional<std::string> loader = {};
};

struct VersionRef {
    std::string project_id, version_id;

    auto operator<=>(const VersionRef&) const = default;
};

// Functions wait for the network; they may be called by several threads at once. They throw Error and base::Cancelled.
// A limit that the service sets is waited out.
class Provider {
public:
    virtual ~Provider() = default;

    virtual std::vector<SearchHit> search(const Search&) = 0;  // 20 at most
    // Remembered for a day. What cannot be had is empty. With `when_old`, older ones are answered at once, after a call
    // of it: time to ask again without it, behind what the player sees.
    virtual FilterOptions filter_options(const std::string& project_type,
                                         const std::function<void()>& when_old = {}) = 0;

    // A project's versions, the newest first.
    virtual std::vector<ResolvedVersion> list_versions(const std::string& project_id) = 0;
    virtual std::vector<ResolvedVersion> list_versions(const std::string& project_id, const std::string& game_version,
                                                       const std::optional<std::string>& loader) = 0;

    // By project, the newest version that fits, for many installed ones at the price of a few requests; nothing where
    // none fits. Projects are missing that the provider cannot tell so: list_versions() decides about them.
    virtual std::map<std::string, std::optional<ResolvedVersion>> newest_versions(
        std::span<const VersionRef> installed, const std::string& game_version,
        const std::optional<std::string>& loader) = 0;

    // Versions and projects are remembered once they were had. Many cost no more than a few requests: ask for all at
    // once. One answer for each, in their order; nothing for a version that does not exist or has no file.
    virtual std::vector<std::optional<ResolvedVersion>> resolve_versions(std::span<const VersionRef>) = 0;
    std::optional<ResolvedVersion> resolve_version(const VersionRef& version) {
        return std::move(resolve_versions({&version, 1}).front());
    }

    // Names, icons and descriptions are no reason to fail: nothing for a project that cannot be had, whatever the
    // cause. `body` and `author` may be missing.
    virtual std::vector<std::optional<Project>> projects(std::span<const std::string> ids) = 0;
    // One with all that its page shows; nothing when there is none.
    virtual std::optional<Project> project(const std::string& id) = 0;

    // Which versions hold the files with these SHA-512 digests. Unknown ones are left out, and at a provider that
    // cannot tell all.
    virtual std::map<std::string, VersionRef> find_files(const std::vector<std::string>& sha512) = 0;

    // Markdown or HTML; nothing when there is none or it cannot be had.
    virtual std::optional<std::string> changelog(const VersionRef&) = 0;
};

}  // namespace packwiz
