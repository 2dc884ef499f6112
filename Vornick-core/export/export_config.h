// What of an instance goes into an exported pack, and the choices that the user saved for later exports.
#pragma once

#include "Vornick-core/paths.h"
#include "Vornick-core/sharing/share.h"
#include "base/json.h"

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

// A file that players may leave out.
struct OptionalSpec {
    bool chosen = true;  // unless the player decides: "default" in JSON
    std::string description;

    static json::Fields json_fields();
    bool operator==(const OptionalSpec&) const = default;
};

struct FlavorChoiceSpec {
    std::string id, name, description;
    bool chosen = false;

    static json::Fields json_fields();
    bool operator==(const FlavorChoiceSpec&) const = default;
};

struct FlavorGroupSpec {
    std::string id, name, description;
    std::string side = "both";
    std::vector<FlavorChoiceSpec> choices;

    static json::Fields json_fields();
    bool operator==(const FlavorGroupSpec&) const = default;
};

struct ExportSelection {
    std::vector<std::string> mods;                 // paths of content
    std::vector<std::string> files;                // other files of the game folder; a folder stands for all below it
    std::vector<std::string> known_mods;           // what there was to choose from; newer content is added
    std::map<std::string, OptionalSpec> optional;  // by path of content, as are the flavours
    std::vector<FlavorGroupSpec> flavor_groups;
    std::map<std::string, std::vector<std::string>> flavor_assignments;  // ids of choices

    static json::Fields json_fields();
    bool operator==(const ExportSelection&) const = default;
};

enum class ExportFormat { packwiz, modrinth, curseforge };

std::span<const std::string_view> json_names(ExportFormat);

struct ExportConfig {
    std::string id, name;
    ExportFormat format = ExportFormat::packwiz;
    std::string pack_name, author, version;
    ExportSelection selection;
    std::uint64_t created_at = 0;  // seconds since 1970
    bool unsup = false;            // with flavours
    bool sign = false;
    std::string sign_format;

    static json::Fields json_fields();
    bool operator==(const ExportConfig&) const = default;
};

// "Vornick.share.json", which lies beside a shared pack.
struct SharedConfigFile {
    ExportConfig config;
    SharePackParams params;

    static json::Fields json_fields();
};

std::vector<ExportConfig> export_configs(const Paths&, std::string_view instance_id);
std::optional<ExportConfig> find_export_config(const Paths&, std::string_view instance_id, std::string_view config_id);
// In place of the one with its id, if there is one; a blank id gets a new one. Answers what was saved.
ExportConfig store_export_config(const Paths&, std::string_view instance_id, ExportConfig);
void delete_export_config(const Paths&, std::string_view instance_id, const std::string& config_id);

}  // namespace Vornick_core
