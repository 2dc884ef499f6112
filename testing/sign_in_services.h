#pragma once

#include "testing/stand_in.h"

#include <string>

namespace testing {

struct Player {
    std::string name = "PlayerOne";
    std::string id = "853c80ef3c3749fdaa49938b674adae6";
    std::string cape = "5c3ca7ee-2a49-4f1a-b1b7-4cf4f1c3e8b1";  // owned, but hidden at first
};

enum class Approval {
    given,    // whoever asks for tokens gets them
    on_page,  // once the code was entered on the verification page, which a browser can open
};

// Makes the stand-in answer a sign-in as Microsoft, Xbox Live and Minecraft do. Each step takes only what the step
// before gave out, and a refresh token is good for one use. For a refusal, serve the step's path anew.
// The player then wears what is uploaded.
void serve_sign_in(StandIn&, Approval = Approval::given, Player = {});

// A token with such claims as Minecraft gives out. `expires` is in seconds since 1970.
std::string minecraft_token(const std::string& xuid, long long expires, const std::string& signature = "signature");

}  // namespace testing
