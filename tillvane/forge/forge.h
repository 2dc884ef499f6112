#pragma once

#include "tillvane/forge/versions.h"
#include "tillvane/moj/installer.h"

#include <stop_token>

namespace tillvane::forge {

// Installs Forge or NeoForge with the game version it belongs to.
struct Installer {
    Version version;
    moj::Installer mojang;  // its version is replaced
    bool neoforge = false;

    // A whole installation is used as it is, without asking anybody; what its own programs made is made again when it
    // is gone. Without network the newest installed loader serves for "stable" and "unstable".
    // Throws LoaderError, base::Cancelled, and whatever the handler throws.
    Game install_dyn(Handler&, std::stop_token);
};

}  // namespace tillvane::forge
