/*
 * Carries a player's choice of optional parts and flavours from one version of a pack to the next,
 * by the likeness of signs and not just by equal ids. Both ways in, `among` and `choose_flavors`,
 * gather the recorded answers, let `recognise` match these and the installed files to the parts of
 * this version, and then settle what is wanted. Answers that match nothing are passed on, since
 * they may match in a later version. The answers that come out carry the signs of this version and
 * are meant for the record that the next call starts from.
 */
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

// The result points into `answers`, which must stay alive and unchanged while it is in use.
// Answers that match no part are copied into `others`.
Known recognise(const std::vector<Part>& parts, const std::vector<PartAnswer>& answers, const LastVersion& last) {
    std::vector<Signs> signs;
    for (const Part& part : parts) {
        signs.push_back(part.signs);
        // With the id among the signs, an answer that is known by its id alone can match too.
        if (!std::ranges::count(part.signs, part.id)) signs.back().push_back(part.id);
    }
    Likeness installed(signs), answered(std::move(signs));
    // A file is compared by its recorded signs first. The file itself is looked into only when
    // these match no part, and under both names, since a mod that is switched off lies at
    // "mods/a.jar.disabled".
    const auto add_installed = [&](const auto& file) {
        if (installed.add(0, signs_of(file)) || !ContentFolder::accepts(file.path)) return;
        for (const std::string& location : {file.path, when_off(file.path)})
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
        // An installed file that is more like the part than the best answer outweighs that answer:
        // with 3 for the file and 2 for the answer, the part counts as installed but undecided. On
        // a tie the answer holds.
        if (likeness > 0 && likeness >= installed.matches[i].score) known.parts[i].answer = &answers[answer];
    }
    return known;
}

// Of a part that is known by its id alone.
PartAnswer answer_for(const std::string& id, bool wanted, const Manifest& last) {
    // A mod in the record gives its own signs. Failing that, an id with a colon, such as "12:34",
    // gives the sign "curseforge:12", which does not depend on what follows the colon. Any other
    // id goes by its last name without the version.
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
    // With both providers the ids of both are kept, but `source` ends as "curseforge", because
    // this comes second.
    if (const auto& curseforge = file.update->curseforge) {
        content.source = "curseforge";
        content.curseforge_id = curseforge->project_id;
        content.curseforge_file = curseforge->file_id;
    }
    return content;
}

ChosenParts PartChoice::among(const std::vector<Part>& parts) const {
    const Manifest& record = last.record;
    // Stays empty when the player was never asked. Then no part has an answer, and each follows
    // the pack or what is installed.
    std::vector<PartAnswer> answers;
    if (ids) {
        if (record.choices) answers = *record.choices;
        // What differs from the record, the player has decided since. Older launchers recorded only what they
        // installed.
        const std::vector<std::string> before = record.choices ? record.wanted_parts() : record.optional;
        // Ends as the ids in which the two sets differ: {a, b} before and {b, c} now leave {a, c},
        // so that a is declined and c is wanted. Without recorded choices both sets stay in it
        // whole, as there are no answers to build on.
        std::set<std::string> news = *ids;
        news.insert(before.begin(), before.end());
        if (record.choices)
            std::erase_if(news, [&](const std::string& id) {
                // True for an id that is in both sets, which is no news. The binary search needs
                // `before` in ascending order.
                return ids->contains(id) == std::ranges::binary_search(before, id);
            });
        // The old answers to these ids have to go before the new ones are added, or one id could
        // have two that contradict each other.
        std::erase_if(answers, [&](const PartAnswer& answer) { return news.contains(answer.id); });
        for (const std::string& id : news) answers.push_back(answer_for(id, ids->contains(id), record));
    }
    Known known = recognise(parts, answers, last);
    ChosenParts chosen{{}, std::move(known.others)};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const Part& part = parts[i];
        const auto& [answer, installed] = known.parts[i];
        // Empty means undecided. Such a part leaves no answer behind, so the next version may
        // again suggest something else for it.
        std::optional<bool> wanted;
        if (answer) wanted = answer->wanted;
        else if (part.optional && ids && !record.choices && !installed) wanted = false;  // they were asked about all
        // Recorded with the id and signs of this version, so that the next one is compared with
        // this one and not with the version in which the player decided.
        if (wanted) chosen.answers.push_back({part.id, part.signs, *wanted});
        chosen.wanted.push_back(!part.optional || wanted.value_or(part.suggested || installed));
    }
    return chosen;
}

