#include "Vornick-core/content/arriving.h"
#include "Vornick-core/content/fit.h"
#include "Vornick-core/content/plan.h"
#include "Vornick-core/error.h"
#include "packwiz/content_kinds.h"
#include "packwiz/parallel.h"

#include <algorithm>
#include <map>
#include <memory>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::ResolvedVersion;

std::string project_type(const UserItem& item) {
    return std::string(packwiz::kind_in_folder(item.category).project_type);
}

// As the page names what it wants updated.
std::string key_of(packwiz::Source source, const std::string& project_id) {
    return std::string(source.name()) + ':' + project_id;
}

// What the player added, on its way to a newer version.
struct Item {
    std::string name;
    ContentIds ids;
    std::string type;
    std::optional<FoundContent> newer = {};
    std::optional<CoreError> failure = {};
    bool is_unavailable = false;  // for the instance's game and loader
};

// Runs a step whose failure the rest does not mind.
template <class Step>
std::optional<CoreError> failure_of(const Step& step) {
    try {
        with_io_errors([&] { with_modpack_errors(step); });
    } catch (const CoreError& error) { return error; }
    return {};
}

ContentFailure told(const Item& item) { return {item.name, item.failure->what(), std::string(item.failure->code())}; }

class Update {
public:
    Update(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop)
        : launcher_(launcher), instance_id_(instance_id), stop_(stop), workers_(launcher.pack_installer().workers) {
        for (const packwiz::Source source : packwiz::Source::all)
            providers_[source] = launcher.provider(source, packwiz::Urgency::waiting, stop);
    }

    // What the player added, only what `keys` names where there are any, with what is newer.
    std::vector<Item> check(const std::optional<std::set<std::string>>& keys) const {
        std::vector<Item> items = own_items(keys);
        std::map<std::pair<packwiz::Source, std::string>, std::vector<Item*>> groups;  // by provider and type
        for (Item& item : items) groups[{*item.ids.provider, item.type}].push_back(&item);
        for (const auto& [key, group] : groups) check(*providers_.at(key.first), key.second, group);
        look_up(items);
        return items;
    }

    // With what the newer version requires.
    Plan plan(const Item& item, const ManualFiles& manual_files = {}) const {
        const FoundContent& newer = *item.newer;
        const auto installed = providers_.at(newer.source)->resolve_version({newer.project_id, *item.ids.version_id});
        const WantedContent wanted{newer.project_id, newer.project_type, newer.source, {}, manual_files};
        return {launcher_, instance_id_, wanted, stop_, newer.version, installed};
    }

    // A few at a time: each is an open file until it is placed.
    void bring(std::vector<Item>& items, const ManualFiles& manual_files) const {
        std::vector<Item*> outdated;
        for (Item& item : items)
            if (item.newer) outdated.push_back(&item);
        while (!outdated.empty()) {
            const auto rest = outdated.begin() + static_cast<std::ptrdiff_t>(std::min(workers_, outdated.size()));
            const std::vector part(outdated.begin(), rest);
            outdated.erase(outdated.begin(), rest);
            auto fetched = packwiz::parallel_run(part, workers_, stop_, [&](Item* item, const std::stop_token&) {
                std::vector<NewContent> files;
                item->failure = failure_of([&] { files = plan(*item, manual_files).fetch(NewContent::As::update); });
                return files;
            });
            for (std::size_t i = 0; i < part.size(); ++i) {
                if (fetched[i].empty()) continue;
                part[i]->failure = failure_of([&] {
                    // The player may have removed it meanwhile.
                    if (place(launcher_, instance_id_, std::move(fetched[i])).empty()) part[i]->newer.reset();
                });
            }
        }
    }

private:
    std::vector<Item> own_items(const std::optional<std::set<std::string>>& keys) const {
        ContentRecords records = content_records(launcher_, instance_id_);
        records.drop_missing(packwiz::ContentFolder(launcher_.paths.instance_game_dir(instance_id_), stop_));
        std::vector<Item> items;
        for (UserItem& item : records.own) {
            ContentIds ids = ids_of(item);
            if (!ids.project_id || !ids.version_id || (keys && !keys->contains(key_of(*ids.provider, *ids.project_id))))
                continue;
            items.push_back({std::move(item.name), std::move(ids), project_type(item)});
        }
        return items;
    }

