// Taking over what a shared repository holds: its share, or its content.
#pragma once

#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/launcher.h"

#include <stop_token>
#include <string>

namespace Vornick_core {

// Makes an instance the one that updates a repository that was shared earlier, from here or another computer. `address`
// is that of the repository, or of something in it.
PackShare relink_share(Launcher&, const std::string& instance_id, const std::string& address,
                       const std::stop_token& = {});

// Where the host has not confirmed the last publication, asks whether it is public by now, and records that. False when
// it may still become so, or the host cannot be asked.
bool confirm_publication(Launcher&, const std::string& instance_id, const std::stop_token& = {});

// Brings an instance's files back to what was published. See packwiz::Installation for `goes_on`.
void sync_from_shared(Launcher&, const std::string& instance_id, const OnProgress&, const std::stop_token&,
                      bool goes_on = false);

}  // namespace Vornick_core
