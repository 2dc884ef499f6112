#include "Vornick-core/content/content_info.h"

#include "Vornick-core/content/records.h"
#include "base/threads.h"

#include <algorithm>

namespace Vornick_core {

constexpr std::chrono::seconds fresh_for{30};  // what is installed meanwhile is looked up by itself

json::Fields ModInfo::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&ModInfo::title>("title"),
        json::optional<&ModInfo::description>("description"),
        json::optional<&ModInfo::icon_url>("icon_url"),
        json::optional<&ModInfo::version>("version"),
    };
    return {"ModInfo", fields};
}

void ContentInfo::fetch_list(const List& list, packwiz::Provider& provider) {
    const auto& [instance_id, source] = list;
    const base::Turn turn("content info of " + instance_id + " " + std::string(source.name()), {});
    const auto now = std::chrono::steady_clock::now();
    {
        const std::lock_guard lock(mutex_);
        const auto last = fetched_.find(list);
        if (last != fetched_.end() && now - last->second < fresh_for) return;
    }
    std::vector<std::string> projects;
    std::vector<packwiz::VersionRef> versions;
    const auto add = [&](const auto& item) {
        const ContentIds ids = ids_of(item);
        if (ids.provider != source || !ids.project_id) return;
        projects.push_back(*ids.project_id);
        if (ids.version_id) versions.push_back({*ids.project_id, *ids.version_id});
    };
    const ContentRecords records = content_records(launcher_, instance_id);
    std::ranges::for_each(records.pack, add);
    std::ranges::for_each(records.own, add);

    provider.projects(projects);
    try {
        provider.resolve_versions(versions);
    } catch (const packwiz::Error&) {}  // then each is tried by itself
    const std::lock_guard lock(mutex_);
    fetched_[list] = std::chrono::steady_clock::now();
}

ModInfo ContentInfo::mod_info(const std::string& instance_id, packwiz::Source source, const std::string& project_id,
                              const std::optional<std::string>& version_id) {
    const auto provider = launcher_.provider(source, packwiz::Urgency::background);
    if (!instance_id.empty()) fetch_list({instance_id, source}, *provider);

    ModInfo out;
    if (auto project = std::move(provider->projects({&project_id, 1}).front())) {
        out.title = std::move(project->title);
        out.description = std::move(project->description);
        out.icon_url = std::move(project->icon_url);
    }
    if (version_id) {
        try {
            if (auto version = provider->resolve_version({project_id, *version_id}))
                out.version = std::move(version->version_number);
        } catch (const packwiz::Error&) {}
    }
    return out;
}

}  // namespace Vornick_core
