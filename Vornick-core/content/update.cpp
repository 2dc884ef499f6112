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

    NewContent fetch(const FoundContent& found, const ManualFiles& manual_files) const {
        return fetch_content(launcher_, instance_id_, found, project(found), manual_files, NewContent::As::update,
                             stop_);
    }

    std::optional<packwiz::Project> project(const FoundContent& found) const {
        return std::move(provider(found.source).projects({&found.project_id, 1}).front());
    }

    enum class Silence { accept, report };

    // What has a newer version, with the old names. Of single items nobody may know; Silence is when that goes for all.
    std::vector<std::pair<std::string, FoundContent>> outdated(const std::optional<std::set<std::string>>& keys,
                                                               Silence silence) const {
        ContentRecords records = content_records(launcher_, instance_id_);
        records.drop_missing(packwiz::ContentFolder(launcher_.paths.instance_game_dir(instance_id_), stop_));
        std::vector<UserItem> items = std::move(records.own);
        std::erase_if(items, [&](const UserItem& item) {
            const ContentIds ids = ids_of(item);
            return !ids.project_id || !ids.version_id ||
                   (keys && !keys->contains(ids.provider + ':' + *ids.project_id));
        });
        auto found = packwiz::parallel_run(
            items, launcher_.pack_installer().workers, stop_,
            [&](const UserItem& item, const std::stop_token&) { return try_step([&] { return newer(item); }); });
        const bool silent = std::ranges::none_of(found, [](const auto& answer) { return answer.has_value(); });
        if (silent && !items.empty() && silence == Silence::report) newer(items.front());  // throws the reason
        std::vector<std::pair<std::string, FoundContent>> outdated;
        for (std::size_t i = 0; i < items.size(); ++i)
            if (found[i] && *found[i]) outdated.emplace_back(items[i].name, **std::move(found[i]));
        look_up_projects(outdated);
        return outdated;
    }

private:
    std::optional<FoundContent> newer(const UserItem& item) const {
        const ContentIds ids = ids_of(item);
        const std::string type = project_type(item);
        const Fit fit = fit_for(launcher_, instance_id_, type);
        auto versions = provider(ids.provider).list_versions(*ids.project_id, fit.game_version, fit.loader);
        if (versions.empty() || versions.front().version_id == ids.version_id) return std::nullopt;
        return FoundContent{ids.provider, *ids.project_id, type, std::move(versions.front())};
    }

    // All in a few requests; project() then finds them remembered.
    void look_up_projects(const std::vector<std::pair<std::string, FoundContent>>& outdated) const {
        std::map<std::string, std::vector<std::string>> ids;
        for (const auto& [name, found] : outdated) ids[found.source].push_back(found.project_id);
        for (const auto& [source, projects] : ids) provider(source).projects(projects);
    }

    packwiz::Provider& provider(const std::string& name) const {
        return name == "curseforge" ? *curseforge_ : *modrinth_;
    }

    const Launcher& launcher_;
    const std::string& instance_id_;
    const std::stop_token& stop_;
    const std::unique_ptr<packwiz::Provider> modrinth_, curseforge_;
};

}  // namespace

json::Fields ContentUpdate::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentUpdate::key>("key"),
        json::required<&ContentUpdate::version>("version"),
        json::optional<&ContentUpdate::blocked>("blocked"),
    };
    return {"ContentUpdate", fields};
}

std::vector<ContentUpdate> content_updates(const Launcher& launcher, const std::string& instance_id,
                                           const std::stop_token& stop) {
    return with_io_errors([&] {
        return with_modpack_errors([&] {
            const Update update(launcher, instance_id, stop);
            std::vector<ContentUpdate> updates;
            for (const auto& [name, found] : update.outdated({}, Update::Silence::report))
                updates.push_back({found.source + ':' + found.project_id, found.version.version_number,
                                   blocked_file(found, update.project(found))});
            return updates;
        });
    });
}

std::vector<std::string> update_content(const Launcher& launcher, const std::string& instance_id,
                                        const std::optional<std::set<std::string>>& keys,
                                        const ManualFiles& manual_files, const std::stop_token& stop) {
    const Update update(launcher, instance_id, stop);
    const std::size_t workers = launcher.pack_installer().workers;
    const auto outdated = update.outdated(keys, Update::Silence::accept);

    // A few at a time: each is an open file until it is placed.
    std::vector<std::string> updated;
    for (std::size_t begin = 0; begin < outdated.size(); begin += workers) {
        const std::vector part(
            outdated.begin() + static_cast<std::ptrdiff_t>(begin),
            outdated.begin() + static_cast<std::ptrdiff_t>(std::min(begin + workers, outdated.size())));
        auto fetched = packwiz::parallel_run(part, workers, stop, [&](const auto& one, const std::stop_token&) {
            return try_step([&] { return update.fetch(one.second, manual_files); });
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
