#include "Vornick-core/export/pack_choice.h"

#include "Vornick-core/error.h"
#include "Vornick-core/export/file_digest.h"
#include "Vornick-core/record_file.h"
#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/pack_files.h"

#include <algorithm>
#include <set>
#include <utility>

namespace Vornick_core {
namespace {

using Configs = std::vector<ExportConfig>;

constexpr std::uint64_t most_to_digest = 1 << 20;  // of files that are no content, such as worlds
constexpr std::uint64_t least_to_tell = 3;         // "{}" is in many files

bool is_usual(const std::string& name) {
    return std::ranges::find(usual_folders, packwiz::top_dir(name)) != std::end(usual_folders);
}

void add(std::vector<std::string>& list, const std::string& name) {
    if (std::ranges::find(list, name) == list.end()) list.push_back(name);
}

// For good, whatever else the selection takes.
void name_file(ExportSelection& selection, const OfferedFile& file) {
    add(file.has_provider() ? selection.mods : selection.files, file.name);
    if (file.has_provider()) add(selection.known_mods, file.name);
}

std::set<std::string> named_in(const ExportSelection& selection) {
    std::set<std::string> out(selection.mods.begin(), selection.mods.end());
    for (const auto* list : {&selection.known_mods, &selection.files}) out.insert(list->begin(), list->end());
    for (const auto& [path, spec] : selection.optional) out.insert(path);
    for (const auto& [path, flavors] : selection.flavor_assignments) out.insert(path);
    return out;
}

// What is said of `old` holds for `now` as well.
void say_the_same(ExportSelection& selection, const std::string& old, const std::string& now) {
    for (auto* list : {&selection.mods, &selection.known_mods, &selection.files})
        if (std::ranges::find(*list, old) != list->end()) add(*list, now);
    const auto copy = [&](auto& map) {
        if (const auto found = map.find(old); found != map.end()) map.emplace(now, found->second);
    };
    copy(selection.optional);
    copy(selection.flavor_assignments);
}

ExportSelection with_present_names(ExportSelection selection, const std::vector<OfferedFile>& files,
                                   const KnownFiles& known) {
    const std::set<std::string> named = named_in(selection);
    PathSet on, there;
    for (const OfferedFile& file : files) (file.is_on ? on : there).insert(file.name);
    const auto signs_of = [&](const std::string& name) {
        const auto found = known.find(name);
        return found == known.end() ? Signs{name_sign(name)} : found->second.signs;
    };
    std::multimap<std::string, std::string> gone;  // names by signs
    for (const std::string& name : named)
        if (!on.contains(name))
            for (const std::string& sign : signs_of(name))
                if (!sign.empty() && (!there.contains(name) || !sign.starts_with("sha256:"))) gone.emplace(sign, name);
    if (gone.empty()) return selection;
    const auto is_chosen = [&](const std::string& name) {
        return std::ranges::count(selection.mods, name) + std::ranges::count(selection.files, name) > 0;
    };
    std::vector<std::pair<std::string, std::string>> renamed;
    for (const OfferedFile& file : files) {
        if (!file.is_on || named.contains(file.name)) continue;
        const Signs signs = signs_of(file.name);
        // Different mods may have names that begin alike: these tell nothing about a file whose state is on record.
        const auto record = known.find(file.name);
        const bool by_name =
            record == known.end() || !(record->second.left_out || record->second.in_doubt || record->second.published);
        const std::string* before = nullptr;
        for (const std::string& sign : signs) {
            const auto [begin, end] = gone.equal_range(sign);
            for (auto one = begin; one != end; ++one)
                if (is_same(signs, signs_of(one->second), by_name) && (!before || !is_chosen(one->second)))
                    before = &one->second;
            if (before) break;
        }
        if (before) renamed.emplace_back(*before, file.name);
    }
    for (const auto& [old, now] : renamed) say_the_same(selection, old, now);
    return selection;
}

// As list_mods(), which takes mods for unknown files when the player's list is damaged: a pack would carry them all.
// Throws ModpackError then.
std::vector<InstalledMod> content_for_pack(const Launcher& launcher, const std::string& instance_id) {
    const fs::path list = launcher.paths.user_content(instance_id);
    try {
        read_record<UserContent>(list);
    } catch (const SerializationError&) {
        throw ModpackError(
            "the list of the mods that you added to this instance is damaged, so that it is not known "
            "where they come from. Delete " +
            list.string() + " to have their files in the pack itself");
    }
    return list_mods(launcher, instance_id);
}

std::vector<OfferedFile> find_files(const fs::path& game_folder, const std::vector<InstalledMod>& installed,
                                    std::vector<std::string> chosen) {
    std::vector<OfferedFile> out;
    std::map<std::string, InstalledMod> local;
    for (const InstalledMod& mod : installed) {
        if (!mod.enabled) continue;
        if (mod.provider()) out.push_back({mod.path, {mod.path, game_folder / mod.path}, mod});
        else local.emplace(mod.path, mod);
    }
    for (const std::string_view folder : usual_folders) chosen.emplace_back(folder);
    for (FoundFile& file : chosen_files(game_folder, files_of_content(installed), chosen)) {
        OfferedFile one{std::string(packwiz::when_on(file.path)), std::move(file)};
        one.is_on = one.name == one.found.path;
        if (const auto mod = local.find(one.name); one.is_on && mod != local.end()) one.mod = mod->second;
        out.push_back(std::move(one));
    }
    return out;
}

SeenFile see(const OfferedFile& file, const KnownFiles& known) {
    SeenFile out{.is_on = file.is_on};
    const auto add = [&](std::string sign) {
        if (!sign.empty()) out.signs.push_back(std::move(sign));
    };
    if (file.has_provider() && file.mod->project_id) add(file.mod->source + ':' + *file.mod->project_id);
    if (const auto before = known.find(file.name); before != known.end()) {
        for (const std::string& sign : before->second.signs)
            if (sign.starts_with("id:")) add(sign);
    } else if (file.name.ends_with(".jar") && packwiz::top_dir(file.name) == "mods") {
        for (const std::string& id : packwiz::mod_ids(file.found.file)) add("id:" + id);
    }
    const bool is_content = packwiz::is_content_folder(packwiz::top_dir(file.name));
    if (!file.has_provider() && file.found.size >= least_to_tell && (is_content || file.found.size <= most_to_digest)) {
        try {
            add("sha256:" + known_digest(base::DigestKind::sha256, file.found.file));
        } catch (const base::FileError&) {}  // whoever needs it will say so
    }
    add(name_sign(file.name));
    return out;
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
        for (const OfferedFile* file : left_out)
            if (other.part(*file) == PackPart::included && !other.names(*file)) name_file(config.selection, *file);
    }
    for (const OfferedFile* file : left_out) {
        KnownFile& known = offer.known[file->name];
        (is_shared ? known.left_out : known.in_doubt) = true;
    }
}

// Only what differs from `before` is written: others may have changed the rest meanwhile.
void save_known(const Launcher& launcher, const std::string& instance_id, const KnownFiles& before,
                const KnownFiles& files) {
    change_record<KnownFiles>(launcher.paths.known_files(instance_id), [&](KnownFiles& now) {
        for (const auto& [name, file] : files)
            if (const auto old = before.find(name); old == before.end() || old->second != file) now[name] = file;
    });
}

void save_selections(const Launcher& launcher, const std::string& instance_id, const Configs& before,
                     const Configs& configs) {
    change_record<Configs>(launcher.paths.export_configs(instance_id), [&](Configs& now) {
        for (std::size_t i = 0; i < configs.size(); ++i) {
            const auto stored = std::ranges::find(now, configs[i].id, &ExportConfig::id);
            if (stored != now.end() && stored->selection == before[i].selection)
                stored->selection = configs[i].selection;
        }
    });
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

PackChoice Offer::choice(ExportSelection selection) const {
    for (auto* list : {&selection.mods, &selection.files, &selection.known_mods})
        std::erase_if(*list, [&](const std::string& name) { return replaced.contains(name); });
    return {std::move(selection), files, known};
}

Offer offered_files(const Launcher& launcher, const std::string& instance_id, const ExportSelection& selection) {
    return with_io_errors([&] {
        const Configs saved = export_configs(launcher.paths, instance_id);
        std::vector<std::string> chosen = selection.files;
        for (const ExportConfig& config : saved)
            chosen.insert(chosen.end(), config.selection.files.begin(), config.selection.files.end());
        const fs::path record = launcher.paths.known_files(instance_id),
                       game_folder = launcher.paths.instance_game_dir(instance_id);
        bool is_first = !fs::exists(record), is_damaged = false;
        Offer out{.content = content_for_pack(launcher, instance_id)};
        try {
            out.known = read_record<KnownFiles>(record);
        } catch (const SerializationError&) { is_first = is_damaged = true; }
        out.files = find_files(game_folder, out.content, std::move(chosen));
        std::map<std::string, SeenFile> seen;
        for (const OfferedFile& file : out.files) seen.emplace(file.name, see(file, out.known));
        out.known = change_record<KnownFiles>(record, [&](KnownFiles& known) {
            const KnownFiles before = known;
            look_again(known, seen, [&](const std::string& name) {
                return fs::exists(game_folder / name) || fs::exists(game_folder / packwiz::when_off(name));
            });
            for (const auto& [name, file] : before)
                if (!file.in_doubt && known.contains(name) && known.at(name).in_doubt) out.replaced.insert(name);
            if (is_damaged)  // nobody knows what was private
                for (auto& [name, file] : known) file.in_doubt = true;
            return known;
        });
        if (saved.empty()) return out;
        Configs configs = saved;
        for (ExportConfig& config : configs) config.selection = out.choice(config.selection).selection();
        if (is_first) {  // older launchers left it to the choices
            const std::string shared = shared_setup(launcher.instances.get(instance_id));
            const KnownFiles before = out.known;
            for (const ExportConfig& config : Configs(configs)) keep_private(out, configs, config, config.id == shared);
            save_known(launcher, instance_id, before, out.known);
        }
        save_selections(launcher, instance_id, saved, configs);
        return out;
    });
}

void forget_export_config(const Launcher& launcher, const std::string& instance_id, const std::string& config_id) {
    offered_files(launcher, instance_id);  // what it left out is on record from now on
    delete_export_config(launcher.paths, instance_id, config_id);
}

PathSet files_of_content(const std::vector<InstalledMod>& mods) {
    PathSet out;
    for (const InstalledMod& mod : mods)
        if (mod.provider()) out.insert(mod.enabled ? mod.path : packwiz::when_off(mod.path));
    return out;
}

std::string shared_setup(const Instance& instance) {
    return instance.share ? instance.share->config_id : std::string(first_share_config);
}

ExportSelection default_selection(const Launcher& launcher, const std::string& instance_id) {
    const std::vector<std::string> usual(std::begin(usual_folders), std::end(usual_folders));
    return export_selection(launcher, instance_id, {.files = usual}, {}, {});
}

ExportSelection first_selection(const Launcher& launcher, const std::string& instance_id,
                                const std::string& config_id) {
    ExportSelection usual = default_selection(launcher, instance_id);
    const std::optional<PackShare> share = launcher.instances.get(instance_id).share;
    if (!share || share->config_id != config_id) return usual;
    std::vector<std::string> published;
    for (const auto& [name, file] : load_record<KnownFiles>(launcher.paths.known_files(instance_id)))
        if (file.published && !file.left_out && !file.in_doubt) published.push_back(name);
    return export_selection(launcher, instance_id, std::move(usual), published, {});
}

ExportSelection export_selection(const Launcher& launcher, const std::string& instance_id, ExportSelection shown,
                                 const std::vector<std::string>& ticked, const std::vector<std::string>& unticked) {
    shown.files.insert(shown.files.end(), ticked.begin(), ticked.end());
    const Offer offer = offered_files(launcher, instance_id, shown);
    const PackChoice choice = offer.choice(std::move(shown));
    ExportSelection out = choice.selection();
    PathSet off, known(out.known_mods.begin(), out.known_mods.end());
    for (const std::string& path : unticked) off.emplace(packwiz::when_on(path));
    for (const OfferedFile& file : offer.files) {
        const PackPart part = choice.part(file);
        if (part == PackPart::left_out || off.contains(file.name)) {
            if (known.insert(file.name).second) out.known_mods.push_back(file.name);
        } else if (part == PackPart::included && file.has_provider()) {
            name_file(out, file);
        } else if (choice.names(file) && is_usual(file.name)) {
            add(out.files, std::string(packwiz::top_dir(file.name)));
        }
    }
    for (auto* list : {&out.mods, &out.files})
        std::erase_if(*list, [&](const std::string& path) { return off.contains(path); });
    return out;
}

ExportConfig save_export_config(const Launcher& launcher, const std::string& instance_id, ExportConfig config) {
    Offer offer = offered_files(launcher, instance_id, config.selection);
    const Configs saved = export_configs(launcher.paths, instance_id);
    Configs configs = saved;
    const KnownFiles before = offer.known;
    const bool is_shared = config.id == shared_setup(launcher.instances.get(instance_id));
    const PackChoice choice = offer.choice(config.selection);
    for (const OfferedFile& file : offer.files) {
        const KnownFile known = offer.known[file.name];
        if (!is_shared || !choice.names(file) || !(known.left_out || known.in_doubt)) continue;
        for (auto& [name, one] : offer.known) {
            const bool is_former = !one.there && is_same(one.signs, known.signs, true);  // name of this file
            if (is_former) std::erase(config.selection.known_mods, name);
            if (is_former || name == file.name) one.left_out = one.in_doubt = false;
        }
    }
    keep_private(offer, configs, config, is_shared);
    save_known(launcher, instance_id, before, offer.known);
    save_selections(launcher, instance_id, saved, configs);
    return store_export_config(launcher.paths, instance_id, std::move(config));
}

ExportSelection take_over(const Launcher& launcher, const std::string& instance_id, ExportSelection theirs,
                          const std::map<std::string, std::string>& published) {
    const Configs configs = export_configs(launcher.paths, instance_id);
    const auto own = std::ranges::find(configs, shared_setup(launcher.instances.get(instance_id)), &ExportConfig::id);
    const bool has_own = own != configs.end();
    Offer offer = offered_files(launcher, instance_id, theirs);
    KnownFiles without_secrets = offer.known;
    for (auto& [name, file] : without_secrets) file.left_out = file.in_doubt = false;
    const PackChoice mine = offer.choice(has_own ? own->selection : default_selection(launcher, instance_id)),
                     wanted(std::move(theirs), offer.files, without_secrets);
    ExportSelection out = wanted.selection();
    KnownFiles now = offer.known;
    for (const OfferedFile& file : offer.files) {
        KnownFile& known = now[file.name];
        const PackPart before = mine.part(file);
        const bool was_taken = before == PackPart::included, is_taken = wanted.part(file) != PackPart::left_out;
        const bool is_public = published.contains(file.name);
        if (is_public && known.published && known.left_out && !was_taken) {
            // The player took it out, and friends still have it.
        } else if (is_public) {
            const std::string& digest = published.at(file.name);
            const bool is_same = digest.empty() ? file.has_provider()
                                                : digest == known_digest(base::DigestKind::sha256, file.found.file);
            known.in_doubt = !is_same && !was_taken;
            known.left_out = false;
        } else if (known.published || (is_taken && before == PackPart::left_out)) {
            // Another computer took it out, or it comes in by that computer's choice alone.
            (known.published || is_usual(file.name) ? known.left_out : known.in_doubt) = true;
        } else if (has_own && was_taken && (known.left_out || !is_taken)) {
            name_file(out, file);  // the player's own, and not published yet
            continue;
        }
        known.published = is_public;
        if (known.left_out || known.in_doubt)
            for (auto* list : {&out.mods, &out.files, &out.known_mods}) std::erase(*list, file.name);
    }
    save_known(launcher, instance_id, offer.known, now);
    return out;
}

void remember_published(const Launcher& launcher, const std::string& instance_id, const PathSet& names) {
    change_record<KnownFiles>(launcher.paths.known_files(instance_id), [&](KnownFiles& known) {
        for (auto& [name, file] : known) {
            file.published = names.contains(name);
            if (file.published) file.left_out = file.in_doubt = false;
        }
    });
}

void remember_synchronised(const Launcher& launcher, const std::string& instance_id, const PathSet& names) {
    const auto before = load_record<KnownFiles>(launcher.paths.known_files(instance_id));
    offered_files(launcher, instance_id);
    change_record<KnownFiles>(launcher.paths.known_files(instance_id), [&](KnownFiles& known) {
        for (auto& [name, file] : known) {
            file.published = names.contains(name);
            if (file.published) file.in_doubt = false;
            if (!before.contains(name)) file.left_out = !file.published;
        }
    });
}

ExportSelection public_part(ExportSelection selection, const PathSet& names) {
    PathSet folders;
    selection.mods.clear();
    for (const std::string& name : names) {
        if (packwiz::content_at(name)) selection.mods.push_back(name);
        for (std::size_t slash = name.find('/'); slash != name.npos; slash = name.find('/', slash + 1))
            folders.insert(name.substr(0, slash));
    }
    std::ranges::sort(selection.mods);
    selection.known_mods = selection.mods;
    std::erase_if(selection.files, [&](std::string path) {
        path.erase(path.find_last_not_of('/') + 1);
        return !names.contains(path) && !folders.contains(path) &&
               std::ranges::find(usual_folders, path) == std::end(usual_folders);
    });
    const auto is_private = [&](const auto& entry) { return !names.contains(entry.first); };
    std::erase_if(selection.optional, is_private);
    std::erase_if(selection.flavor_assignments, is_private);
    return selection;
}

}  // namespace Vornick_core
