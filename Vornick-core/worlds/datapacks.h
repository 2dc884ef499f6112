// The datapacks of a world: files and folders in its "datapacks". One that is off has ".disabled" after its name.
//
// Those installed from a provider also stand in the instance's "datapacks.json", under the name without ".disabled".
#pragma once

#include "base/json.h"
#include "base/trash.h"
#include "packwiz/source.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace Vornick_core::saves {

namespace fs = std::filesystem;

struct TrackedDatapack {
    packwiz::Source source;
    std::string project_id, version_id;
    std::string filename;
    std::optional<std::string> title, description, icon_url;
    std::optional<std::string> sha1;  // of the file as it came; older records have none

    static json::Fields json_fields();
};

struct DatapackIndex {
    std::map<std::string, std::vector<TrackedDatapack>> worlds;  // by folder name

    static json::Fields json_fields();
};

struct DatapackInfo {
    std::string filename;  // as it is on disk
    std::string name;
    bool enabled = true;
    bool is_dir = false;
    std::uint64_t size_bytes = 0;
    std::optional<packwiz::Source> source;
    std::optional<std::string> project_id, version_id, title, description, icon_url;

    static json::Fields json_fields();
};

fs::path datapacks_dir(const fs::path& saves, const std::string& world);

std::vector<DatapackInfo> list_datapacks(const fs::path& saves, const fs::path& index, const std::string& world);

// Whether the file is still the provider's, which has it.
bool can_be_fetched(const TrackedDatapack&, const fs::path& file);

// Does nothing for one that is gone or already so. Throws when one of the same name is on already.
void set_datapack_enabled(const fs::path& saves, const std::string& world, const std::string& filename, bool enabled);

void remove_datapack(const fs::path& saves, const std::string& world, const std::string& filename,
                     const fs::path& index, base::Removal = base::Removal::to_trash_if_possible);

}  // namespace Vornick_core::saves
