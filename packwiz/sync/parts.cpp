#include "packwiz/sync/parts.h"

#include "packwiz/format/address.h"
#include "packwiz/format/name_without_version.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace packwiz {
namespace {

// What the last version tells of the parts of this one.
struct Known {
    struct About {
        const PartAnswer* answer = nullptr;  // none: the player did not decide
        bool installed = false;
    };
    std::vector<About> parts;
    std::vector<PartAnswer> others;  // about what this version does not have: it may come back
};

Known recognise(const std::vector<Part>& parts, const std::vector<PartAnswer>& answers, const LastVersion& last) {
    std::vector<Signs> signs;
    for (const Part& part : parts) {
        signs.push_back(part.signs);
        if (!std::ranges::count(part.signs, part.id)) signs.back().push_back(part.id);
    }
    Likeness installed(signs), answered(std::move(signs));
    const auto add_installed = [&](const auto& file) {
        if (installed.add(0, signs_of(file)) || !ContentFolder::accepts(file.path)) return;
        for (const std::string& location : {file.path, file.path + std::string(off_ending)})
            installed.add(0, signs_in(last.game_folder / location));
    };
    std::ranges::for_each(last.record.mods, add_installed);
    if (!last.record.was_installed()) std::ranges::for_each(last.own.items, add_installed);

    Known known{std::vector<Known::About>(parts.size()), {}};
    for (const bool wanted : {true, false})  // of two for one part the wanted one counts
        for (std::size_t i = 0; i < answers.size(); ++i)
            if (answers[i].wanted == wanted && !answered.add(i, answers[i].signs)) known.others.push_back(answers[i]);
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto [answer, likeness] = answered.matches[i];
        known.parts[i].installed = installed.matches[i].score > 0;
        if (likeness > 0 && likeness >= installed.matches[i].score) known.parts[i].answer = &answers[answer];
    }
    return known;
}

// Of a part that is known by its id alone.
PartAnswer answer_for(const std::string& id, bool wanted, const Manifest& last) {
    const auto mod =
        std::ranges::find_if(last.mods, [&](const ManagedMod& m) { return m.path == id || m.metafile == id; });
    if (mod != last.mods.end()) return {id, signs_of(*mod), wanted};
    if (const std::size_t colon = id.find(':'); colon != id.npos)
        return {id, {id, "curseforge:" + id.substr(0, colon)}, wanted};
    return {id, {id, name_without_version(last_name(id))}, wanted};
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

ChosenParts PartChoice::among(const std::vector<Part>& parts) const {
    const Manifest& record = last.record;
    std::vector<PartAnswer> answers;
    if (ids) {
        if (record.choices) answers = *record.choices;
        // What differs from the record, the player has decided since. Older launchers recorded only what they
        // installed.
        const std::vector<std::string> before = record.choices ? record.wanted_parts() : record.optional;
        std::set<std::string> all = *ids;
        all.insert(before.begin(), before.end());
        for (const std::string& id : all) {
            const bool wanted = ids->contains(id);
            if (record.choices && wanted == std::ranges::binary_search(before, id)) continue;
            std::erase_if(answers, [&](const PartAnswer& answer) { return answer.id == id; });
            answers.push_back(answer_for(id, wanted, record));
        }
    }
    Known known = recognise(parts, answers, last);
    ChosenParts chosen{{}, std::move(known.others)};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        const auto& [answer, installed] = known.parts[i];
        std::optional<bool> wanted;
        if (answer) wanted = answer->wanted;
        else if (part.optional && ids && !record.choices && !installed) wanted = false;  // they were asked about all
        if (wanted) chosen.answers.push_back({part.id, part.signs, *wanted});
        chosen.wanted.push_back(!part.optional || wanted.value_or(part.suggested || installed));
    }
    return chosen;
}

namespace {

// Older launchers recorded nothing but ids. Optional metafiles are flavours too: "lamps_on" and "lamps_off".
std::vector<PartAnswer> answers_by_id(const std::set<std::string>& flavors) {
    std::vector<PartAnswer> answers;
    for (const std::string& id : flavors)
        for (const std::string_view ending : {"_on", "_off"})
            if (id.ends_with(ending))
                answers.push_back(
                    {id, {name_without_version(id.substr(0, id.size() - ending.size()))}, ending == "_on"});
    return answers;
}

class FlavorChoosing {
public:
    FlavorChoosing(const unsup::Resolution& flavors, const std::map<std::string, ManagedMod>& files,
                   const std::set<std::string>& chosen, const LastVersion& last)
        : flavors_(flavors), chosen_(chosen), record_(last.record),
          answers_(record_.choices ? *record_.choices : answers_by_id(chosen)),
          is_new_(!record_.choices || !std::ranges::equal(chosen, record_.flavors)) {
        for (const auto& [metafile, mod] : files) {
            for (const std::string& flavor : flavors.flavors_of(metafile)) files_of_[flavor].insert(parts_.size());
            parts_.push_back({metafile, signs_of(mod)});
        }
        known_ = recognise(parts_, answers_, last);
        for (const PartAnswer& answer : known_.others)
            if (answer.wanted) wanted_with_[answer.id];
        for (std::size_t i = 0; i < parts_.size(); ++i)
            if (const PartAnswer* const answer = known_.parts[i].answer; answer && answer->wanted)
                wanted_with_[answer->id].insert(i);
    }

