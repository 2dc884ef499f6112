// The record of what the player added; the installation of packs keeps it, too.
#pragma once

#include "packwiz/sync/user_content.h"

namespace Vornick_core {

using packwiz::UserContent;
using packwiz::UserItem;

}  // namespace Vornick_core
