/*
 * Joins what an instance has on disk with a pack setup into the tree that is handed out. The three
 * functions at the end follow one path: look_for gets the offer, apply works changes into the
 * setup where that is called for, and tree_of builds the result from both. The offer has to come
 * first, because the selection is settled against it. change_saved_setup also saves the setup, and
 * holds a turn for the instance from before it reads until it returns.
 */
#include "Vornick-core/export/export_tree.h"

#include "base/threads.h"

#include <utility>

namespace Vornick_core {

json::Fields ExportTreeMod::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExportTreeMod::path>("path"),
        json::required<&ExportTreeMod::name>("name"),
        json::required<&ExportTreeMod::filename>("filename"),
        json::required<&ExportTreeMod::category>("category"),
        json::required<&ExportTreeMod::side>("side"),
        json::required<&ExportTreeMod::source>("source"),
        json::required<&ExportTreeMod::project_id>("project_id"),
        json::required<&ExportTreeMod::version_id>("version_id"),
        json::required<&ExportTreeMod::enabled>("enabled"),
        json::required<&ExportTreeMod::part>("part"),
    };
    return {"ExportTreeMod", fields};
}

json::Fields ExportTree::json_fields() {
    static constexpr json::Field fields[] = {json::required<&ExportTree::mods>("mods"),
                                             json::required<&ExportTree::files>("files"),
                                             json::required<&ExportTree::setup>("setup")};
    return {"ExportTree", fields};
}

json::Fields SetupChanges::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&SetupChanges::ticked>("ticked"),
        json::optional<&SetupChanges::unticked>("unticked"),
        json::optional<&SetupChanges::optional>("optional"),
        json::optional<&SetupChanges::flavor_groups>("flavor_groups"),
        json::optional<&SetupChanges::flavor_assignments>("flavor_assignments"),
        json::optional<&SetupChanges::unsup>("unsup"),
        json::optional<&SetupChanges::sign>("sign"),
        json::optional<&SetupChanges::sign_format>("sign_format"),
    };
    return {"SetupChanges", fields};
}

namespace {

using Parts = std::map<std::string, PackPart>;  // by the paths of files

// A path that `parts` lacks keeps left_out. Children are marked before their folder looks at them,
// and the last child that is not left_out decides: included followed by in_doubt gives the folder
// in_doubt, the other way round included.
void mark(std::vector<ExportNode>& nodes, const Parts& parts) {
    for (ExportNode& node : nodes) {
        if (const auto part = parts.find(node.rel_path); part != parts.end()) node.part = part->second;
        mark(node.children, parts);
        for (const ExportNode& child : node.children)
            if (child.part != PackPart::left_out) node.part = child.part;
    }
}

ExportTree tree_of(const Launcher& launcher, const std::string& instance_id, Offer offer, ExportConfig setup) {
    // This moves the selection out of `setup`, so it has to be put back from `choice` before
    // `setup` itself is moved into the tree.
    const PackChoice choice = offer.choice(std::move(setup.selection));
    Parts parts;
    for (const OfferedFile& file : offer.files) parts.emplace(file.found.path, choice.part(file));

    setup.selection = choice.selection();
    // The files of content are kept out of `files`; those with a provider are listed in `mods`
    // instead. This has to be built before the loop below moves the strings out of
    // `offer.content`.
    ExportTree tree{.files = file_tree(launcher.paths.instance_game_dir(instance_id), files_of_content(offer.content)),
                    .setup = std::move(setup)};
    mark(tree.files, parts);
    for (InstalledMod& mod : offer.content)
        if (const auto provider = mod.provider()) {
            const auto part = parts.find(mod.path);
            // A mod that is off is shown as left_out even if `parts` has something else for its
            // path.
            tree.mods.push_back({mod.path, std::move(mod.name), std::move(mod.filename), std::move(mod.category),
                                 std::move(mod.side), *provider, std::move(mod.project_id), std::move(mod.version_id),
                                 mod.enabled, mod.enabled && part != parts.end() ? part->second : PackPart::left_out});
        }
    return tree;
}

// A field without a value leaves the setup as it was, while one that holds an empty list or map
// replaces what was there.
void apply(const SetupChanges& changes, const Offer& offer, ExportConfig& setup) {
    const auto set = [](const auto& change, auto& field) {
        if (change) field = *change;
    };
    set(changes.optional, setup.selection.optional);
    set(changes.flavor_groups, setup.selection.flavor_groups);
    set(changes.flavor_assignments, setup.selection.flavor_assignments);
    set(changes.unsup, setup.unsup);
    set(changes.sign, setup.sign);
    set(changes.sign_format, setup.sign_format);
    // Ticks go last: they work on a selection that already has the new options and flavors, and
    // the assignments above would otherwise overwrite what `changed` returns for those.
    setup.selection = offer.changed(std::move(setup.selection), changes.ticked, changes.unticked);
}

Offer look_for(const Launcher& launcher, const std::string& instance_id, const ExportConfig& setup,
               const SetupChanges& changes) {
    // Only the files of the selection are passed on, with the ticked ones added so that the look
    // takes them in too. Unticked paths stay in here; apply deals with them.
    ExportSelection wanted{.files = setup.selection.files};
    wanted.files.insert(wanted.files.end(), changes.ticked.begin(), changes.ticked.end());
    return offered_files(launcher, instance_id, wanted);
}

}  // namespace

ExportTree export_tree(const Launcher& launcher, const std::string& instance_id, const std::string& config_id) {
    ExportConfig first = first_setup(launcher, instance_id, config_id);
    Offer offer = look_for(launcher, instance_id, first, {});
    if (auto saved = find_export_config(launcher.paths, instance_id, config_id))  // as the look has left it
        return tree_of(launcher, instance_id, std::move(offer), *std::move(saved));
    // Even without changes this is not idle: it passes the selection of the first setup through
    // `offer.changed`, which a saved one skips here.
    apply({}, offer, first);
    return tree_of(launcher, instance_id, std::move(offer), std::move(first));
}

ExportTree change_setup(const Launcher& launcher, const std::string& instance_id, ExportConfig setup,
                        const SetupChanges& changes) {
    Offer offer = look_for(launcher, instance_id, setup, changes);
    // Without changes the setup goes on just as the caller gave it, not even passed through
    // `offer.changed`.
    if (changes != SetupChanges()) apply(changes, offer, setup);
    return tree_of(launcher, instance_id, std::move(offer), std::move(setup));
}

ExportTree change_saved_setup(const Launcher& launcher, const std::string& instance_id, const std::string& config_id,
                              const SetupChanges& changes) {
    if (changes == SetupChanges()) return export_tree(launcher, instance_id, config_id);
    // Named after the instance folder and not the setup, so changes to two setups of one instance
    // share a turn. It spans reading, changing and saving; otherwise a second change could start
    // from a setup that the first is about to replace.
    const base::Turn turn("setups of " + launcher.paths.instance_dir(instance_id).string(), {});
    const ExportConfig first = first_setup(launcher, instance_id, config_id);
    Offer offer = look_for(launcher, instance_id, first, changes);
    ExportConfig setup =
        find_export_config(launcher.paths, instance_id, config_id).value_or(first);  // as the look has left it
    apply(changes, offer, setup);
    // The tree is built from the setup that the saving returns, not from the one passed in.
    setup = save_choice(launcher, instance_id, offer, std::move(setup), changes.ticked);
    return tree_of(launcher, instance_id, std::move(offer), std::move(setup));
}

}  // namespace Vornick_core
