// What players post when they ask for help: a game's logs, in which old versions name the session's token, and what
// Java writes when it crashes itself, "hs_err_pid*.log", with the game's arguments.
#pragma once

#include "Vornick-core/instance.h"
#include "Vornick-core/paths.h"

namespace Vornick_core {

// Takes the token out of what the instance's last game has left.
void hide_tokens_in_reports(const Paths&, const Instance&);

}  // namespace Vornick_core
