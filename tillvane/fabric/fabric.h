#pragma once

#include "tillvane/fabric/meta.h"
#include "tillvane/moj/installer.h"

#include <stop_token>
#include <string>

namespace tillvane::fabric {

// One version of a list: the newest stable one, the newest one, or one by its name.
struct Choice {
    enum class Kind { stable, unstable, name };
    Kind kind;
    std::string name = {};
};

// Installs a game version with a loader of the Fabric family.
struct Installer {
    moj::Installer mojang;  // its version is replaced
    ApiKind api_kind;
    Choice game_version, loader_version;

    // Without network the newest installed loader serves for "stable" and "unstable".
    // Throws LoaderError, base::Cancelled, and whatever the handler throws.
    Game install_dyn(Handler&, std::stop_token);
};

}  // namespace tillvane::fabric