namespace {

// Older launchers recorded nothing but ids. Optional metafiles are flavours too: "lamps_on" and "lamps_off".
std::vector<PartAnswer> answers_by_id(const std::set<std::string>& flavors) {
    // "lamps_on" becomes a wanted answer and "lamps_off" a declined one, both with the sign made
    // from "lamps". An id with neither ending gives no answer.
    std::vector<PartAnswer> answers;
    for (const std::string& id : flavors)
        for (const std::string_view ending : {"_on", "_off"})
            if (id.ends_with(ending))
                answers.push_back(
                    {id, {name_without_version(id.substr(0, id.size() - ending.size()))}, ending == "_on"});
    return answers;
}

// The constructor matches the files with the old answers, and `choose` then settles group after
// group. That moves the results out, so an object serves for one call. It keeps references to its
// arguments, which must outlive it.
class FlavorChoosing {
public:
    FlavorChoosing(const unsup::Resolution& flavors, const std::map<std::string, ManagedMod>& files,
                   const std::set<std::string>& chosen, const LastVersion& last)
        : flavors_(flavors), chosen_(chosen), record_(last.record),
          answers_(record_.choices ? *record_.choices : answers_by_id(chosen)),
          is_new_(!record_.choices || !std::ranges::equal(chosen, record_.flavors)) {
        // The position in `parts_` is the file's number everywhere else: in `files_of_`,
        // `known_.parts` and `decided_`. A file with two flavours is in the sets of both.
        for (const auto& [metafile, mod] : files) {
            for (const std::string& flavor : flavors.flavors_of(metafile)) files_of_[flavor].insert(parts_.size());
            parts_.push_back({metafile, signs_of(mod)});
        }
        // `known_` points into `answers_`, and `with_files_` views its ids, so `answers_` must not
        // change from here on.
        known_ = recognise(parts_, answers_, last);
        for (const PartAnswer& answer : answers_)
            if (answer.wanted) with_files_.insert(answer.id);
    }

    ChosenFlavors choose() {
        std::set<std::string_view> offered;
        for (const unsup::FlavorGroup& group : flavors_.groups) {
            if (!group.choices.empty()) choose(group);
            for (const unsup::FlavorChoice& choice : group.choices) offered.insert(choice.id);
        }
        // A chosen flavour that has files but is in no group stays chosen, with the group from the
        // record or an empty one.
        for (const auto& [flavor, files] : files_of_)
            if (!offered.contains(flavor) && chosen_.contains(flavor)) out_.groups[flavor] = group_of(flavor);
        // A default that nobody decided is in `ids` but not in `groups`. It is therefore not
        // recorded as a decision.
        for (const auto& [flavor, group] : out_.groups) {
            out_.ids.insert(flavor);
            out_.decided.push_back(flavor);
        }
        out_.answers = std::move(known_.others);
        // A fresh decision replaces the old answer to a file. Other old answers are passed on
        // under their old id, but with the signs of this version.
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
        // Ids from the last version count only within their recorded group: an "off" chosen in
        // group "a" must not select the "off" of group "b". Newly chosen ids belong to this
        // version and need no such test.
        return chosen_.contains(choice.id) && (is_new_ || group_of(choice.id) == group.id);
    }

    struct Option {
        const unsup::FlavorChoice* choice;
        Files files;
    };

