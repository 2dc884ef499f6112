#include "Vornick-core/content/players_pack.h"

#include "Vornick-core/content/records.h"
#include "Vornick-core/packs/installed_pack.h"
#include "Vornick-core/record_file.h"

#include <algorithm>
#include <set>
#include <utility>

namespace Vornick_core {
namespace {

using packwiz::ManagedMod;

// What both records tell of a file's source.
template <class To, class From>
To with_source_of(To out, const From& from) {
    out.name = from.name;
    out.modrinth_id = from.modrinth_id;
    out.modrinth_version = from.modrinth_version;
    out.source = from.source;
    out.curseforge_id = from.curseforge_id;
    out.curseforge_file = from.curseforge_file;
    return out;
}

// Lies there as long as the pack's record lists what is the player's.
fs::path loan_of(const Launcher& launcher, const std::string& instance_id) {
    return launcher.paths.instance_dir(instance_id) / "lent_content";
}

// The pack's record keeps its files, and no longer lists them as content.
void give_to_player(const Launcher& launcher, const std::string& instance_id) {
    const packwiz::ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    packwiz::Manifest record = installed_pack(launcher, instance_id);
    const std::vector<ManagedMod> mods = std::exchange(record.mods, {});
    change_record<UserContent>(launcher.paths.user_content(instance_id), [&](UserContent& own) {
        for (const ManagedMod& mod : mods) {
            if (!ids_of(mod).project_id || std::ranges::find(own.items, mod.path, &UserItem::path) != own.items.end())
                continue;
            UserItem item{.filename = mod.filename, .path = mod.path, .category = mod.category, .side = mod.side};
            if (const auto file = record.files.find(mod.path); file != record.files.end()) {
                const bool is_known = !file->second.installed.empty();
                item.hash = is_known ? file->second.installed : file->second.hash;
                item.hash_format = is_known ? "" : file->second.hash_format;
            }
            own.items.push_back(with_source_of(std::move(item), mod));
        }
    });
    with_io_errors([&] { record.save(launcher.paths.modpack_manifest(instance_id)); });
    std::error_code ignored;
    fs::remove(loan_of(launcher, instance_id), ignored);
}

void give_to_pack(const Launcher& launcher, const std::string& instance_id) {
    const packwiz::ContentFolder content(launcher.paths.instance_game_dir(instance_id));
    packwiz::Manifest record = installed_pack(launcher, instance_id);
    const std::vector<UserItem> own = content_records(launcher, instance_id).own;
    std::set<std::string> taken;
    for (const auto& [path, file] : record.files) {
        auto mod = packwiz::content_at(path);
        if (!mod || std::ranges::find(record.mods, path, &ManagedMod::path) != record.mods.end()) continue;
        if (const auto item = std::ranges::find(own, path, &UserItem::path); item != own.end()) {
            mod = with_source_of(*std::move(mod), *item);
            mod->side = item->side.value_or(mod->side);
            taken.insert(path);
        }
        record.mods.push_back(*std::move(mod));
    }
    if (!own.empty()) record.playable = true;  // as it is: it waits for the pack's mods like any installed pack
    with_io_errors([&] {
        base::replace_file(loan_of(launcher, instance_id), "");
        record.save(launcher.paths.modpack_manifest(instance_id));
        packwiz::disown(launcher.paths.user_content(instance_id), taken);
    });
}

}  // namespace

void take_back_content(const Launcher& launcher, const std::string& instance_id) {
    std::error_code ignored;
    if (fs::exists(loan_of(launcher, instance_id), ignored)) give_to_player(launcher, instance_id);
}

void install_as_players(const Launcher& launcher, const std::string& instance_id,
                        const std::function<void()>& installation) {
    give_to_pack(launcher, instance_id);
    try {
        installation();
    } catch (...) {
        give_to_player(launcher, instance_id);
        throw;
    }
    give_to_player(launcher, instance_id);
}

}  // namespace Vornick_core
