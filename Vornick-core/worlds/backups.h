// Worlds as zip archives: backups in the instance's "backups", exports among the user's downloads.
#pragma once

#include "Vornick-core/paths.h"
#include "base/json.h"

#include <cstdint>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core::saves {

struct WorldBackup {
    std::string filename;
    std::uint64_t size_bytes = 0;
    std::int64_t modified = 0;  // milliseconds since 1970

    static json::Fields json_fields();
};

// Every file of a world, as a zip below the world's folder name, in a new file at `wanted` or the next free name, which
// it returns. Only what the game deletes meanwhile is missing.
fs::path zip_world(const fs::path& saves, const std::string& folder, const fs::path& wanted, std::stop_token = {});

std::string backup_world(const Paths&, const std::string& instance_id, const std::string& folder,
                         std::stop_token = {});  // returns the file's name
fs::path export_world(const Paths&, const std::string& instance_id, const std::string& folder, std::stop_token = {});

std::vector<WorldBackup> list_backups(const Paths&, const std::string& instance_id);  // the newest first

}  // namespace Vornick_core::saves
