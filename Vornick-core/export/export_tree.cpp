#include "Vornick-core/export/export_tree.h"

#include "Vornick-core/content/user_content.h"
#include "Vornick-core/record_file.h"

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
    };
    return {"ExportTreeMod", fields};
}

json::Fields ExportTree::json_fields() {
    static constexpr json::Field fields[] = {json::required<&ExportTree::mods>("mods"),
                                             json::required<&ExportTree::files>("files")};
    return {"ExportTree", fields};
}

PathSet files_of_content(const std::vector<InstalledMod>& mods) {
    PathSet out;
    for (const InstalledMod& mod : mods)
        if (mod.provider()) out.insert({mod.path, mod.path + ".disabled"});
    return out;
}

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

ExportTree export_tree(const Launcher& launcher, const std::string& instance_id) {
    std::vector<InstalledMod> installed = content_for_pack(launcher, instance_id);
    ExportTree tree{.files = file_tree(launcher.paths.instance_game_dir(instance_id), files_of_content(installed))};
    for (InstalledMod& mod : installed)
        if (const auto provider = mod.provider())
            tree.mods.push_back({std::move(mod.path), std::move(mod.name), std::move(mod.filename),
                                 std::move(mod.category), std::move(mod.side), *provider, std::move(mod.project_id),
                                 std::move(mod.version_id), mod.enabled});
    return tree;
}

ExportSelection default_selection(const Launcher& launcher, const std::string& instance_id) {
    ExportTree tree = export_tree(launcher, instance_id);
    ExportSelection out;
    for (ExportTreeMod& mod : tree.mods)
        if (mod.enabled) out.mods.push_back(std::move(mod.path));
    out.known_mods = out.mods;
    for (ExportNode& node : tree.files)
        if (node.default_selected) out.files.push_back(std::move(node.rel_path));
    return out;
}

}  // namespace Vornick_core
