// What Java writes when it crashes itself, "hs_err_pid*.log". Players post these files when they ask for help.
#pragma once

#include "Vornick-core/instance.h"
#include "Vornick-core/paths.h"

namespace Vornick_core {

// Takes the session's token out of the reports that the instance's games have left: they name a game's arguments.
void hide_tokens_in_reports(const Paths&, const Instance&);

}  // namespace Vornick_core
