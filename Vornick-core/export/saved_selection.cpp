/*
 * Brings a saved selection up to date with the mods installed now. Names that are gone are matched
 * with new files by their path without the version, what was said moves to the new name, and then
 * mods that are still undecided are chosen. The old names are replaced in the chosen mods, the
 * options and the flavours, while known_mods stays as it was.
 */
#include "Vornick-core/export/saved_selection.h"

#include "Vornick-core/export/export_tree.h"
#include "base/text.h"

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

// "mods/fabric-api" of "mods/fabric-api-0.92.2+1.20.1.jar" and of "mods/fabric-api.jar". The page has the same rule,
// nameOf().
std::string name_without_version(const std::string& path) {
    const std::string name = base::ascii_lower(path);
    constexpr const char* separators = " +-_";
    // The search starts after the last slash, or at 0 without one, as npos + 1 is 0. In
    // "mods/fabric-api-0.92.2.jar" the first "-" precedes "api" and is passed over; the second
    // precedes a digit and ends the name.
    for (std::size_t end = name.find_first_of(separators, name.rfind('/') + 1); end != name.npos;
         end = name.find_first_of(separators, end + 1)) {
        std::string_view version = std::string_view(name).substr(end + 1);
        for (const std::string_view prefix : {"v", "mc"})
            if (version.starts_with(prefix)) version.remove_prefix(prefix.size());
        if (!version.empty() && version[0] >= '0' && version[0] <= '9') return name.substr(0, end);
    }
    return name.ends_with(".jar") || name.ends_with(".zip") ? name.substr(0, name.size() - 4) : name;
}

template <class Value>
void rename_keys(std::map<std::string, Value>& map, const std::map<std::string, std::string>& new_names) {
    for (const auto& [old, now] : new_names)
        if (auto node = map.extract(old)) {
            // The node moves with its value. insert() changes nothing if the new key exists, so of
            // two old names with one successor the first in order wins.
            node.key() = now;
            map.insert(std::move(node));
        }
}

}  // namespace

ExportSelection as_of_now(ExportSelection selection, const std::vector<InstalledMod>& installed) {
    const PathSet named = named_in(selection);
    PathSet present;
    std::map<std::string, std::string> fresh;  // path by its name
    for (const InstalledMod& mod : installed) {
        if (!mod.enabled) continue;  // another file may have taken its place
        present.insert(mod.path);
        if (mod.provider() && !named.contains(mod.path)) fresh.emplace(name_without_version(mod.path), mod.path);
    }
    std::map<std::string, std::string> new_names;
    for (const std::string& path : named)
        if (const auto now = fresh.find(name_without_version(path)); !present.contains(path) && now != fresh.end())
            new_names[path] = now->second;

    // Successors count as known, or the one of a mod that was left out would be chosen below as
    // new.
    PathSet known(selection.known_mods.begin(), selection.known_mods.end());
    for (const auto& [old, now] : new_names) known.insert(now);
    for (std::string& path : selection.mods)
        if (const auto now = new_names.find(path); now != new_names.end()) path = now->second;
    // An empty list does not tell which mods are new, so none is added.
    if (!selection.known_mods.empty())
        for (const InstalledMod& mod : installed)
            if (mod.enabled && mod.provider() && !known.contains(mod.path)) selection.mods.push_back(mod.path);
    rename_keys(selection.optional, new_names);
    rename_keys(selection.flavor_assignments, new_names);
    return selection;
}

}  // namespace Vornick_core
