/*
 * Maps the export settings to JSON and keeps the saved ones, one list for each instance in a
 * record file. The field tables decide which keys must be present and which fall back on the
 * member's default; nested types are read by their own tables. Finding, storing and deleting all
 * work on the whole list and tell configurations apart by id. Changes go through change_record(),
 * with the search and the edit in one callback, so that both see the same list.
 */
#include "Vornick-core/export/export_config.h"

#include "Vornick-core/record_file.h"
#include "base/text.h"

#include <algorithm>

namespace Vornick_core {

json::Fields OptionalSpec::json_fields() {
    // The member is "chosen" because "default" is a keyword in C++; the JSON key must stay
    // "default" for saved files to be read.
    static constexpr json::Field fields[] = {json::optional<&OptionalSpec::chosen>("default"),
                                             json::optional<&OptionalSpec::description>("description")};
    return {"OptionalSpec", fields};
}

json::Fields FlavorChoiceSpec::json_fields() {
    // Only the id is required, since assignments refer to a choice by it. A choice written as
    // {"id":"x"} gets empty texts and is not chosen.
    static constexpr json::Field fields[] = {
        json::required<&FlavorChoiceSpec::id>("id"),
        json::optional<&FlavorChoiceSpec::name>("name"),
        json::optional<&FlavorChoiceSpec::description>("description"),
        json::optional<&FlavorChoiceSpec::chosen>("default"),
    };
    return {"FlavorChoiceSpec", fields};
}

json::Fields FlavorGroupSpec::json_fields() {
    // A group that names no side gets the member's default, "both".
    static constexpr json::Field fields[] = {
        json::required<&FlavorGroupSpec::id>("id"),
        json::optional<&FlavorGroupSpec::name>("name"),
        json::optional<&FlavorGroupSpec::description>("description"),
        json::optional<&FlavorGroupSpec::side>("side"),
        json::optional<&FlavorGroupSpec::choices>("choices"),
    };
    return {"FlavorGroupSpec", fields};
}

json::Fields ExportSelection::json_fields() {
    // Every key is optional, so an empty object is a valid selection and stands for empty lists
    // and maps.
    static constexpr json::Field fields[] = {
        json::optional<&ExportSelection::mods>("mods"),
        json::optional<&ExportSelection::files>("files"),
        json::optional<&ExportSelection::known_mods>("known_mods"),
        json::optional<&ExportSelection::optional>("optional"),
        json::optional<&ExportSelection::flavor_groups>("flavor_groups"),
        json::optional<&ExportSelection::flavor_assignments>("flavor_assignments"),
    };
    return {"ExportSelection", fields};
}

std::span<const std::string_view> json_names(ExportFormat) {
    // The names stand in the order of the enumerators. A new format has to be added at the same
    // place in both, or saved configurations would be read as another format.
    static constexpr std::string_view names[] = {"packwiz", "modrinth", "curseforge"};
    return names;
}

json::Fields ExportConfig::json_fields() {
    // Author, time, flavours and signing may be missing and then keep the defaults of the struct;
    // a missing key of the others is an error.
    static constexpr json::Field fields[] = {
        json::required<&ExportConfig::id>("id"),
        json::required<&ExportConfig::name>("name"),
        json::required<&ExportConfig::format>("format"),
        json::required<&ExportConfig::pack_name>("pack_name"),
        json::optional<&ExportConfig::author>("author"),
        json::required<&ExportConfig::version>("version"),
        json::required<&ExportConfig::selection>("selection"),
        json::optional<&ExportConfig::created_at>("created_at"),
        json::optional<&ExportConfig::unsup>("unsup"),
        json::optional<&ExportConfig::sign>("sign"),
        json::optional<&ExportConfig::sign_format>("sign_format"),
    };
    return {"ExportConfig", fields};
}

json::Fields SharedConfigFile::json_fields() {
    // The configuration's keys lie beside "params" at the top level, not in an object of their
    // own. A key called "params" in ExportConfig would therefore collide.
    static constexpr json::Field fields[] = {json::merged<&SharedConfigFile::config>(),
                                             json::optional<&SharedConfigFile::params>("params")};
    return {"SharedConfigFile", fields};
}

using Configs = std::vector<ExportConfig>;

Configs export_configs(const Paths& paths, std::string_view instance_id) {
    return load_record<Configs>(paths.export_configs(instance_id));
}

std::optional<ExportConfig> find_export_config(const Paths& paths, std::string_view instance_id,
                                               std::string_view config_id) {
    // The list is a temporary that lives until the loop ends, so the match can be moved out of it
    // and need not be copied.
    for (ExportConfig& config : export_configs(paths, instance_id))
        if (config.id == config_id) return std::move(config);
    return std::nullopt;
}

ExportConfig store_export_config(const Paths& paths, std::string_view instance_id, ExportConfig config) {
    // One moment serves both the new id and the creation time, in whole seconds.
    const auto now = std::chrono::duration_cast<std::chrono::seconds>(base::now().time_since_epoch()).count();
    return change_record<Configs>(paths.export_configs(instance_id), [&](Configs& configs) {
        const auto find = [&](const std::string& id) { return std::ranges::find(configs, id, &ExportConfig::id); };
        if (base::trim(config.id).empty()) {
            // For second 1700000000 the id is "export-1700000000". If that is taken, "-2" is
            // added, then "-3", until one is free, so two saves within a second get different ids.
            const std::string id = config.id = "export-" + std::to_string(now);
            for (int n = 2; find(config.id) != configs.end(); ++n) config.id = id + '-' + std::to_string(n);
        }
        // Searched only now, since the id may just have been made; a new id finds nothing and is
        // appended below.
        const auto stored = find(config.id);
        // A caller that does not know the creation time leaves it 0 and keeps the stored one. Only
        // when there is none either does the present time go in.
        if (config.created_at == 0 && stored != configs.end()) config.created_at = stored->created_at;
        if (config.created_at == 0) config.created_at = static_cast<std::uint64_t>(now);
        // Overwriting in place keeps the order of the list; only a new configuration goes to the
        // end.
        if (stored == configs.end()) configs.push_back(config);
        else *stored = config;
        return config;
    });
}

void delete_export_config(const Paths& paths, std::string_view instance_id, const std::string& config_id) {
    change_record<Configs>(paths.export_configs(instance_id), [&](Configs& configs) {
        // An id that is not in the list removes nothing and is no error.
        std::erase_if(configs, [&](const ExportConfig& config) { return config.id == config_id; });
    });
}

}  // namespace Vornick_core
