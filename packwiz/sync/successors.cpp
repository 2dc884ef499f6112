#include "packwiz/sync/successors.h"

#include "packwiz/format/address.h"
#include "packwiz/format/name_without_version.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <string_view>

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

struct Candidate {
    const ManagedMod* mod;
    std::size_t position;  // among the new ones, or among the old ones
    bool is_new;
};
using Candidates = std::vector<Candidate>;
using OnPair = std::function<void(std::size_t successor, std::size_t old)>;

// The rest of a pairing: all of one kind.
void pair_up(Candidates& rest, Candidates&& more, const OnPair& on_pair) {
    while (!rest.empty() && !more.empty() && rest.back().is_new != more.back().is_new) {
        const Candidate &a = rest.back(), &b = more.back();
        on_pair(a.is_new ? a.position : b.position, a.is_new ? b.position : a.position);
        rest.pop_back();
        more.pop_back();
    }
    if (rest.empty()) rest = std::move(more);
    else std::ranges::move(more, std::back_inserter(rest));
}

// Pairs new with old ones by the names of their files, the longest common beginnings first: from the tips of a tree of
// names to its root. `sorted` by these names, which are alike before `depth`. Answers what is left.
Candidates pair_alike(std::span<const Candidate> sorted, std::size_t depth, const OnPair& on_pair) {
    constexpr std::size_t longest_name = 255;
    const auto letter = [&](const Candidate& candidate) {
        const std::string& name = candidate.mod->filename;
        return depth < std::min(name.size(), longest_name) ? static_cast<unsigned char>(name[depth]) : -1;
    };
    Candidates rest;
    while (!sorted.empty()) {
        const int branch = letter(sorted.front());
        const auto end = std::ranges::find_if(sorted, [&](const Candidate& c) { return letter(c) != branch; });
        const auto alike = sorted.first(end - sorted.begin());
        if (branch != -1) pair_up(rest, pair_alike(alike, depth + 1, on_pair), on_pair);
        else
            for (const Candidate& candidate : alike) pair_up(rest, {candidate}, on_pair);
        sorted = sorted.subspan(alike.size());
    }
    return rest;
}

using SignsOf = std::function<std::vector<std::string>(const Candidate&)>;

class Matching {
public:
    Matching(std::span<const ManagedMod* const> new_mods, std::span<const ManagedMod* const> old_mods)
        : old_mods_(old_mods), found_(new_mods.size()), is_given_(old_mods.size()) {
        for (std::size_t i = 0; i < new_mods.size(); ++i) all_.push_back({new_mods[i], i, true});
        for (std::size_t i = 0; i < old_mods.size(); ++i) all_.push_back({old_mods[i], i, false});
        std::ranges::stable_sort(all_, {}, [](const Candidate& c) -> const std::string& { return c.mod->filename; });
    }

    void match_by(const SignsOf& signs_of) {
        std::map<std::string, Candidates> groups;
        for (const Candidate& candidate : all_)
            if (!is_matched(candidate))
                for (std::string& sign : signs_of(candidate)) groups[std::move(sign)].push_back(candidate);
        for (auto& [sign, group] : groups) {
            std::erase_if(group, [this](const Candidate& candidate) { return is_matched(candidate); });
            pair_alike(group, 0, [this](std::size_t successor, std::size_t old) {
                found_[successor] = old_mods_[old];
                is_given_[old] = true;
            });
        }
    }

    // A sign that counts only where no provider tells them apart: of each provider, one of both knows nothing.
    void match_strangers_by(const SignsOf& signs_of) {
        for (const bool new_without_modrinth : {true, false})
            for (const bool new_without_curseforge : {true, false})
                match_by([&](const Candidate& candidate) {
                    const auto& [mod, position, is_new] = candidate;
                    const bool is_known = (is_new == new_without_modrinth && mod->modrinth_id) ||
                                          (is_new == new_without_curseforge && mod->curseforge_id.value_or(0));
                    return is_known ? std::vector<std::string>() : signs_of(candidate);
                });
    }

    bool is_done() const {
        const auto is_left = [this](bool is_new) {
            return std::ranges::any_of(all_, [&](const Candidate& c) { return c.is_new == is_new && !is_matched(c); });
        };
        return !is_left(true) || !is_left(false);
    }
    std::vector<const ManagedMod*> take() { return std::move(found_); }

private:
    bool is_matched(const Candidate& c) const {
        return c.is_new ? found_[c.position] != nullptr : is_given_[c.position];
    }

    const std::span<const ManagedMod* const> old_mods_;
    Candidates all_;
    std::vector<const ManagedMod*> found_;  // for the new ones
    std::vector<bool> is_given_;            // the old ones
};

}  // namespace

bool same_project(const ManagedMod& mod, const UserItem& item) {
    return same_ids(mod, item).value_or(mod.name == item.name && mod.category == item.category);
}

std::vector<const ManagedMod*> predecessors(std::span<const ManagedMod* const> new_mods,
                                            std::span<const ManagedMod* const> old_mods, const IdsOf& ids_of) {
    using Signs = std::vector<std::string>;
    Matching matching(new_mods, old_mods);
    // The author's own name for the mod, whichever provider it comes from.
    matching.match_by([](const Candidate& c) { return c.mod->metafile ? Signs{*c.mod->metafile} : Signs(); });
    matching.match_by([](const Candidate& c) { return c.mod->modrinth_id ? Signs{*c.mod->modrinth_id} : Signs(); });
    matching.match_by([](const Candidate& c) {
        const std::int64_t id = c.mod->curseforge_id.value_or(0);
        return id ? Signs{std::to_string(id)} : Signs();
    });
    matching.match_strangers_by([](const Candidate& c) { return Signs{c.mod->category + '/' + c.mod->name}; });
    matching.match_strangers_by([](const Candidate& c) {
        const std::string name = name_without_version(c.mod->filename);
        return name.empty() ? Signs() : Signs{c.mod->category + '/' + name};
    });
    matching.match_strangers_by([](const Candidate& c) {  // some tools call metafiles after the version
        const std::string name = name_without_version(last_name(c.mod->metafile.value_or("")));
        return name.empty() ? Signs() : Signs{c.mod->category + '/' + name};
    });
    if (!ids_of || matching.is_done()) return matching.take();
    // Somebody else may go on with a mod, as another project: the game takes both for one.
    std::map<const ManagedMod*, Signs> ids;
    matching.match_by([&](const Candidate& c) {
        const auto [known, is_new] = ids.try_emplace(c.mod);
        if (is_new)
            for (const std::string& id : ids_of(*c.mod)) known->second.push_back(id);
        return known->second;
    });
    return matching.take();
}

}  // namespace packwiz
