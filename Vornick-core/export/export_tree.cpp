#include "Vornick-core/export/export_tree.h"

#include <algorithm>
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
                                             json::required<&ExportTree::selection>("selection")};
    return {"ExportTree", fields};
}

namespace {

using Parts = std::map<std::string, PackPart>;  // by the paths of files

void mark(std::vector<ExportNode>& nodes, const Parts& parts) {
    for (ExportNode& node : nodes) {
        if (const auto part = parts.find(node.rel_path); part != parts.end()) node.part = part->second;
        mark(node.children, parts);
        for (const ExportNode& child : node.children)
            if (child.part != PackPart::left_out) node.part = child.part;
    }
}

}  // namespace

ExportTree export_tree(const Launcher& launcher, const std::string& instance_id, const std::string& config_id) {
    const std::vector<ExportConfig> configs = export_configs(launcher.paths, instance_id);
    const auto config = std::ranges::find(configs, config_id, &ExportConfig::id);
    const ExportSelection selection =
        config == configs.end() ? first_selection(launcher, instance_id, config_id) : config->selection;
    Offer offer = offered_files(launcher, instance_id, selection);
    const PackChoice choice = offer.choice(selection);
    Parts parts;
    for (const OfferedFile& file : offer.files) parts.emplace(file.found.path, choice.part(file));

    ExportTree tree{.files = file_tree(launcher.paths.instance_game_dir(instance_id), files_of_content(offer.content)),
                    .selection = choice.selection()};
    mark(tree.files, parts);
    for (InstalledMod& mod : offer.content)
        if (const auto provider = mod.provider()) {
            const auto part = parts.find(mod.path);
            tree.mods.push_back({mod.path, std::move(mod.name), std::move(mod.filename), std::move(mod.category),
                                 std::move(mod.side), *provider, std::move(mod.project_id), std::move(mod.version_id),
                                 mod.enabled, mod.enabled && part != parts.end() ? part->second : PackPart::left_out});
        }
    return tree;
}

}  // namespace Vornick_core
