#include "Vornick-core/content/content_info.h"

#include "Vornick-core/content/content_ids.h"
#include "Vornick-core/record_file.h"
#include "base/threads.h"

namespace Vornick_core {
namespace {

using namespace std::chrono_literals;

constexpr auto fresh_for = 30s;  // what is installed meanwhile is looked up by itself

// What "packwiz.json" and "user_content.json" have in common.
struct Item {
    std::string source;
    std::optional<std::string> modrinth_id, modrinth_version;
    std::optional<std::int64_t> curseforge_id, curseforge_file;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Item::source>("source"),
            json::optional<&Item::modrinth_id>("modrinth_id"),
            json::optional<&Item::modrinth_version>("modrinth_version"),
            json::optional<&Item::curseforge_id>("curseforge_id"),
            json::optional<&Item::curseforge_file>("curseforge_file"),
        };
        return {"Item", fields};
    }
};
struct Items {
    std::vector<Item> of_pack, of_user;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Items::of_pack>("mods"),
            json::optional<&Items::of_user>("items"),
        };
        return {"Items", fields};
    }
};

}  // namespace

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
    for (const fs::path& file :
         {launcher_.paths.modpack_manifest(instance_id), launcher_.paths.user_content(instance_id)}) {
        const auto items = load_record<Items>(file);
        for (const auto* part : {&items.of_pack, &items.of_user})
            for (const Item& item : *part) {
                const ContentIds ids = resolve_ids(item.source, item.modrinth_id, item.modrinth_version,
                                                   item.curseforge_id, item.curseforge_file);
                if (ids.provider != source || !ids.project_id) continue;
                projects.push_back(*ids.project_id);
                if (ids.version_id) versions.push_back({*ids.project_id, *ids.version_id});
            }
    }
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
