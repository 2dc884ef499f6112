// The end of an installation: the moves and the new record that the fates of all files come to.
#pragma once

#include "packwiz/sync/fates.h"

#include <vector>

namespace packwiz {

// `record`: of the new version, without its files.
Transaction settle(const Installation&, const std::vector<PlannedFile>&, const LastInstallation&,
                   const std::vector<FileFate>&, Manifest record);

}  // namespace packwiz
