#include "packwiz/sync/parts.h"

#include "packwiz/sync/address.h"
#include "packwiz/sync/file_stem.h"

#include <algorithm>
#include <functional>
#include <unordered_map>
#include <utility>

namespace packwiz {
namespace {

using Signs = std::vector<std::string>;

std::string curseforge_sign(std::string_view project) { return "curseforge:" + std::string(project); }

// A project says more than a place, and that more than a name.
int weight(std::string_view sign) { return sign.find(':') != sign.npos ? 16 : sign.find('/') != sign.npos ? 4 : 1; }

// For each new part the old one that it is most like.
class Likeness {
public:
    explicit Likeness(const std::vector<Part>& parts) : matches(parts.size()) {
        for (std::size_t i = 0; i < parts.size(); ++i)
            for (const std::string& sign : parts[i].signs) by_sign_[sign].push_back(i);
    }

    // The old part belongs to none but those that are most like it. Of two for one new part the earlier stays. False
    // when there is no such part any more.
    bool add(std::size_t old, const Signs& signs) {
        std::unordered_map<std::size_t, int> scores;
        int most = 0;
        for (const std::string& sign : signs)
            if (const auto found = by_sign_.find(sign); found != by_sign_.end() && found->second.size() <= most_alike)
                for (const std::size_t i : found->second) most = std::max(most, scores[i] += weight(sign));
        for (const auto& [i, score] : scores)
            if (score == most && score > matches[i].score) matches[i] = {old, score};
        return most > 0;
    }

    struct Match {
        std::size_t old = 0;
        int score = 0;  // none: no match
    };
    std::vector<Match> matches;

private:
    static constexpr std::size_t most_alike = 100;  // what more parts share tells none of them, and takes long

    std::unordered_map<std::string_view, std::vector<std::size_t>> by_sign_;
};

// What the player says of a part by its id alone.
using Says = std::function<std::optional<bool>(const std::string& id)>;

struct Answer {
    PartAnswer part;
    std::optional<bool> wanted;  // none: taken back
    bool is_recorded = true;     // else it may be about nothing
};

// `is_all`: what the player did not choose, they declined.
ChosenParts choose(const std::vector<Part>& parts, const Says& says, std::vector<Answer> answers,
                   const std::vector<Signs>& installed, bool is_all) {
    ChosenParts out{std::vector<bool>(parts.size()), std::vector<bool>(parts.size()), {}};
    std::ranges::stable_partition(answers, [](const Answer& answer) { return answer.wanted == true; });
    Likeness answered(parts), present(parts);
    for (std::size_t i = 0; i < installed.size(); ++i) present.add(i, installed[i]);
    for (std::size_t i = 0; i < answers.size(); ++i) {
        const auto& [part, wanted, is_recorded] = answers[i];
        if (!answered.add(i, part.signs) && is_recorded && wanted)
            out.answers.push_back({part.id, part.signs, *wanted});
    }
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        const int likeness = present.matches[i].score;
        out.installed[i] = likeness > 0;
        const auto [old, score] = answered.matches[i];
        const Answer* const answer = score > 0 && score >= likeness ? &answers[old] : nullptr;
        std::optional<bool> wanted = part.optional || answer ? says(part.id) : std::nullopt;
        if (!wanted && answer) wanted = answer->wanted;
        if (!wanted && part.optional && is_all && !out.installed[i]) wanted = false;
        if (wanted) out.answers.push_back({part.id, part.signs, *wanted});
        out.wanted[i] = !part.optional || wanted.value_or(part.suggested || (out.installed[i] && !answer));
    }
    return out;
}

std::vector<Signs> installed_signs(const Manifest& last, const UserContent& own) {
    std::vector<Signs> all;
    for (const ManagedMod& mod : last.mods) all.push_back(signs_of(mod));
    if (last.was_installed()) return all;
    for (const UserItem& item : own.items)
        all.push_back(signs_of({.filename = item.filename,
                                .path = item.path,
                                .modrinth_id = item.modrinth_id,
                                .curseforge_id = item.curseforge_id}));
    return all;
}

// Of a part that is known by its id alone.
PartAnswer answer_for(const std::string& id, const Manifest& last) {
    const auto mod =
        std::ranges::find_if(last.mods, [&](const ManagedMod& m) { return m.path == id || m.metafile == id; });
    if (mod != last.mods.end()) return {id, signs_of(*mod), true};
    if (const std::size_t colon = id.find(':'); colon != id.npos)
        return {id, {curseforge_sign(id.substr(0, colon))}, true};
    return {id, {id, name_without_version(last_name(id))}, true};
}

}  // namespace

