// The variants of a packwiz pack that lies in a GitHub repository: one on each branch.
#pragma once

#include "base/json.h"

#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct PackBranch {
    std::string name;
    std::string pack_url;  // of its pack.toml

    static json::Fields json_fields();
};

// `address` is that of the repository, or of a folder or file in it. Branches without the pack are left out. Throws
// ModpackError and base::Cancelled.
std::vector<PackBranch> pack_branches(const std::string& address, const std::stop_token& = {});

}  // namespace Vornick_core
