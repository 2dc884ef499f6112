#include "Vornick-core/export/pack_choice.h"

#include "Vornick-core/export/file_digest.h"
#include "Vornick-core/export/present_names.h"
#include "Vornick-core/export/selection_lists.h"
#include "Vornick-core/record_file.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <utility>

namespace Vornick_core {
namespace {

using Configs = std::vector<ExportConfig>;

bool is_usual(const std::string& name) {
    return std::ranges::find(usual_folders, packwiz::top_dir(name)) != std::end(usual_folders);
}

// For good, whatever else the selection takes.
void name_file(SelectionLists& lists, const OfferedFile& file) {
    (file.has_provider() ? lists.mods : lists.files).add(file.name);
    if (file.has_provider()) lists.known_mods.add(file.name);
}

// What the shared pack's choice leaves out stays private in others, too; those that have it already say so by name. Any
// other choice may be without it for reasons of its own, or be somebody else's: there it is in doubt.
void keep_private(Offer& offer, Configs& all, const ExportConfig& said, bool is_shared) {
    const PackChoice choice = offer.choice(said.selection);
    std::vector<const OfferedFile*> left_out;
    for (const OfferedFile& file : offer.files)
        if (choice.part(file) == PackPart::left_out && (is_usual(file.name) || choice.declines(file)) &&
            !offer.known[file.name].left_out)
            left_out.push_back(&file);
    if (left_out.empty()) return;
    for (ExportConfig& config : all) {
        if (config.id == said.id) continue;
        const PackChoice other = offer.choice(config.selection);
        SelectionLists lists(config.selection);
        for (const OfferedFile* file : left_out)
            if (other.part(*file) == PackPart::included && !other.names(*file)) name_file(lists, *file);
    }
    for (const OfferedFile* file : left_out) {
        KnownFile& known = offer.known[file->name];
        (is_shared ? known.left_out : known.in_doubt) = true;
    }
}

// What the player ticked for a shared pack is private no longer, nor is what it was called before.
void make_public(Offer& offer, ExportSelection& selection, const PathSet& ticked) {
    std::multimap<std::string, std::string> gone;  // names by signs
    for (const auto& [name, file] : offer.known)
        if (!file.there)
            for (const std::string& sign : file.signs) gone.emplace(sign, name);
    PathSet former;
    for (const OfferedFile& file : offer.files) {
        KnownFile& known = offer.known[file.name];
        if (!ticked.contains(file.found.path) || !(known.left_out || known.in_doubt)) continue;
        known.left_out = known.in_doubt = false;
        for (const std::string& sign : known.signs) {
            const auto [begin, end] = gone.equal_range(sign);
            for (auto one = begin; one != end;) {
                KnownFile& old = offer.known.at(one->second);
                if (!is_same(old.signs, known.signs, true)) {
                    ++one;
                    continue;
                }
                old.left_out = old.in_doubt = false;
                former.insert(one->second);
                one = gone.erase(one);
            }
        }
    }
    std::erase_if(selection.known_mods, [&](const std::string& name) { return former.contains(name); });
}

// The names to which private files have moved. A setup may have them from before: then it meant what was there.
PathSet names_of_moved(const KnownFiles& before, const KnownFiles& now) {
    PathSet signs, out;
    for (const auto& [name, file] : before)
        if (const auto here = now.find(name); file.left_out && file.there && here != now.end() && !here->second.there)
            signs.insert(file.signs.begin(), file.signs.end());
    for (const auto& [name, file] : now) {
        const auto old = before.find(name);
        if (file.left_out && (old == before.end() || !old->second.left_out) &&
            std::ranges::any_of(file.signs, [&](const std::string& sign) { return signs.contains(sign); }))
            out.insert(name);
    }
    return out;
}

// For whoever changes what is known of an instance's files.
base::Turn files_turn(const Launcher& launcher, const std::string& instance_id) {
    return {"files of " + launcher.paths.instance_dir(instance_id).string(), {}};
}

// Only what differs from `before` is written: others may have changed the rest meanwhile. Needs the files_turn.
void write_known(const Launcher& launcher, const std::string& instance_id, const KnownFiles& before,
                 const KnownFiles& files) {
    change_record<KnownFiles>(launcher.paths.known_files(instance_id), [&](KnownFiles& now) {
        for (const auto& [name, file] : before)
            if (!files.contains(name)) now.erase(name);
        for (const auto& [name, file] : files)
            if (const auto old = before.find(name); old == before.end() || old->second != file) now[name] = file;
    });
}

void save_known(const Launcher& launcher, const std::string& instance_id, const KnownFiles& before,
                const KnownFiles& files) {
    const base::Turn turn = files_turn(launcher, instance_id);
    if (files != before) write_known(launcher, instance_id, before, files);
}

void save_selections(const Launcher& launcher, const std::string& instance_id, const Configs& before,
                     const Configs& configs) {
    if (configs == before) return;
    change_record<Configs>(launcher.paths.export_configs(instance_id), [&](Configs& now) {
        for (std::size_t i = 0; i < configs.size(); ++i) {
            const auto stored = std::ranges::find(now, configs[i].id, &ExportConfig::id);
            if (stored != now.end() && stored->selection == before[i].selection)
                stored->selection = configs[i].selection;
        }
    });
}

// Whether it is what was published under its name: something else may lie there by now, and be private.
bool is_as_published(const OfferedFile& file, const Digests& published) try {
    const auto found = published.find(file.name);
    if (found == published.end()) return false;
    if (found->second.empty()) return file.has_provider();
    return found->second == known_digest(base::DigestKind::sha256, file.found.file);
} catch (const base::FileError&) { return false; }

void mark_published(KnownFiles& known, const std::vector<OfferedFile>& files, const Digests& published) {
    for (auto& [name, file] : known) file.published = published.contains(name);
    for (const OfferedFile& file : files)
        if (KnownFile& now = known[file.name]; now.in_doubt) now.in_doubt = !is_as_published(file, published);
}

}  // namespace

PackChoice::PackChoice(ExportSelection selection, const std::vector<OfferedFile>& files, const KnownFiles& known)
    : selection_(with_present_names(std::move(selection), files, known)),
      chosen_(selection_.mods.begin(), selection_.mods.end()),
      known_(selection_.known_mods.begin(), selection_.known_mods.end()),
      // Older records did not say what there was to choose from.
      takes_new_content_(!selection_.known_mods.empty() || selection_.mods.empty()), files_(&known) {
    for (std::string& path : selection_.files) {
        path.erase(path.find_last_not_of('/') + 1);
        path.resize(packwiz::when_on(path).size());
        chosen_.insert(path);
    }
}

bool PackChoice::names(const OfferedFile& file) const {
    return chosen_.contains(file.name) || chosen_.contains(file.found.path);
}

bool PackChoice::declines(const OfferedFile& file) const {
    return !names(file) && (known_.contains(file.name) || known_.contains(file.found.path));
}

PackPart PackChoice::part(const OfferedFile& file) const {
    const auto known = files_->find(file.name);
    const auto is_known_as = [&](bool KnownFile::*what) { return known != files_->end() && known->second.*what; };
    const auto lies_in_chosen = [&] {
        for (std::size_t slash = file.name.find('/'); slash != std::string::npos;
             slash = file.name.find('/', slash + 1))
            if (chosen_.contains(file.name.substr(0, slash))) return true;
        return false;
    };
    if (names(file)) return PackPart::included;
    if (declines(file) || is_known_as(&KnownFile::left_out)) return PackPart::left_out;
    const bool is_taken = file.has_provider() ? takes_new_content_ : lies_in_chosen();
    if (!is_known_as(&KnownFile::in_doubt)) return is_taken ? PackPart::included : PackPart::left_out;
    return is_taken || is_known_as(&KnownFile::published) ? PackPart::in_doubt : PackPart::left_out;
}

bool Offer::is_private(const OfferedFile& file) const {
    const auto record = known.find(file.name);
    return record != known.end() && (record->second.left_out || record->second.in_doubt);
}

PackChoice Offer::choice(ExportSelection selection) const {
    for (auto* list : {&selection.mods, &selection.files, &selection.known_mods})
        std::erase_if(*list, [&](const std::string& name) { return replaced.contains(name); });
    return {std::move(selection), files, known};
}

Offer offered_files(const Launcher& launcher, const std::string& instance_id, const ExportSelection& selection) {
    return with_io_errors([&] {
        const base::Turn turn = files_turn(launcher, instance_id);
        const Configs saved = export_configs(launcher.paths, instance_id);
        std::vector<std::string> chosen = selection.files;
        for (const ExportConfig& config : saved)
            chosen.insert(chosen.end(), config.selection.files.begin(), config.selection.files.end());
        const fs::path record = launcher.paths.known_files(instance_id),
                       game_folder = launcher.paths.instance_game_dir(instance_id);
        bool is_first = !fs::exists(record), is_damaged = false;
        Offer out{.content = content_for_pack(launcher, instance_id)};
        KnownFiles before;
        try {
            before = read_record<KnownFiles>(record);
        } catch (const SerializationError&) { is_first = is_damaged = true; }
        out.files = find_files(game_folder, out.content, std::move(chosen));
        std::map<std::string, SeenFile> seen;
        for (const OfferedFile& file : out.files) seen.emplace(file.name, see(file, before));
        out.known = before;
        look_again(out.known, seen, [&](const std::string& name) {
            return fs::exists(game_folder / name) || fs::exists(game_folder / packwiz::when_off(name));
        });
        for (const auto& [name, file] : before)
            if (const auto now = out.known.find(name); now != out.known.end() && !file.in_doubt && now->second.in_doubt)
                out.replaced.insert(name);
        out.replaced.merge(names_of_moved(before, out.known));
        if (is_damaged)  // nobody knows what was private
            for (auto& [name, file] : out.known) file.in_doubt = true;
        Configs configs = saved;
        for (ExportConfig& config : configs) config.selection = out.choice(config.selection).selection();
        const std::string shared = shared_setup(launcher.instances.get(instance_id));
        // What has come into a folder that the shared pack is without. Older launchers left it all to the choices.
        for (const ExportConfig& config : Configs(configs))
            if (is_first || config.id == shared) keep_private(out, configs, config, config.id == shared);
        if (is_damaged || out.known != before) write_known(launcher, instance_id, before, out.known);
        save_selections(launcher, instance_id, saved, configs);
        return out;
    });
}

void forget_export_config(const Launcher& launcher, const std::string& instance_id, const std::string& config_id) {
    offered_files(launcher, instance_id);  // what it left out is on record from now on
    delete_export_config(launcher.paths, instance_id, config_id);
}

std::string shared_setup(const Instance& instance) {
    return instance.share ? instance.share->config_id : std::string(first_share_config);
}

ExportSelection default_selection(const Launcher& launcher, const std::string& instance_id) {
    const ExportSelection usual = first_setup(launcher, instance_id, "").selection;
    return offered_files(launcher, instance_id, usual).changed(usual, {}, {});
}

std::string shared_setup_name(const std::string& instance_name) { return instance_name + " (shared)"; }

ExportConfig first_setup(const Launcher& launcher, const std::string& instance_id, const std::string& config_id) {
    const Instance instance = launcher.instances.get(instance_id);
    ExportConfig out{.id = config_id, .name = instance.name, .pack_name = instance.name, .version = "1.0.0"};
    out.selection.files.assign(std::begin(usual_folders), std::end(usual_folders));
    if (config_id != shared_setup(instance)) return out;
    out.name = shared_setup_name(instance.name);
    out.unsup = true;
    if (!instance.share) return out;
    for (const auto& [name, file] : load_record<KnownFiles>(launcher.paths.known_files(instance_id)))
        if (file.published && !file.left_out && !file.in_doubt) out.selection.files.push_back(name);
    return out;
}

ExportSelection Offer::changed(ExportSelection shown, const std::vector<std::string>& ticked,
                               const std::vector<std::string>& unticked) const {
    shown.files.insert(shown.files.end(), ticked.begin(), ticked.end());
    const PackChoice choice = this->choice(std::move(shown));
    ExportSelection out = choice.selection();
    SelectionLists lists(out);
    ExportSelection declined;
    for (const std::string& path : unticked) declined.known_mods.emplace_back(packwiz::when_on(path));
    // They may have other names since the player looked.
    declined = with_present_names(std::move(declined), files, known);
    const PathSet off(declined.known_mods.begin(), declined.known_mods.end());
    for (const OfferedFile& file : files) {
        const PackPart part = choice.part(file);
        if (part == PackPart::left_out || off.contains(file.name)) lists.known_mods.add(file.name);
        else if (part == PackPart::included && file.has_provider()) name_file(lists, file);
        else if (choice.names(file) && is_usual(file.name)) lists.files.add(std::string(packwiz::top_dir(file.name)));
    }
    for (auto* list : {&out.mods, &out.files})
        std::erase_if(*list, [&](const std::string& path) { return off.contains(path); });
    return out;
}

ExportConfig save_export_config(const Launcher& launcher, const std::string& instance_id, ExportConfig config) {
    Offer offer = offered_files(launcher, instance_id, config.selection);
    return save_choice(launcher, instance_id, offer, std::move(config), {});
}

ExportConfig save_choice(const Launcher& launcher, const std::string& instance_id, Offer& offer, ExportConfig config,
                         const std::vector<std::string>& ticked) {
    const Configs saved = export_configs(launcher.paths, instance_id);
    Configs configs = saved;
    const KnownFiles before = offer.known;
    const bool is_shared = config.id == shared_setup(launcher.instances.get(instance_id));
    if (is_shared) make_public(offer, config.selection, {ticked.begin(), ticked.end()});
    keep_private(offer, configs, config, is_shared);
    save_known(launcher, instance_id, before, offer.known);
    save_selections(launcher, instance_id, saved, configs);
    return store_export_config(launcher.paths, instance_id, std::move(config));
}

ExportSelection take_over(const Launcher& launcher, const std::string& instance_id, ExportSelection theirs,
                          const Digests& published) {
    const Configs configs = export_configs(launcher.paths, instance_id);
    const auto own = std::ranges::find(configs, shared_setup(launcher.instances.get(instance_id)), &ExportConfig::id);
    const bool has_own = own != configs.end();
    Offer offer = offered_files(launcher, instance_id, theirs);
    KnownFiles without_secrets = offer.known;
    for (auto& [name, file] : without_secrets) file.left_out = file.in_doubt = false;
    const PackChoice mine = offer.choice(has_own ? own->selection : default_selection(launcher, instance_id)),
                     wanted(std::move(theirs), offer.files, without_secrets);
    ExportSelection out = wanted.selection();
    SelectionLists lists(out);
    PathSet kept;
    KnownFiles now = offer.known;
    for (const OfferedFile& file : offer.files) {
        KnownFile& known = now[file.name];
        const PackPart before = mine.part(file);
        const bool was_taken = before == PackPart::included, is_taken = wanted.part(file) != PackPart::left_out;
        const bool is_public = published.contains(file.name);
        if (is_public && known.published && known.left_out && !was_taken) {
            // The player took it out, and friends still have it.
        } else if (is_public) {
            known.in_doubt = !was_taken && !is_as_published(file, published);
            known.left_out = false;
        } else if (known.published || (is_taken && before == PackPart::left_out)) {
            // Another computer took it out, or it comes in by that computer's choice alone.
            (known.published || is_usual(file.name) ? known.left_out : known.in_doubt) = true;
        } else if (has_own && was_taken && (known.left_out || !is_taken)) {
            name_file(lists, file);  // the player's own, and not published yet
            continue;
        }
        known.published = is_public;
        if (known.left_out || known.in_doubt) kept.insert(file.name);
    }
    for (auto* list : {&out.mods, &out.files, &out.known_mods})
        std::erase_if(*list, [&](const std::string& name) { return kept.contains(name); });
    save_known(launcher, instance_id, offer.known, now);
    return out;
}

void remember_published(const Launcher& launcher, const std::string& instance_id, const Digests& published) {
    const Offer offer = offered_files(launcher, instance_id);
    const base::Turn turn = files_turn(launcher, instance_id);
    change_record<KnownFiles>(launcher.paths.known_files(instance_id),
                              [&](KnownFiles& known) { mark_published(known, offer.files, published); });
}

void remember_synchronised(const Launcher& launcher, const std::string& instance_id, const Digests& published) {
    const auto before = load_record<KnownFiles>(launcher.paths.known_files(instance_id));
    const Offer offer = offered_files(launcher, instance_id);
    const base::Turn turn = files_turn(launcher, instance_id);
    change_record<KnownFiles>(launcher.paths.known_files(instance_id), [&](KnownFiles& known) {
        mark_published(known, offer.files, published);
        for (auto& [name, file] : known)
            if (!before.contains(name)) file.left_out = !file.published;
    });
}

ExportSelection public_part(ExportSelection selection, const Digests& published) {
    PathSet folders;
    selection.mods.clear();
    for (const auto& [name, digest] : published) {
        if (packwiz::content_at(name)) selection.mods.push_back(name);
        for (std::size_t slash = name.find('/'); slash != name.npos; slash = name.find('/', slash + 1))
            folders.insert(name.substr(0, slash));
    }
    std::ranges::sort(selection.mods);
    selection.known_mods = selection.mods;
    std::erase_if(selection.files, [&](std::string path) {
        path.erase(path.find_last_not_of('/') + 1);
        return !published.contains(path) && !folders.contains(path) &&
               std::ranges::find(usual_folders, path) == std::end(usual_folders);
    });
    const auto is_private = [&](const auto& entry) { return !published.contains(entry.first); };
    std::erase_if(selection.optional, is_private);
    std::erase_if(selection.flavor_assignments, is_private);
    return selection;
}

}  // namespace Vornick_core
