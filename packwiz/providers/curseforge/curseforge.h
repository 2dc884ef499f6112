#pragma once

#include "packwiz/providers/access.h"
#include "packwiz/providers/curseforge/api.h"

namespace packwiz::curseforge {

// Asks the service itself with a key, and without one the keyless proxy if the deployer named any.
class Curseforge final : public Provider {
public:
    explicit Curseforge(Access);

    std::vector<SearchHit> search(const Search&) override;
    FilterOptions filter_options(const std::string& project_type, const std::function<void()>& when_old = {}) override;
    // 50 at most.
    std::vector<ResolvedVersion> list_versions(const std::string& project_id) override;
    std::vector<ResolvedVersion> list_versions(const std::string& project_id, const std::string& game_version,
                                               const std::optional<std::string>& loader) override;
    std::map<std::string, std::optional<ResolvedVersion>> newest_versions(
        std::span<const VersionRef> installed, const std::string& game_version,
        const std::optional<std::string>& loader) override;
    std::vector<std::optional<ResolvedVersion>> resolve_versions(std::span<const VersionRef>) override;
    std::vector<std::optional<Project>> projects(std::span<const std::string> ids) override;
    std::optional<Project> project(const std::string& id) override;
    std::map<std::string, VersionRef> find_files(const std::vector<std::string>&) override { return {}; }
    std::optional<std::string> changelog(const VersionRef&) override;

private:
    std::string address() const;  // throws Error when there is neither key nor proxy
    template <class T>
    T ask(const ApiRequest&) const;
    template <class T>
    std::optional<T> ask_kindly(const ApiRequest&) const;  // nothing when it fails

    std::vector<ResolvedVersion> files(const std::string& project_id, const std::vector<http::Header>& query);
    // `failure` gets the last one; the projects that it concerns are missing.
    std::vector<std::optional<CurseforgeProject>> look_up(std::span<const std::string> ids,
                                                          std::exception_ptr& failure);

    const Access access_;
    const ReplyCache cache_;
};

}  // namespace packwiz::curseforge
