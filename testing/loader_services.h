// The mod loaders' metadata services and repositories, for the versions that GameServices offers.
#pragma once

#include "testing/game_services.h"

#include <string>

namespace testing {

// Offers these loaders, which print their jar's name and start the game:
//   Fabric 0.17.0-beta.1, 0.16.9 (stable) and 0.15.11 for 26.2, 1.20.1, 1.16.5
//   Quilt 0.27.0-beta.10, 0.27.0-beta.2, 0.26.3 and 0.9.2, in no order, for 26.2 and 1.20.1
//   Legacy Fabric 0.16.9 for 1.12.2, 1.7.10; Babric 0.15.6 for b1.7.3
//   Forge 7.8.1.738 for 1.5.2, 10.13.4.1614 for 1.7.10, 14.23.5.2847 and .2860 for 1.12.2, 36.2.39 for 1.16.5,
//   47.1.0 and 47.2.0 for 1.20.1
//   NeoForge 1.20.1-47.1.106 for 1.20.1, 26.2.0.4 and 26.2.0.5-beta for 26.2
// The installer jars from 36.2.39 on run programs that make files out of the game's jar; the loader needs them.
void serve_loaders(StandIn&, GameServices&);

// Where an installer jar is served: "/forge-maven/net/minecraftforge/forge/1.20.1-47.1.0/...".
std::string installer_path(const std::string& version, bool neoforge = false);

}  // namespace testing