    ChosenFlavors choose() {
        std::set<std::string_view> offered;
        for (const unsup::FlavorGroup& group : flavors_.groups) {
            if (!group.choices.empty()) choose(group);
            for (const unsup::FlavorChoice& choice : group.choices) offered.insert(choice.id);
        }
        for (const auto& [flavor, files] : files_of_)
            if (!offered.contains(flavor) && chosen_.contains(flavor)) out_.groups[flavor] = group_of(flavor);
        for (const auto& [flavor, group] : out_.groups) {
            out_.ids.insert(flavor);
            out_.decided.push_back(flavor);
        }
        out_.answers = std::move(known_.others);
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            const auto decided = decided_.find(i);
            if (decided != decided_.end()) out_.answers.push_back(std::move(decided->second));
            else if (const PartAnswer* const answer = known_.parts[i].answer)
                out_.answers.push_back({answer->id, parts_[i].signs, answer->wanted});
        }
        return std::move(out_);
    }

private:
    using Files = std::set<std::size_t>;  // positions among the parts

    std::string group_of(const std::string& flavor) const {
        const auto group = record_.flavor_groups.find(flavor);
        return group == record_.flavor_groups.end() ? "" : group->second;
    }

    bool is_named(const unsup::FlavorChoice& choice, const unsup::FlavorGroup& group) const {
        return chosen_.contains(choice.id) && (is_new_ || group_of(choice.id) == group.id);
    }

    // In a new version the files come before the ids: another flavour may have taken these over.
    void choose(const unsup::FlavorGroup& group) {
        Files all;
        for (const unsup::FlavorChoice& choice : group.choices)
            all.insert(files_of_[choice.id].begin(), files_of_[choice.id].end());
        const bool files_tell = std::ranges::any_of(all, [&](std::size_t i) { return counts(i, all); });
        std::vector<const unsup::FlavorChoice*> chosen;
        for (const unsup::FlavorChoice& choice : group.choices)
            if ((is_new_ || !files_tell) && is_named(choice, group)) chosen.push_back(&choice);
        const bool is_decided = files_tell || !chosen.empty();
        if (chosen.empty()) chosen.push_back(&most_fitting(group, all));
        for (const unsup::FlavorChoice* const choice : chosen) {
            out_.ids.insert(choice->id);
            if (is_decided) out_.groups[choice->id] = group.id;
        }
        if (!is_decided) return;
        for (const std::size_t i : all) {
            const auto has = [&](const unsup::FlavorChoice* choice) { return files_of_[choice->id].contains(i); };
            const PartAnswer answer{chosen.front()->id, parts_[i].signs, std::ranges::any_of(chosen, has)};
            if (answer.wanted) decided_[i] = answer;
            else decided_.emplace(i, answer);
        }
    }

    // Whether what the player chose of a file tells of this group: not if they had wanted something else there, which
    // is gone.
    bool counts(std::size_t file, const Files& group) const {
        const PartAnswer* const answer = known_.parts[file].answer;
        if (!answer) return false;
        const auto wanted = wanted_with_.find(answer->id);
        return wanted == wanted_with_.end() ||
               std::ranges::any_of(wanted->second, [&](std::size_t i) { return group.contains(i); });
    }

    // By what the player chose of the files, and by what is installed; else the group's default, else its first.
    const unsup::FlavorChoice& most_fitting(const unsup::FlavorGroup& group, const Files& all) {
        std::map<std::size_t, int> likings;
        for (const std::size_t i : all) {
            if (counts(i, all)) likings[i] = known_.parts[i].answer->wanted ? 1 : -1;
            else if (known_.parts[i].installed) likings[i] = 1;
        }
        if (likings.empty()) {
            const auto suggested = std::ranges::find(group.choices, true, &unsup::FlavorChoice::chosen);
            return suggested == group.choices.end() ? group.choices.front() : *suggested;
        }
        return *std::ranges::max_element(group.choices, {}, [&](const unsup::FlavorChoice& choice) {
            const Files& files = files_of_[choice.id];
            int liking = 0;
            for (const std::size_t i : files)
                if (const auto known = likings.find(i); known != likings.end()) liking += known->second;
            return std::tuple(liking, is_named(choice, group), -static_cast<int>(files.size()));
        });
    }

    const unsup::Resolution& flavors_;
    const std::set<std::string>& chosen_;
    const Manifest& record_;
    const std::vector<PartAnswer> answers_;
    const bool is_new_;  // chosen since the last installation: the ids are those of this version
    std::vector<Part> parts_;
    std::map<std::string, Files> files_of_;  // by flavour
    Known known_;
    std::map<std::string, Files> wanted_with_;   // by the id of an answer: the files that it was for
    std::map<std::size_t, PartAnswer> decided_;  // anew, by file
    ChosenFlavors out_;
};

}  // namespace

ChosenFlavors choose_flavors(const unsup::Resolution& flavors, const std::map<std::string, ManagedMod>& files,
                             const std::set<std::string>& chosen, const LastVersion& last) {
    return FlavorChoosing(flavors, files, chosen, last).choose();
}

}  // namespace packwiz
