#include "packwiz/sync/last_installation.h"

#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/planned_files.h"
#include "packwiz/sync/successors.h"

#include <algorithm>

namespace packwiz {

LastInstallation::LastInstallation(const std::vector<Planned>& plan, const Manifest& record, const UserContent& own,
                                   const ContentFolder& content, const std::optional<base::fs::path>& staging)
    : record(record), own(own), content(content), files(record, own) {
    std::set<std::string_view> planned_paths;
    for (const Planned& planned : plan) planned_paths.insert(planned.path);
    std::vector<const ManagedMod*> old_mods, resting;
    for (const ManagedMod& mod : record.mods)
        if (!planned_paths.contains(mod.path) && find(mod.path)) old_mods.push_back(&mod);
    for (const ManagedMod& mod : record.resting) resting.push_back(&mod);
    const IdsOf ids_of = [&](const ManagedMod& mod) {
        const auto& lies = find(mod.path);  // only an old one does
        return mod_ids(lies ? content.plain(*lies) : *staging / staged_name(mod.path));
    };
    // A mod is there once: what has a successor is none that stays for want of one.
    for (const bool is_missing : {false, true}) {
        std::vector<const ManagedMod*> new_mods;
        std::vector<const Planned*> wanted;
        for (const Planned& planned : plan) {
            if (!planned.content || planned.missing.has_value() != is_missing || files.lists(planned.path)) continue;
            new_mods.push_back(&*planned.content);
            wanted.push_back(&planned);
        }
        const auto found = predecessors(new_mods, old_mods, staging && !is_missing ? ids_of : IdsOf());
        const auto back = predecessors(new_mods, resting, {});
        for (std::size_t i = 0; i < wanted.size(); ++i) {
            if (found[i]) predecessors_[wanted[i]] = found[i];
            if (back[i]) returning_[wanted[i]] = back[i];
        }
        std::erase_if(old_mods, [&](const ManagedMod* mod) { return std::ranges::count(found, mod) > 0; });
    }
}

const ManagedMod* LastInstallation::predecessor(const Planned& planned) const {
    const auto last = predecessors_.find(&planned);
    return last == predecessors_.end() ? nullptr : last->second;
}

const Planned* LastInstallation::successor(const ManagedMod& mod) const {
    for (const Predecessors* all : {&predecessors_, &returning_})
        for (const auto& [planned, last] : *all)
            if (last == &mod) return planned;
    return nullptr;
}

bool LastInstallation::player_has(const ManagedMod& mod) const {
    return std::ranges::any_of(own.items,
                               [&](const UserItem& item) { return item.path == mod.path || same_project(mod, item); });
}

std::set<std::string> LastInstallation::worlds() const {
    std::set<std::string> worlds(record.worlds.begin(), record.worlds.end());
    for (const auto& [path, file] : record.files)
        if (const auto world = world_of(path)) worlds.insert(*world);
    return worlds;
}

const std::optional<std::string>& LastInstallation::find(const std::string& path) const {
    const auto [known, is_new] = locations_.try_emplace(path);
    if (is_new) known->second = files.find(content, path);
    return known->second;
}

std::string LastInstallation::location(const Planned& planned) const {
    if (const auto& lies = find(planned.path)) return *lies;
    if (files.lists(planned.path)) {
        const FileRecord* const last = recorded(planned.path);
        return files.is_own(planned.path) || (last && last->off) ? when_off(planned.path) : planned.path;
    }
    const ManagedMod* const last = predecessor(planned);
    const bool is_off = last ? find(last->path) == when_off(last->path) && !rests(last->path)
                             : returning_.contains(&planned) && !player_has(*planned.content);
    return is_off ? when_off(planned.path) : planned.path;
}

const FileRecord* LastInstallation::recorded(const std::string& path) const {
    const auto file = record.files.find(path);
    return file == record.files.end() ? nullptr : &file->second;
}

bool LastInstallation::rests(const std::string& path) const {
    const FileRecord* const file = recorded(path);
    return file && file->made_for && find(path) == when_off(path);
}

}  // namespace packwiz
