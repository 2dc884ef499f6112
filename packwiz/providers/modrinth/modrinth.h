#pragma once

#include "packwiz/providers/access.h"
#include "packwiz/providers/modrinth/api.h"

#include <map>

namespace packwiz::modrinth {

class Modrinth final : public Provider {
public:
    explicit Modrinth(Access);

    std::vector<SearchHit> search(const Search&) override;
    FilterOptions filter_options(const std::string& project_type, const std::function<void()>& when_old = {}) override;
    std::vector<ResolvedVersion> list_versions(const std::string& project_id) override;
    std::vector<ResolvedVersion> list_versions(const std::string& project_id, const std::string& game_version,
                                               const std::optional<std::string>& loader) override;
    std::map<std::string, std::optional<ResolvedVersion>> newest_versions(
        std::span<const VersionRef> installed, const std::string& game_version,
        const std::optional<std::string>& loader) override;
    std::vector<std::optional<ResolvedVersion>> resolve_versions(std::span<const VersionRef>) override;
    std::vector<std::optional<Project>> projects(std::span<const std::string> ids) override;
    std::optional<Project> project(const std::string& id) override;
    std::map<std::string, VersionRef> find_files(const std::vector<std::string>& sha512) override;
    std::optional<std::string> changelog(const VersionRef&) override;

private:
    template <class T>
    T ask(const std::string& what, const ApiRequest&) const;
    template <class T>
    std::optional<T> ask_kindly(const ApiRequest&) const;  // nothing when it fails

    // `failure` gets the last one; the projects that it concerns are missing.
    std::vector<std::optional<ModrinthProject>> look_up(std::span<const std::string> ids, std::exception_ptr& failure);
    std::string author(const ModrinthProject&);

    const Access access_;
    const ReplyCache cache_;
};

// Which projects a search is about, in Modrinth's form: a list of conditions that all hold, each a list of
// alternatives.
std::string build_search_facets(const Search&);

}  // namespace packwiz::modrinth
