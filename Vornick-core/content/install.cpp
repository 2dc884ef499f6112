#include "Vornick-core/content/install.h"

#include "Vornick-core/content/arriving.h"
#include "Vornick-core/content/fetch.h"
#include "Vornick-core/content/fit.h"
#include "Vornick-core/error.h"
#include "base/text.h"
#include "packwiz/parallel.h"

#include <algorithm>
#include <utility>

#include <fmt/format.h>

namespace Vornick_core {
namespace {

using packwiz::Project;
using packwiz::ResolvedVersion;

constexpr int deepest = 5;  // levels of dependencies that are followed

packwiz::Error without(const std::optional<Project>& dependency, const std::string& id, const packwiz::Error& error) {
    return packwiz::Error(fmt::format("nothing was installed, because {} is required and failed: {}",
                                      dependency ? dependency->title : id, error.what()));
}

// Finds out what is to be fetched; the chosen project comes first.
class Plan {
public:
    Plan(const Launcher& launcher, const std::string& instance_id, const WantedContent& wanted,
         const std::stop_token& stop)
        : launcher_(launcher), instance_id_(instance_id), wanted_(wanted), stop_(stop),
          provider_(launcher.provider(wanted.source, packwiz::Urgency::waiting, stop)),
          records_(content_records(launcher, instance_id)) {
        records_.drop_missing(packwiz::ContentFolder(launcher.paths.instance_game_dir(instance_id), stop));
        check_lock(launcher, instance_id, records_, {wanted_.source, wanted.project_id});
        seen_.insert(wanted.project_id);
        all_.push_back(find(wanted.project_id, wanted.project_type, wanted.version_id));
        add_required_by(ResolvedVersion(all_.front().version), 1);

        std::vector<std::string> ids;
        for (const FoundContent& found : all_) ids.push_back(found.project_id);
        projects_ = provider_->projects(ids);
        for (std::size_t i = 0; i < all_.size(); ++i)
            records_.check_path(all_[i].path(), {wanted_.source, ids[i]}, projects_[i] ? projects_[i]->title : ids[i]);
    }

    std::size_t size() const { return all_.size(); }
    const std::optional<Project>& project(std::size_t i) const { return projects_[i]; }

    NewContent fetch(std::size_t i, const std::stop_token& stop) const {
        const auto as = i == 0 ? NewContent::As::wanted : NewContent::As::dependency;
        try {
            return fetch_content(launcher_, instance_id_, all_[i], projects_[i], wanted_.manual_files, as, stop);
        } catch (const packwiz::Error& error) {
            if (i == 0) throw;
            throw without(projects_[i], all_[i].project_id, error);
        }
    }

    std::vector<BlockedMod> blocked() const {
        std::vector<BlockedMod> files;
        for (std::size_t i = 0; i < all_.size(); ++i)
            if (auto file = blocked_file(all_[i], projects_[i])) files.push_back(*std::move(file));
        return files;
    }

private:
    FoundContent find(const std::string& project_id, const std::string& type,
                      const std::optional<std::string>& version_id) const {
        FoundContent found{.source = wanted_.source, .project_id = project_id, .project_type = type};
        if (version_id) {
            auto version = provider_->resolve_version({project_id, *version_id});
            if (!version) throw packwiz::Error("Version not found");
            found.version = *std::move(version);
        } else {
            const Fit fit = fit_for(launcher_, instance_id_, type);
            auto versions = provider_->list_versions(project_id, fit.game_version, fit.loader);
            if (versions.empty())
                throw packwiz::Error(fmt::format("No {} version for Minecraft {}{}", type, fit.game_version,
                                                 fit.loader ? " / " + *fit.loader : ""));
            found.version = std::move(versions.front());
        }
        return found;
    }

    void add_required_by(const ResolvedVersion& version, int level) {
        if (level > deepest) return;
        for (const packwiz::VersionDep& dependency : version.dependencies) {
            if (!dependency.required || !dependency.project_id || !seen_.insert(*dependency.project_id).second)
                continue;
            const ProjectRef project{wanted_.source, *dependency.project_id};
            if (records_.pack_has(project) || records_.has_own(project) || is_there_from_other_provider(project.id))
                continue;
            FoundContent found = find_dependency(project.id, dependency.version_id);
            if (records_.pack_lists(found.path())) continue;  // from another provider
            const ResolvedVersion further = found.version;
            all_.push_back(std::move(found));
            add_required_by(further, level + 1);
        }
    }

