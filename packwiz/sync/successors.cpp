#include "packwiz/sync/successors.h"

#include <algorithm>
#include <set>

namespace packwiz {
namespace {

// Nothing when one of them is not known to the provider.
template <class A, class B>
std::optional<bool> same_ids(const A& a, const B& b) {
    if (a.modrinth_id && b.modrinth_id) return a.modrinth_id == b.modrinth_id;
    const std::int64_t in_a = a.curseforge_id.value_or(0), in_b = b.curseforge_id.value_or(0);
    if (in_a && in_b) return in_a == in_b;
    return std::nullopt;
}

std::size_t common_beginning(const std::string& a, const std::string& b) {
    return std::ranges::mismatch(a, b).in1 - a.begin();
}

}  // namespace

bool same_project(const ManagedMod& a, const ManagedMod& b) {
    // The author's own name for the mod, whichever provider it comes from.
    if (a.metafile && a.metafile == b.metafile) return true;
    return same_ids(a, b).value_or(a.name == b.name && a.category == b.category);
}

bool same_project(const ManagedMod& mod, const UserItem& item) {
    return same_ids(mod, item).value_or(mod.name == item.name && mod.category == item.category);
}

std::vector<const ManagedMod*> predecessors(std::span<const ManagedMod* const> new_mods,
                                            std::span<const ManagedMod* const> old_mods) {
    struct Pair {
        bool same_metafile;
        std::size_t alike;  // characters
        std::size_t successor;
        const ManagedMod* old;
    };
    std::vector<Pair> pairs;
    for (std::size_t i = 0; i < new_mods.size(); ++i)
        for (const ManagedMod* old : old_mods)
            if (same_project(*old, *new_mods[i]))
                pairs.push_back({old->metafile && old->metafile == new_mods[i]->metafile,
                                 common_beginning(old->filename, new_mods[i]->filename), i, old});
    std::ranges::stable_sort(pairs, std::greater<>(),
                             [](const Pair& pair) { return std::pair(pair.same_metafile, pair.alike); });
    std::vector<const ManagedMod*> found(new_mods.size());
    std::set<const ManagedMod*> given;
    for (const Pair& pair : pairs)
        if (!found[pair.successor] && given.insert(pair.old).second) found[pair.successor] = pair.old;
    return found;
}

}  // namespace packwiz
