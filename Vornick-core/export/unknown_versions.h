// Versions that their provider does not know, such as deleted ones. It is not asked again for a while.
#pragma once

#include "packwiz/providers/provider.h"
#include "packwiz/source.h"

namespace Vornick_core {

bool is_unknown_version(packwiz::Source provider, const packwiz::VersionRef&);
void remember_unknown_version(packwiz::Source provider, const packwiz::VersionRef&);

}  // namespace Vornick_core
