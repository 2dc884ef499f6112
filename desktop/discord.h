// What the user's Discord shows of them: the game they play, else that they are in the launcher.
#pragma once

#include "Vornick-core/instance.h"
#include "base/threads.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace desktop {

namespace discord {

struct Assets {
    std::string large_image = "vornick-logo", large_text = "Vornick Launcher";
    std::optional<std::string> small_image, small_text;
    static json::Fields json_fields();
};
struct Button {
    std::string label, url;
    static json::Fields json_fields();
};
struct Timestamps {
    std::int64_t start = 0;  // seconds since 1970
    static json::Fields json_fields();
};
struct Activity {
    std::string state, details;
    std::optional<Timestamps> timestamps;
    Assets assets;
    std::vector<Button> buttons;
    static json::Fields json_fields();
};

class Connection;

}  // namespace discord

// Functions return at once; the rest happens on a thread of its own. Nothing is told of failures, and the next change
// connects anew. Off for good when the deployer has not registered the launcher with Discord.
class Discord {
public:
    Discord();
    ~Discord();

    void allow(bool);  // the user's setting; at first not allowed
    void game_started(const Vornick_core::Instance&);
    void game_ended(const std::string& instance_id);

private:
    struct Game {
        std::string instance_id;
        discord::Activity activity;
    };
    void show();

    // Used on the worker alone.
    bool allowed_ = false;
    std::vector<Game> games_;  // that run; the newest is shown
    std::unique_ptr<discord::Connection> connection_;

    base::Workers worker_{1};
};

}  // namespace desktop
