// What commands and operations share for as long as the launcher runs.
#pragma once

#include "Vornick-core/accounts/sign_in.h"
#include "Vornick-core/content/content_info.h"
#include "Vornick-core/launcher.h"
#include "base/threads.h"
#include "desktop/background.h"
#include "desktop/discord.h"
#include "desktop/events.h"
#include "desktop/operations.h"
#include "desktop/startup_input.h"

#include <map>
#include <stop_token>
#include <string>
#include <vector>

namespace desktop {

// How to end a game. Without a state until it runs.
struct Game {
    std::stop_source stop{std::nostopstate};  // after it has saved
    std::stop_source kill{std::nostopstate};  // at once, when it was stopped before
};

struct AppState {
    Vornick_core::Launcher launcher;
    Vornick_core::MicrosoftSignIn sign_in{launcher.accounts};
    Vornick_core::ContentInfo content_info{launcher};
    Events events;
    StartupInput startup_input{events};
    Operations operations;                       // what cancel_op can end
    Guarded<std::map<std::string, Game>> games;  // that are being launched or played, by instance id
    Guarded<std::map<std::string, std::vector<std::string>>> asked_to_upload;  // the files last shown, by instance id
    Discord discord;
    base::Workers in_order{1};       // for "sync" commands
    base::Workers side_by_side{32};  // for "async" commands; most of them wait for a server
    base::Workers lookups{8};        // for "lookup" commands, so that they take no thread from those
    Background background;           // for what goes on after a command has answered
};

}  // namespace desktop
