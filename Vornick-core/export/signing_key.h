// The key with which an instance's packs are signed, in its "unsup_signing.json". Players who installed such a pack
// refuse any other, so a key that cannot be read is an error and never replaced by a new one.
#pragma once

#include "Vornick-core/paths.h"
#include "packwiz/unsup/signing.h"

#include <string_view>

namespace Vornick_core {

// The first use makes it. Throws CoreError when it can be neither read nor stored.
packwiz::unsup::SigningKey signing_key(const Paths&, std::string_view instance_id);

packwiz::unsup::SigningKey replace_signing_key(const Paths&, std::string_view instance_id);

// Takes the key with this public text over from whichever instance has it, and keeps the one from before beside it.
// False when none has it.
bool find_signing_key(const Paths&, std::string_view instance_id, std::string_view public_key);

}  // namespace Vornick_core