    bool is_there_from_other_provider(const std::string& id) {
        if (!other_titles_) other_titles_ = titles_of_other_provider();
        if (other_titles_->empty()) return false;
        const auto project = std::move(provider_->projects({&id, 1}).front());
        return project && other_titles_->contains(base::lower(project->title));
    }

    // Records of packs may have no more than the names of files.
    std::set<std::string> titles_of_other_provider() const {
        const packwiz::Source other =
            wanted_.source == packwiz::Source::modrinth ? packwiz::Source::curseforge : packwiz::Source::modrinth;
        std::set<std::string> titles;
        std::vector<std::string> ids;
        const auto add = [&](const auto& item) {
            if (const ContentIds known = ids_of(item); known.provider == other && known.project_id) {
                titles.insert(base::lower(item.name));
                ids.push_back(*known.project_id);
            }
        };
        std::ranges::for_each(records_.own, add);
        std::ranges::for_each(records_.pack, add);
        if (ids.empty()) return titles;
        try {
            for (const auto& project : launcher_.provider(other, packwiz::Urgency::waiting, stop_)->projects(ids))
                if (project) titles.insert(base::lower(project->title));
        } catch (const packwiz::Error&) {}  // without a key for it, for example
        return titles;
    }

    FoundContent find_dependency(const std::string& id, const std::optional<std::string>& version_id) const {
        try {
            return find(id, "mod", version_id);
        } catch (const packwiz::Error& error) {
            throw without(std::move(provider_->projects({&id, 1}).front()), id, error);
        }
    }

    const Launcher& launcher_;
    const std::string& instance_id_;
    const WantedContent& wanted_;
    const std::stop_token& stop_;
    const std::unique_ptr<packwiz::Provider> provider_;
    ContentRecords records_;
    std::optional<std::set<std::string>> other_titles_;  // in lower case; looked up when it matters
    std::set<std::string> seen_;
    std::vector<FoundContent> all_;
    std::vector<std::optional<Project>> projects_;
};

}  // namespace

json::Fields InstallResult::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstallResult::item>("item"),
        json::required<&InstallResult::dependencies>("dependencies"),
    };
    return {"InstallResult", fields};
}

InstallResult install_content(const Launcher& launcher, const std::string& instance_id, const WantedContent& wanted,
                              const std::stop_token& stop) {
    const ArrivingContent arriving(launcher, instance_id);
    return with_io_errors([&] {
        return with_modpack_errors([&] {
            check_instance(launcher, instance_id);
            finish_placement(launcher, instance_id, stop);
            const Plan plan(launcher, instance_id, wanted, stop);
            std::vector<std::size_t> positions(plan.size());
            for (std::size_t i = 0; i < positions.size(); ++i) positions[i] = i;
            std::vector<UserItem> placed =
                place(launcher, instance_id,
                      packwiz::parallel_run(positions, launcher.pack_installer().workers, stop,
                                            [&](std::size_t i, const std::stop_token& s) { return plan.fetch(i, s); }));

            InstallResult result{.item = as_installed(placed.front())};
            if (const auto& project = plan.project(0)) {
                result.item.title = project->title;
                result.item.description = project->description;
                result.item.icon_url = project->icon_url;
            }
            for (std::size_t i = 1; i < placed.size(); ++i) result.dependencies.push_back(std::move(placed[i].name));
            return result;
        });
    });
}

std::vector<BlockedMod> blocked_content(const Launcher& launcher, const std::string& instance_id,
                                        const WantedContent& wanted, const std::stop_token& stop) {
    const ArrivingContent arriving(launcher, instance_id);  // its installation is next
    return with_io_errors([&] {
        return with_modpack_errors([&] {
            check_instance(launcher, instance_id);
            return Plan(launcher, instance_id, wanted, stop).blocked();
        });
    });
}

}  // namespace Vornick_core
