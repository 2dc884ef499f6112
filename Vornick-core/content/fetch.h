// From a version at its provider to a file that waits to be placed.
#pragma once

#include "Vornick-core/content/manual_files.h"
#include "Vornick-core/content/placement.h"
#include "packwiz/providers/provider.h"
#include "packwiz/source.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

struct FoundContent {
    packwiz::Source source;
    std::string project_id, project_type;
    packwiz::ResolvedVersion version;

    std::string path() const;
};

// What the player has to do when the author forbids to fetch it from here.
std::optional<BlockedMod> blocked_file(const FoundContent&, const std::optional<packwiz::Project>&);

// `project` gives it its name; a blocked file comes from `manual_files`. Throws packwiz::Error, base::FileError and
// base::Cancelled.
NewContent fetch_content(const Launcher&, const std::string& instance_id, const FoundContent&,
                         const std::optional<packwiz::Project>& project, const ManualFiles& manual_files,
                         NewContent::As, const std::stop_token&);

}  // namespace Vornick_core