    // In a new version the files come before the ids: another flavour may have taken these over.
    void choose(const unsup::FlavorGroup& group) {
        std::vector<Option> options;
        Files all;
        for (const unsup::FlavorChoice& choice : group.choices) {
            options.push_back({&choice, std::exchange(files_of_[choice.id], {})});  // a second one of this id has none
            all.insert(options.back().files.begin(), options.back().files.end());
        }
        // Where the files tell the choice, ids of the last version are not followed directly. They
        // only settle a tie in `most_fitting`.
        const auto [likings, files_tell] = likings_of(all);
        std::vector<const Option*> chosen;
        for (const Option& option : options)
            if ((is_new_ || !files_tell) && is_named(*option.choice, group)) chosen.push_back(&option);
        const bool is_decided = files_tell || !chosen.empty();
        if (chosen.empty()) chosen.push_back(&most_fitting(options, likings, group));
        for (const Option* const option : chosen) {
            out_.ids.insert(option->choice->id);
            if (is_decided) out_.groups[option->choice->id] = group.id;
        }
        if (!is_decided) return;
        // The declined files get an answer too, under the id of the chosen flavour. That is how a
        // choice without files, such as "none", is recognised later: by what it declined.
        for (const std::size_t i : all) {
            const bool wanted = std::ranges::any_of(chosen, [&](const Option* one) { return one->files.contains(i); });
            const PartAnswer answer{chosen.front()->choice->id, parts_[i].signs, wanted};
            // A file may be in several groups, and one that wants it is enough. So a wanted answer
            // overwrites an earlier one, while a declined one gives way to it.
            if (wanted) decided_[i] = answer;
            else decided_.emplace(i, answer);
        }
    }

    using Likings = std::map<std::size_t, int>;

    // Of a group's files: what the player wants or has, and what they declined. Also whether their choice tells it,
    // which does not count where it was for something else that is gone.
    std::pair<Likings, bool> likings_of(const Files& group) const {
        // Say "dim" was chosen over "bright", which records the bright file as declined under
        // "dim". Once the dim file has left the group, that refusal no longer counts. Under "none"
        // no file was wanted, so its refusals do count.
        std::set<std::string_view> still_there;
        for (const std::size_t i : group)
            if (const PartAnswer* const answer = known_.parts[i].answer; answer && answer->wanted)
                still_there.insert(answer->id);
        Likings likings;
        bool is_decided = false;
        for (const std::size_t i : group) {
            const auto& [answer, installed] = known_.parts[i];
            const bool counts = answer && (still_there.contains(answer->id) || !with_files_.contains(answer->id));
            is_decided |= counts;
            if (counts) likings[i] = answer->wanted ? 1 : -1;
            else if (installed) likings[i] = 1;
        }
        return {std::move(likings), is_decided};
    }

    const Option& most_fitting(const std::vector<Option>& options, const Likings& likings,
                               const unsup::FlavorGroup& group) const {
        // `options` must not be empty, which `choose` ensures by skipping groups without choices.
        // The result refers into it.
        if (likings.empty()) {
            const auto suggested = std::ranges::find_if(options, [](const Option& one) { return one.choice->chosen; });
            return suggested == options.end() ? options.front() : *suggested;
        }
        // With file a at 1 and b at -1, the flavour {a} scores 1, while {a, b} and {} score 0. A
        // tie goes to a flavour that is named by its id, then to the one with fewer files, then to
        // the first in the pack's order.
        return *std::ranges::max_element(options, {}, [&](const Option& option) {
            int liking = 0;
            for (const std::size_t i : option.files)
                if (const auto known = likings.find(i); known != likings.end()) liking += known->second;
            return std::tuple(liking, is_named(*option.choice, group), -static_cast<int>(option.files.size()));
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
    std::set<std::string_view> with_files_;      // ids of answers for which the player wanted something
    std::map<std::size_t, PartAnswer> decided_;  // anew, by file
    ChosenFlavors out_;
};

}  // namespace

ChosenFlavors choose_flavors(const unsup::Resolution& flavors, const std::map<std::string, ManagedMod>& files,
                             const std::set<std::string>& chosen, const LastVersion& last) {
    return FlavorChoosing(flavors, files, chosen, last).choose();
}

}  // namespace packwiz
