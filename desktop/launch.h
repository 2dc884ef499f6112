// An instance's game from the click to its end.
#pragma once

#include "Vornick-core/launch/quick_play.h"
#include "base/json.h"
#include "packwiz/sync/manifest.h"

#include <cstdint>
#include <optional>
#include <string>

namespace desktop {

struct AppState;

// How a launch ended.
struct ExitInfo {
    std::string instance_id;
    std::optional<std::int32_t> code;  // the game's; 1 when the user stopped it; none when it did not start
    std::optional<std::string> error;  // why it did not start
    std::optional<std::string> error_code;
    bool needs_relogin = false;  // because the user must sign in again
    bool cancelled = false;

    static json::Fields json_fields();
};

// Returns at once. The page hears of progress, of the game's start and, last of all, of the end.
// Throws when the instance is already launched or played.
void launch(AppState&, const std::string& instance_id, std::optional<Vornick_core::QuickPlay>);

// Removes the NeoForge version that a pack brought, so that the next launch installs it again. Throws while any game is
// launched or played, since all instances share it.
void remove_loader(AppState&, const packwiz::Manifest&);

// Takes over the games that an earlier launcher has left running.
void follow_running_games(AppState&);

}  // namespace desktop
