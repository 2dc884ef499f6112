#include "Vornick-core/export/saved_selection.h"

#include "Vornick-core/export/export_tree.h"
#include "Vornick-core/packs/archives/parts.h"

#include <map>
#include <utility>

namespace Vornick_core {
namespace {

PathSet named_in(const ExportSelection& selection) {
    PathSet out(selection.mods.begin(), selection.mods.end());
    out.insert(selection.known_mods.begin(), selection.known_mods.end());
    for (const auto& [path, spec] : selection.optional) out.insert(path);
    for (const auto& [path, flavors] : selection.flavor_assignments) out.insert(path);
    return out;
}

template <class Value>
void rename_keys(std::map<std::string, Value>& map, const std::map<std::string, std::string>& new_names) {
    for (const auto& [old, now] : new_names)
        if (auto node = map.extract(old)) {
            node.key() = now;
            map.insert(std::move(node));
        }
}

}  // namespace

ExportSelection as_of_now(ExportSelection selection, const std::vector<InstalledMod>& installed) {
    const PathSet named = named_in(selection);
    PathSet present;
    std::map<std::string, std::string> fresh;  // path by the folder and the name without a version
    const auto name = [](const std::string& path) { return path.substr(0, path.rfind('/') + 1) + prettify_name(path); };
    for (const InstalledMod& mod : installed) {
        present.insert(mod.path);
        if (has_provider(mod) && !named.contains(mod.path)) fresh.emplace(name(mod.path), mod.path);
    }
    std::map<std::string, std::string> new_names;
    for (const std::string& path : named)
        if (const auto now = fresh.find(name(path)); !present.contains(path) && now != fresh.end())
            new_names[path] = now->second;

    PathSet known(selection.known_mods.begin(), selection.known_mods.end());
    for (const auto& [old, now] : new_names) known.insert(now);
    for (std::string& path : selection.mods)
        if (const auto now = new_names.find(path); now != new_names.end()) path = now->second;
    if (!selection.known_mods.empty())
        for (const InstalledMod& mod : installed)
            if (has_provider(mod) && !known.contains(mod.path)) selection.mods.push_back(mod.path);
    rename_keys(selection.optional, new_names);
    rename_keys(selection.flavor_assignments, new_names);
    return selection;
}

}  // namespace Vornick_core