ManagedMod content_of(const model::MetaFile& file, const std::string& metafile) {
    const std::string path = sibling_path(metafile, file.filename);
    ManagedMod content{.name = file.name,
                       .filename = file.filename,
                       .path = path,
                       .side = file.side,
                       .category = std::string(top_dir(path)),
                       .metafile = metafile};
    if (!file.update) return content;
    if (const auto& modrinth = file.update->modrinth) {
        content.source = "modrinth";
        content.modrinth_id = modrinth->mod_id;
        if (!modrinth->version.empty()) content.modrinth_version = modrinth->version;
    }
    if (const auto& curseforge = file.update->curseforge) {
        content.source = "curseforge";
        content.curseforge_id = curseforge->project_id;
        content.curseforge_file = curseforge->file_id;
    }
    return content;
}

std::vector<std::string> signs_of(const ManagedMod& mod) {
    Signs signs;
    const auto add = [&](std::string sign) {
        if (!sign.empty() && !std::ranges::count(signs, sign)) signs.push_back(std::move(sign));
    };
    if (mod.modrinth_id) add("modrinth:" + *mod.modrinth_id);
    if (mod.curseforge_id.value_or(0) != 0) add(curseforge_sign(std::to_string(*mod.curseforge_id)));
    for (const std::string& path : {mod.metafile.value_or(""), mod.path}) {
        add(path);
        add(name_without_version(last_name(path)));
    }
    return signs;
}

ChosenParts PartChoice::among(const std::vector<Part>& parts) const {
    std::vector<PartAnswer> known = last.choices.value_or(std::vector<PartAnswer>());
    // Older launchers recorded only what they installed.
    if (!last.choices && ids)
        for (const std::string& id : last.optional) known.push_back(answer_for(id, last));
    std::vector<Answer> answers;
    std::set<std::string_view> answered;
    for (const PartAnswer& one : known) {
        answers.push_back({one, ids ? std::optional(ids->contains(one.id)) : std::nullopt});
        answered.insert(one.id);
    }
    for (const std::string& id : ids.value_or(std::set<std::string>()))
        if (!answered.contains(id)) answers.push_back({answer_for(id, last), true, false});
    const auto says = [&](const std::string& id) {
        return ids && ids->contains(id) ? std::optional(true) : std::nullopt;
    };
    return choose(parts, says, std::move(answers), installed_signs(last, own), ids && !last.choices);
}

