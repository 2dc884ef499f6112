// Where content belongs, and where people get it.
#pragma once

#include "packwiz/providers/provider.h"

#include <optional>
#include <string>
#include <string_view>

namespace Vornick_core {

// The game looks for each kind of content in a folder of its own.
std::string folder_for(std::string_view project_type);

// For a file that the user has to download by hand.
std::string download_page(const packwiz::VersionRef&, const std::optional<packwiz::Project>&);

// Throws packwiz::Error, which names that page, when the author forbids to fetch the file from here.
void check_may_be_fetched(const packwiz::ResolvedVersion&, const std::string& project_id,
                          const std::optional<packwiz::Project>& = {});

}  // namespace Vornick_core
