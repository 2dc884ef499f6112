#pragma once

#include "Vornick-core/launcher.h"
#include "packwiz/source.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core::saves {

// Fetches a version of a project, or the best for the instance's game, in place of the one that the world has. Returns
// the file's name.
std::string install_datapack(const Launcher&, const std::string& instance_id, const std::string& world,
                             packwiz::Source source, const std::string& project_id,
                             const std::optional<std::string>& version_id, std::stop_token = {});

}  // namespace Vornick_core::saves