namespace {

constexpr std::string_view on = "_on", off = "_off";

// Optional metafiles are flavours too: "lamps_on" and "lamps_off".
std::optional<std::string> switched(const std::string& id, std::string_view from, std::string_view to) {
    if (!id.ends_with(from)) return std::nullopt;
    return id.substr(0, id.size() - from.size()) + std::string(to);
}

ChosenParts choose_switches(const std::vector<Part>& parts, const std::set<std::string>& chosen, const Manifest& last) {
    const auto says = [&](const std::string& id) -> std::optional<bool> {
        if (chosen.contains(id)) return true;
        const auto opposite = switched(id, on, off);
        return opposite && chosen.contains(*opposite) ? std::optional(false) : std::nullopt;
    };
    std::vector<Answer> answers;
    for (const PartAnswer& one : last.choices.value_or(std::vector<PartAnswer>()))
        answers.push_back({one, says(one.id).value_or(one.wanted)});
    if (!last.choices)
        for (const std::string& id : chosen)
            for (const std::string_view ending : {on, off})
                if (const auto file = switched(id, ending, ""))
                    answers.push_back({{id, {name_without_version(*file)}, ending == on}, ending == on, false});
    return choose(parts, says, std::move(answers), installed_signs(last, {}), false);
}

// How many files a flavour installs, and how many of them were there before.
struct Effect {
    int files = 0, installed = 0;
};
using Effects = std::map<std::string_view, Effect>;

// By this the record knows a flavour whose id has changed.
std::string name_of(const unsup::FlavorChoice& choice, const Effects& effects) {
    return effects.contains(choice.id) ? choice.name : "";
}

// Of a group from which the player's choice names none.
const unsup::FlavorChoice& usual_choice(const unsup::FlavorGroup& group, const Manifest& last, const Effects& effects) {
    const auto& choices = group.choices;
    if (const auto name = last.flavor_names.find(group.id); name != last.flavor_names.end())
        for (const auto& choice : choices)
            if (name_of(choice, effects) == name->second) return choice;
    const auto effect = [&](const unsup::FlavorChoice& choice) {
        const auto found = effects.find(choice.id);
        const Effect of = found == effects.end() ? Effect() : found->second;
        return std::pair(of.installed, -of.files);
    };
    const auto most = std::ranges::max_element(choices, {}, effect);
    if (effect(*most).first > 0) return *most;
    const auto suggested = std::ranges::find(choices, true, &unsup::FlavorChoice::chosen);
    return suggested == choices.end() ? choices.front() : *suggested;
}

}  // namespace

ChosenFlavors choose_flavors(const unsup::Resolution& flavors, const std::map<std::string, ManagedMod>& files,
                             const std::set<std::string>& chosen, const Manifest& last) {
    std::map<std::string_view, const unsup::FlavorGroup*> switches;  // by metafile
    for (const unsup::FlavorGroup& group : flavors.groups)
        if (!group.metafile.empty()) switches[group.metafile] = &group;
    std::vector<Part> parts;
    for (const auto& [metafile, mod] : files) {
        const auto found = switches.find(metafile);
        if (found == switches.end()) {
            parts.push_back({metafile, signs_of(mod)});
            continue;
        }
        const unsup::FlavorChoice& to_have = found->second->choices.front();
        parts.push_back({to_have.id, signs_of(mod), true, to_have.chosen});
    }
    ChosenParts decided = choose_switches(parts, chosen, last);

    ChosenFlavors out{{}, std::move(decided.answers), last.flavor_names};
    Effects effects;
    for (std::size_t i = 0; const auto& [metafile, mod] : files) {
        if (const auto found = switches.find(metafile); found != switches.end())
            out.ids.insert(found->second->choices[decided.wanted[i] ? 0 : 1].id);
        for (const std::string& flavor : flavors.flavors_of(metafile)) {
            ++effects[flavor].files;
            effects[flavor].installed += decided.installed[i];
            if (chosen.contains(flavor)) out.ids.insert(flavor);  // even if no group offers it any more
        }
        ++i;
    }
    for (const unsup::FlavorGroup& group : flavors.groups) {
        if (!group.metafile.empty() || group.choices.empty()) continue;
        const auto is_chosen = [&](const unsup::FlavorChoice& choice) { return chosen.contains(choice.id); };
        const auto first = std::ranges::find_if(group.choices, is_chosen);
        const auto& choice = first == group.choices.end() ? usual_choice(group, last, effects) : *first;
        out.names[group.id] = name_of(choice, effects);
        out.ids.insert(choice.id);
        for (const auto& one : group.choices)
            if (is_chosen(one)) out.ids.insert(one.id);
    }
    return out;
}

}  // namespace packwiz
