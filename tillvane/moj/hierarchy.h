// A version together with those it inherits from.
#pragma once

#include "tillvane/moj/installer.h"
#include "tillvane/version.h"

#include <stop_token>
#include <string>

namespace tillvane::moj {

struct Hierarchy {
    VersionMetadata version;  // all in one: what a version does not say, its nearest ancestor does
    std::string jar_owner;    // the version whose document names the client jar; empty: none does
};

// Libraries that the rules exclude here are left out. Fetches version files that are missing.
Hierarchy load_hierarchy(const Installer&, Handler&, std::stop_token);

}  // namespace tillvane::moj
