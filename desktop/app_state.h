// What commands and operations share for as long as the launcher runs.
#pragma once

#include "Vornick-core/accounts/sign_in.h"
#include "Vornick-core/launcher.h"
#include "Vornick-core/online/content_info.h"
#include "base/process.h"
#include "base/threads.h"
#include "desktop/background.h"
#include "desktop/discord.h"
#include "desktop/events.h"
#include "desktop/operations.h"
#include "desktop/startup_input.h"

#include <map>
#include <set>
#include <stop_token>
#include <string>

namespace desktop {

struct AppState {
    Vornick_core::Launcher launcher;
    Vornick_core::MicrosoftSignIn sign_in{launcher.accounts};
    Vornick_core::ContentInfo content_info{launcher};
    Events events;
    StartupInput startup_input{events};
    Operations operations;                                   // what cancel_op can end, by instance id or operation key
    Guarded<std::set<std::string>> running;                  // instances that are being launched or played
    Guarded<std::map<std::string, std::stop_source>> games;  // how to end those that run, by instance id
    Discord discord;
    base::Workers in_order{1};       // for "sync" and "thread" commands
    base::Workers side_by_side{32};  // for "async" commands; most of them wait for a server
    base::Workers lookups{8};        // for "lookup" commands, so that they take no thread from those
    Background background;           // for what goes on after a "thread" command

    // Whether an instance must be left alone: it is launched or played, or an operation works on it.
    bool in_use(const std::string& instance_id) {
        const bool plays = running.lock()->contains(instance_id);
        return plays || operations.under_way(instance_id) || outlived_launcher(instance_id);
    }
    // Whether a game that an earlier launcher started still runs.
    bool outlived_launcher(const std::string& instance_id) const {
        return base::runs_in(launcher.paths.instance_game_dir(instance_id), "java");
    }
};

}  // namespace desktop
