// Sounds, translations and other resources of a version.
#pragma once

#include "tillvane/download/download.h"
#include "tillvane/moj/mojang.h"
#include "tillvane/version.h"

#include <filesystem>
#include <stop_token>

namespace tillvane::moj {

struct Assets {
    AssetIndex index;
    std::filesystem::path objects;  // all resources, under their digests
    std::filesystem::path by_name;  // where the version looks for them by name; newer ones need no such folder
};

// Fetches the index when it is missing, and adds missing resources to the batch.
Assets find_assets(const VersionAssetIndex&, const std::filesystem::path& folder,
                   const std::filesystem::path& game_folder, download::Batch& missing, std::stop_token);

// Puts the resources under their names, for versions that want it; those that are there already stay.
void lay_out_assets(const Assets&, const std::stop_token&);

}  // namespace tillvane::moj
