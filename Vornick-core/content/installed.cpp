#include "Vornick-core/content/installed.h"

#include "Vornick-core/content/content_ids.h"
#include "Vornick-core/content/user_content.h"
#include "Vornick-core/packs/modpack.h"
#include "Vornick-core/record_file.h"
#include "base/text.h"
#include "packwiz/content_kinds.h"
#include "packwiz/sync/content_folder.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>
#include <utility>

namespace Vornick_core {
namespace {

using PathSet = std::unordered_set<std::string>;

InstalledMod with_ids(InstalledMod mod, ContentIds ids) {
    mod.source = ids.provider ? ids.provider->name() : "local";
    mod.project_id = std::move(ids.project_id);
    mod.version_id = std::move(ids.version_id);
    return mod;
}

bool is_file(const fs::path& path) {
    std::error_code missing;
    return fs::is_regular_file(path, missing);
}

class List {
public:
    List(const packwiz::ContentFolder& content, const packwiz::Manifest& pack, const UserContent& own)
        : content_(content), pack_(pack), own_(own) {
        for (const packwiz::ManagedMod& mod : pack.mods) pack_paths_.insert(mod.path);
        for (const UserItem& item : own.items) own_paths_.insert(item.path);
    }

    std::vector<InstalledMod> all(const fs::path& game_folder) {
        mods_.reserve(pack_.mods.size() + own_.items.size());
        for (const packwiz::ManagedMod& mod : pack_.mods) add(mod);
        for (const UserItem& item : own_.items) add(item);
        for (const packwiz::ContentKind& kind : packwiz::content_kinds)
            add_unknown(game_folder, std::string(kind.folder));
        return std::move(mods_);
    }

private:
    void add(const packwiz::ManagedMod& mod) {
        // A file in plain is the player's when both have one of this name.
        const bool enabled = !own_paths_.contains(mod.path) && is_on(mod.path);
        mods_.push_back(with_ids({.name = mod.name,
                                  .filename = mod.filename,
                                  .path = mod.path,
                                  .side = mod.side,
                                  .category = mod.category,
                                  .enabled = enabled,
                                  .managed = true,
                                  .missing = !enabled && !is_off(mod.path)},
                                 ids_of(mod)));
    }

    void add(const UserItem& item) {
        const bool enabled = is_on(item.path);
        if (!enabled && (pack_paths_.contains(item.path) || !is_off(item.path))) return;
        mods_.push_back(as_installed(item));
        mods_.back().enabled = enabled;
    }

    void add_unknown(const fs::path& game_folder, const std::string& folder) {
        constexpr std::string_view off = ".disabled";
        std::error_code error;
        for (fs::directory_iterator entry(game_folder / folder, error), end; !error && entry != end;
             entry.increment(error)) {
            std::string name = entry->path().filename().string();
            const bool enabled = !name.ends_with(off);
            if (!enabled) name.resize(name.size() - off.size());
            if (!name.ends_with(".jar") && !name.ends_with(".zip")) continue;
            std::string path = folder + '/' + name;
            if (pack_paths_.contains(path) || own_paths_.contains(path)) continue;
            std::error_code gone;
            if (!entry->is_regular_file(gone) || (!enabled && is_on(path))) continue;
            name = base::as_utf8(name);
            mods_.push_back({.name = name,
                             .filename = name,
                             .path = base::as_utf8(path),
                             .side = "client",
                             .category = folder,
                             .enabled = enabled});
        }
    }

    bool is_on(const std::string& path) const { return content_.accepts(path) && is_file(content_.plain(path)); }
    bool is_off(const std::string& path) const {
        return content_.accepts(path) && is_file(content_.switched_off(path));
    }

    const packwiz::ContentFolder& content_;
    const packwiz::Manifest& pack_;
    const UserContent& own_;
    PathSet pack_paths_, own_paths_;
    std::vector<InstalledMod> mods_;
};

void sort_by_name(std::vector<InstalledMod>& mods) {
    std::vector<std::pair<std::string, std::size_t>> order;
    order.reserve(mods.size());
    for (const InstalledMod& mod : mods) order.emplace_back(base::lower(mod.name), order.size());
    std::ranges::sort(order);
    std::vector<InstalledMod> sorted;
    sorted.reserve(mods.size());
    for (const auto& [name, position] : order) sorted.push_back(std::move(mods[position]));
    mods = std::move(sorted);
}

}  // namespace

json::Fields InstalledMod::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&InstalledMod::name>("name"),
        json::required<&InstalledMod::filename>("filename"),
        json::required<&InstalledMod::path>("path"),
        json::required<&InstalledMod::side>("side"),
        json::required<&InstalledMod::category>("category"),
        json::required<&InstalledMod::enabled>("enabled"),
        json::required<&InstalledMod::managed>("managed"),
        json::sparse<&InstalledMod::missing>("missing"),
        json::required<&InstalledMod::source>("source"),
        json::optional<&InstalledMod::project_id>("project_id"),
        json::optional<&InstalledMod::version_id>("version_id"),
        json::optional<&InstalledMod::version>("version"),
        json::optional<&InstalledMod::title>("title"),
        json::optional<&InstalledMod::description>("description"),
        json::optional<&InstalledMod::icon_url>("icon_url"),
    };
    return {"InstalledMod", fields};
}

InstalledMod as_installed(const UserItem& item) {
    return with_ids({.name = item.name,
                     .filename = item.filename,
                     .path = item.path,
                     .side = item.side.value_or("client"),
                     .category = item.category,
                     .enabled = true,
                     .version = item.version},
                    ids_of(item));
}

std::vector<InstalledMod> list_mods(const Launcher& launcher, const std::string& instance_id) {
    const fs::path game_folder = launcher.paths.instance_game_dir(instance_id);
    const packwiz::ContentFolder content(game_folder);  // nothing moves while it is looked at
    const packwiz::Manifest pack = installed_pack(launcher, instance_id);
    const auto own = load_record<UserContent>(launcher.paths.user_content(instance_id));
    std::vector<InstalledMod> mods = List(content, pack, own).all(game_folder);
    sort_by_name(mods);
    return mods;
}

}  // namespace Vornick_core
