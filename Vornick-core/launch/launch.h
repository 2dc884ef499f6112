// Takes an instance from its record to its running game.
#pragma once

#include "Vornick-core/launch/launch_progress.h"
#include "Vornick-core/launcher.h"
#include "base/process.h"
#include "base/time.h"
#include "tillvane/moj/installer.h"

#include <optional>
#include <stop_token>
#include <string>

namespace Vornick_core {

struct StartedGame {
    base::Process process;
    base::Instant at;  // earlier than anything that the game has written
    tillvane::moj::Player player;
};

// Chooses the player, installs what is missing and starts the game, whose output goes to "game_output.log" in its
// folder of logs. The game goes on when the launcher ends.
// Throws CoreError, of which SignInNeeded asks for a new sign-in, and base::Cancelled.
StartedGame launch_instance(Launcher&, const std::string& instance_id, const std::optional<QuickPlay>&,
                            const OnProgress&, std::stop_token);

}  // namespace Vornick_core
