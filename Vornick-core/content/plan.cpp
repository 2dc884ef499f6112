#include "Vornick-core/content/plan.h"

#include "base/text.h"
#include "packwiz/format/name_without_version.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/signs.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include <fmt/format.h>

namespace Vornick_core {

using packwiz::Project;
using packwiz::ResolvedVersion;

namespace {

constexpr int deepest = 5;  // levels of dependencies that are followed

packwiz::Error without(const std::optional<Project>& dependency, const std::string& id, const packwiz::Error& error) {
    return packwiz::Error(fmt::format("{} is required and could not be installed: {}",
                                      dependency ? dependency->title : id, error.what()));
}

packwiz::Error none_fits(const std::string& type, const Fit& fit) {
    return packwiz::Error(
        fmt::format("No {} version for Minecraft {}{}", type, fit.game_version, fit.loader ? " / " + *fit.loader : ""));
}

}  // namespace

Plan::Plan(const Launcher& launcher, const std::string& instance_id, WantedContent wanted, const std::stop_token& stop,
           const std::optional<ResolvedVersion>& version, const std::optional<ResolvedVersion>& installed)
    : launcher_(launcher), instance_id_(instance_id), wanted_(std::move(wanted)), stop_(stop),
      provider_(launcher.provider(wanted_.source, packwiz::Urgency::waiting, stop)),
      records_(content_records(launcher, instance_id)) {
    records_.drop_missing(packwiz::ContentFolder(launcher.paths.instance_game_dir(instance_id), stop));
    check_lock(launcher, instance_id, records_, {wanted_.source, wanted_.project_id});
    seen_.insert(wanted_.project_id);
    if (installed)  // the player has these, or plays without them
        for (const packwiz::VersionDep& dependency : installed->dependencies)
            if (dependency.required && dependency.project_id) seen_.insert(*dependency.project_id);
    all_.push_back(version ? FoundContent{wanted_.source, wanted_.project_id, wanted_.project_type, *version}
                           : find_chosen());
    add_required_by(ResolvedVersion(all_.front().version), 1);

    std::vector<std::string> ids;
    for (const FoundContent& found : all_) ids.push_back(found.project_id);
    projects_ = provider_->projects(ids);
    for (std::size_t i = 0; i < all_.size(); ++i)
        records_.check_path(all_[i].path(), {wanted_.source, ids[i]}, projects_[i] ? projects_[i]->title : ids[i]);
}

std::vector<NewContent> Plan::fetch(NewContent::As chosen) const {
    std::vector<std::size_t> positions(all_.size());
    std::iota(positions.begin(), positions.end(), 0);
    const auto fetch_one = [&](std::size_t i, const std::stop_token& stop) {
        const auto as = i == 0 ? chosen : NewContent::As::dependency;
        try {
            return fetch_content(launcher_, instance_id_, all_[i], projects_[i], wanted_.manual_files, as, stop);
        } catch (const packwiz::Error& error) {
            if (i == 0) throw;
            throw without(projects_[i], all_[i].project_id, error);
        }
    };
    return packwiz::parallel_run(positions, launcher_.pack_installer().workers, stop_, fetch_one);
}

std::vector<BlockedMod> Plan::blocked() const {
    std::vector<BlockedMod> files;
    for (std::size_t i = 0; i < all_.size(); ++i)
        if (auto file = blocked_file(all_[i], projects_[i])) files.push_back(*std::move(file));
    return files;
}

std::vector<ResolvedVersion> Plan::find(const std::string& project_id, const Fit& fit,
                                        const std::optional<std::string>& version_id) const {
    if (!version_id) return provider_->list_versions(project_id, fit.game_version, fit.loader);
    auto version = provider_->resolve_version({project_id, *version_id});
    if (!version) throw packwiz::Error("Version not found");
    return {*std::move(version)};
}

FoundContent Plan::find_chosen() const {
    const Fit fit = fit_for(launcher_, instance_id_, wanted_.project_type);
    std::vector<ResolvedVersion> versions = find(wanted_.project_id, fit, wanted_.version_id);
    if (versions.empty()) throw none_fits(wanted_.project_type, fit);
    return {wanted_.source, wanted_.project_id, wanted_.project_type, std::move(versions.front())};
}

void Plan::add_required_by(const ResolvedVersion& version, int level) {
    if (level > deepest) return;
    for (const packwiz::VersionDep& dependency : version.dependencies) {
        if (!dependency.required || !dependency.project_id || !seen_.insert(*dependency.project_id).second) continue;
        const ProjectRef project{wanted_.source, *dependency.project_id};
        if (records_.pack_has(project) || records_.has_own(project) || is_there_from_other_provider(project.id))
            continue;
        std::optional<FoundContent> found = find_dependency(project.id, dependency.version_id);
        if (!found || records_.pack_lists(found->path())) continue;  // from another provider
        const ResolvedVersion further = found->version;
        all_.push_back(*std::move(found));
        add_required_by(further, level + 1);
    }
}

bool Plan::is_there_from_other_provider(const std::string& id) {
    if (!other_titles_) other_titles_ = titles_of_other_provider();
    if (other_titles_->empty()) return false;
    const auto project = std::move(provider_->projects({&id, 1}).front());
    return project && other_titles_->contains(base::lower(project->title));
}

// Records of packs may have no more than the names of files.
std::set<std::string> Plan::titles_of_other_provider() const {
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

std::optional<FoundContent> Plan::find_dependency(const std::string& id,
                                                  const std::optional<std::string>& version_id) const {
    const Fit fit = fit_for(launcher_, instance_id_, "mod");
    const auto is_for_loader = [&](const ResolvedVersion& version) {
        const auto lists = [&](const std::string& loader) { return std::ranges::count(version.loaders, loader) > 0; };
        return !fit.loader || version.loaders.empty() || lists(*fit.loader) ||
               (fit.loader == "quilt" && lists("fabric")) ||
               (fit.loader == "neoforge" && fit.game_version == "1.20.1" && lists("forge"));  // its first one
    };
    try {
        std::vector<ResolvedVersion> versions = find(id, fit, version_id);
        if (version_id && !is_for_loader(versions.front())) versions = find(id, fit, {});
        const bool fits = !versions.empty();
        if (!fits) versions = provider_->list_versions(id);
        if (versions.empty()) throw none_fits("mod", fit);
        // A file for several loaders names the libraries of each.
        const bool is_for_others = !fits && std::ranges::none_of(versions, is_for_loader);
        if (is_for_others || is_there_by_hand(versions.front().filename)) return {};
        if (!fits) throw none_fits("mod", fit);
        return FoundContent{wanted_.source, id, "mod", std::move(versions.front())};
    } catch (const packwiz::Error& error) {
        throw without(std::move(provider_->projects({&id, 1}).front()), id, error);
    }
}

// By its file's name, or by what the mod in it calls itself.
bool Plan::is_there_by_hand(const std::string& filename) const {
    const std::string name = packwiz::name_without_version(filename);
    const fs::path game_folder = launcher_.paths.instance_game_dir(instance_id_);
    return std::ranges::any_of(list_mods(launcher_, instance_id_), [&](const InstalledMod& mod) {
        return mod.category == "mods" && mod.enabled && !mod.provider() &&
               (packwiz::name_without_version(mod.filename) == name ||
                std::ranges::count(packwiz::signs_in(game_folder / mod.path), name));
    });
}

}  // namespace Vornick_core
