#include "Vornick-core/content/fetch.h"
#include "Vornick-core/content/fit.h"
#include "Vornick-core/content/install.h"
#include "Vornick-core/error.h"
#include "packwiz/parallel.h"

#include <algorithm>
#include <map>
#include <memory>
#include <span>
#include <utility>

namespace Vornick_core {
namespace {

std::string project_type(const UserItem& item) {
    if (item.category == "resourcepacks") return "resourcepack";
    return item.category == "shaderpacks" ? "shader" : "mod";
}

// Runs a step that may fail without a word: the item then stays as it is.
template <class Step>
auto try_step(const Step& step) -> std::optional<decltype(step())> {
    try {
        return step();
    } catch (const CoreError&) {
    } catch (const packwiz::Error&) {
    } catch (const base::FileError&) {}
    return std::nullopt;
}

class Update {
public:
    Update(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop)
        : launcher_(launcher), instance_id_(instance_id), stop_(stop),
          modrinth_(launcher.provider("modrinth", packwiz::Urgency::waiting, stop)),
          curseforge_(launcher.provider("curseforge", packwiz::Urgency::waiting, stop)) {}

    std::optional<FoundContent> newer(const UserItem& item) const {
        const ContentIds ids = ids_of(item);
        const std::string type = project_type(item);
        const Fit fit = fit_for(launcher_, instance_id_, type);
        auto versions = provider(ids.provider).list_versions(*ids.project_id, fit.game_version, fit.loader);
        if (versions.empty() || versions.front().version_id == ids.version_id) return std::nullopt;
        return FoundContent{ids.provider, *ids.project_id, type, std::move(versions.front())};
    }

    // All in a few requests; fetch() then finds them remembered.
    void look_up_projects(const std::vector<std::pair<std::string, FoundContent>>& outdated) const {
        std::map<std::string, std::vector<std::string>> ids;
        for (const auto& [name, found] : outdated) ids[found.source].push_back(found.project_id);
        for (const auto& [source, projects] : ids) provider(source).projects(projects);
    }

    NewContent fetch(const FoundContent& found) const {
        const auto project = std::move(provider(found.source).projects({&found.project_id, 1}).front());
        return fetch_content(launcher_, instance_id_, found, project, NewContent::As::update, stop_);
    }

private:
    packwiz::Provider& provider(const std::string& name) const {
        return name == "curseforge" ? *curseforge_ : *modrinth_;
    }

    const Launcher& launcher_;
    const std::string& instance_id_;
    const std::stop_token& stop_;
    const std::unique_ptr<packwiz::Provider> modrinth_, curseforge_;
};

}  // namespace

std::vector<std::string> update_content(const Launcher& launcher, const std::string& instance_id,
                                        const std::optional<std::set<std::string>>& keys, const std::stop_token& stop) {
    ContentRecords records = content_records(launcher, instance_id);
    records.drop_missing(packwiz::ContentFolder(launcher.paths.instance_game_dir(instance_id), stop));
    std::vector<UserItem> items = std::move(records.own);
    std::erase_if(items, [&](const UserItem& item) {
        const ContentIds ids = ids_of(item);
        return !ids.project_id || !ids.version_id || (keys && !keys->contains(ids.provider + ':' + *ids.project_id));
    });
    const Update update(launcher, instance_id, stop);
    const std::size_t workers = launcher.pack_installer().workers;
    std::vector<std::pair<std::string, FoundContent>> outdated;  // with the old names
    auto found = packwiz::parallel_run(items, workers, stop, [&](const UserItem& item, const std::stop_token&) {
        return try_step([&] { return update.newer(item); }).value_or(std::nullopt);
    });
    for (std::size_t i = 0; i < items.size(); ++i)
        if (found[i]) outdated.emplace_back(items[i].name, *std::move(found[i]));

    update.look_up_projects(outdated);

    // A few at a time: each is an open file until it is placed.
    std::vector<std::string> updated;
    for (std::size_t begin = 0; begin < outdated.size(); begin += workers) {
        const std::vector part(
            outdated.begin() + static_cast<std::ptrdiff_t>(begin),
            outdated.begin() + static_cast<std::ptrdiff_t>(std::min(begin + workers, outdated.size())));
        auto fetched = packwiz::parallel_run(part, workers, stop, [&](const auto& one, const std::stop_token&) {
            return try_step([&] { return update.fetch(one.second); });
        });
        for (std::size_t i = 0; i < part.size(); ++i) {
            if (!fetched[i]) continue;
            std::vector<NewContent> one;
            one.push_back(*std::move(fetched[i]));
            const auto placed = try_step([&] { return place(launcher, instance_id, std::move(one)); });
            if (placed && !placed->empty()) updated.push_back(part[i].first);
        }
    }
    return updated;
}

}  // namespace Vornick_core
