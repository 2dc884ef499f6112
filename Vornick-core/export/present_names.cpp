/*
 * Looks for an older name behind each switched-on file that a selection does not mention, and lets
 * the selection say the same of both. Names that are gone or switched off are indexed by their
 * signs, and the new files are looked up there. Pairs are collected first and applied at the end,
 * and the old names stay in the selection.
 */
#include "Vornick-core/export/present_names.h"

#include "Vornick-core/export/selection_lists.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

namespace Vornick_core {
namespace {

std::set<std::string> named_in(const ExportSelection& selection) {
    std::set<std::string> out(selection.mods.begin(), selection.mods.end());
    for (const auto* list : {&selection.known_mods, &selection.files}) out.insert(list->begin(), list->end());
    for (const auto& [path, spec] : selection.optional) out.insert(path);
    for (const auto& [path, flavors] : selection.flavor_assignments) out.insert(path);
    return out;
}

// What is said of the first name of each pair holds for the second as well.
void say_the_same(ExportSelection& selection, const std::vector<std::pair<std::string, std::string>>& names) {
    SelectionLists lists(selection);
    for (const auto& [old, now] : names) {
        for (NameList* list : {&lists.mods, &lists.known_mods, &lists.files})
            if (list->has(old)) list->add(now);
        const auto copy = [&](auto& map) {
            // emplace() keeps what is already said of the new name.
            if (const auto found = map.find(old); found != map.end()) map.emplace(now, found->second);
        };
        copy(selection.optional);
        copy(selection.flavor_assignments);
    }
}

}  // namespace

ExportSelection with_present_names(ExportSelection selection, const std::vector<OfferedFile>& files,
                                   const KnownFiles& known) {
    const std::set<std::string> named = named_in(selection);
    PathSet on, there;
    for (const OfferedFile& file : files) (file.is_on ? on : there).insert(file.name);
    const auto signs_of = [&](const std::string& name) {
        const auto found = known.find(name);
        return found == known.end() ? Signs{name_sign(name)} : found->second.signs;
    };
    PathSet chosen(selection.mods.begin(), selection.mods.end());
    chosen.insert(selection.files.begin(), selection.files.end());
    std::multimap<std::string, std::string> gone, gone_private;  // names by signs; what it left out is private
    // The set is sorted and equal keys keep their order of insertion, so names under one sign lie
    // in order by name. For a file that is only switched off, the sha256 signs are left out of the
    // index.
    for (const std::string& name : named)
        if (!on.contains(name))
            for (const std::string& sign : signs_of(name))
                if (!sign.empty() && (!there.contains(name) || !sign.starts_with("sha256:")))
                    (chosen.contains(name) ? gone : gone_private).emplace(sign, name);
    if (gone.empty() && gone_private.empty()) return selection;
    std::vector<std::pair<std::string, std::string>> renamed;
    for (const OfferedFile& file : files) {
        if (!file.is_on || named.contains(file.name)) continue;
        const Signs signs = signs_of(file.name);
        // Different mods may have names that begin alike: these tell nothing about a file whose state is on record.
        const auto record = known.find(file.name);
        // With a record that has one of these marks, is_same() is told not to go by the name.
        const bool by_name =
            record == known.end() || !(record->second.left_out || record->second.in_doubt || record->second.published);
        const auto is_before = [&](const auto& entry) { return is_same(signs, signs_of(entry.second), by_name); };
        // Names left out are tried first and from the last, so a file that matches both kinds
        // follows the one left out. If a-1.jar and a-2.jar share a sign, a-2.jar is tried first
        // here, and a-1.jar first among the chosen ones.
        const auto find_before = [&](const std::string& sign) -> const std::string* {
            auto [first, last] = gone_private.equal_range(sign);
            while (first != last)
                if (is_before(*--last)) return &last->second;
            const auto [begin, end] = gone.equal_range(sign);
            const auto found = std::find_if(begin, end, is_before);
            return found == end ? nullptr : &found->second;
        };
        // The first match ends the search, so a file follows one name at most, while several files
        // may follow the same name.
        for (const std::string& sign : signs)
            if (const std::string* const before = find_before(sign)) {
                renamed.emplace_back(*before, file.name);
                break;
            }
    }
    say_the_same(selection, renamed);
    return selection;
}

}  // namespace Vornick_core
