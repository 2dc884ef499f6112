// From a version at its provider to a file that waits to be placed.
#pragma once

#include "Vornick-core/content/placement.h"
#include "packwiz/providers/provider.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

struct FoundContent {
    std::string source, project_id, project_type;
    packwiz::ResolvedVersion version;

    std::string path() const;
};

// `project` gives it its name. Throws packwiz::Error, base::FileError and base::Cancelled.
NewContent fetch_content(const Launcher&, const std::string& instance_id, const FoundContent&,
                         const std::optional<packwiz::Project>& project, NewContent::As, const std::stop_token&);

}  // namespace Vornick_core