    void check(packwiz::Provider& provider, const std::string& type, const std::vector<Item*>& items) const {
        const Fit fit = fit_for(launcher_, instance_id_, type);
        std::vector<packwiz::VersionRef> installed;
        for (const Item* item : items) installed.push_back({*item->ids.project_id, *item->ids.version_id});
        std::map<std::string, std::optional<ResolvedVersion>> newest;
        const std::optional<CoreError> failure =
            failure_of([&] { newest = provider.newest_versions(installed, fit.game_version, fit.loader); });
        const auto decide = [&](Item* item, const std::stop_token&) {
            item->failure = failure ? failure : failure_of([&] {
                const auto told = newest.find(*item->ids.project_id);
                std::optional<ResolvedVersion> version;
                if (told != newest.end()) {
                    version = told->second;
                } else if (auto all = provider.list_versions(*item->ids.project_id, fit.game_version, fit.loader);
                           !all.empty()) {
                    version = std::move(all.front());
                }
                item->is_unavailable = !version && type == "mod";  // others often work with games that they do not name
                if (version && version->version_id != item->ids.version_id)
                    item->newer = {*item->ids.provider, *item->ids.project_id, type, *std::move(version)};
            });
            return true;
        };
        packwiz::parallel_run(items, workers_, stop_, decide);
    }

    // All in a few requests; plan() then finds them remembered.
    void look_up(const std::vector<Item>& items) const {
        for (const auto& [source, provider] : providers_) {
            std::vector<std::string> projects;
            std::vector<packwiz::VersionRef> installed;
            for (const Item& item : items) {
                if (!item.newer || item.newer->source != source) continue;
                projects.push_back(*item.ids.project_id);
                installed.push_back({*item.ids.project_id, *item.ids.version_id});
            }
            if (projects.empty()) continue;
            provider->projects(projects);
            failure_of([&] { provider->resolve_versions(installed); });  // plan() tells of it
        }
    }

    const Launcher& launcher_;
    const std::string& instance_id_;
    const std::stop_token& stop_;
    const std::size_t workers_;
    std::map<packwiz::Source, std::unique_ptr<packwiz::Provider>> providers_;
};

}  // namespace

json::Fields ContentUpdate::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentUpdate::key>("key"),
        json::required<&ContentUpdate::version>("version"),
        json::required<&ContentUpdate::blocked>("blocked"),
    };
    return {"ContentUpdate", fields};
}

json::Fields ContentUpdates::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentUpdates::updates>("updates"),
        json::required<&ContentUpdates::failed>("failed"),
        json::required<&ContentUpdates::unavailable>("unavailable"),
    };
    return {"ContentUpdates", fields};
}

json::Fields ContentFailure::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentFailure::name>("name"),
        json::required<&ContentFailure::reason>("reason"),
        json::required<&ContentFailure::code>("code"),
    };
    return {"ContentFailure", fields};
}

json::Fields UpdateResult::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&UpdateResult::updated>("updated"),
        json::required<&UpdateResult::failed>("failed"),
        json::required<&UpdateResult::unavailable>("unavailable"),
    };
    return {"UpdateResult", fields};
}

ContentUpdates content_updates(const Launcher& launcher, const std::string& instance_id, const std::stop_token& stop) {
    const Update update(launcher, instance_id, stop);
    ContentUpdates result;
    for (Item& item : update.check({})) {
        if (item.failure) result.failed.push_back(told(item));
        if (item.is_unavailable) result.unavailable.push_back(item.name);
        if (!item.newer) continue;
        std::vector<BlockedMod> blocked;
        if (item.newer->source == packwiz::Source::curseforge)           // Modrinth has all files itself
            failure_of([&] { blocked = update.plan(item).blocked(); });  // the update will tell
        result.updates.push_back({key_of(item.newer->source, item.newer->project_id),
                                  item.newer->version.version_number, std::move(blocked)});
    }
    return result;
}

UpdateResult update_content(const Launcher& launcher, const std::string& instance_id,
                            const std::optional<std::set<std::string>>& keys, const ManualFiles& manual_files,
                            const std::stop_token& stop) {
    const ArrivingContent arriving(launcher, instance_id);
    finish_placement(launcher, instance_id, stop);
    const Update update(launcher, instance_id, stop);
    std::vector<Item> items = update.check(keys);
    update.bring(items, manual_files);
    UpdateResult result;
    for (Item& item : items) {
        if (item.failure) result.failed.push_back(told(item));
        else if (item.is_unavailable) result.unavailable.push_back(std::move(item.name));
        else if (item.newer) result.updated.push_back(std::move(item.name));
    }
    return result;
}

}  // namespace Vornick_core
