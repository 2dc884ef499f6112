// How far the files of a plan are: which are in their places already, and which have to be fetched.
#pragma once

#include "packwiz/sync/install.h"

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace packwiz {

struct PlannedFile {
    enum class State : std::uint8_t {
        missing,
        failed,
        arrived,  // in the staging folder
        current,  // in its place already, as it shall be
        left,     // the player's world, which is no longer looked at
    };
    const Planned* planned = nullptr;
    State state = State::missing;
    std::string location = {};            // of a current one
    std::string digest = {};              // of one that has just arrived
    std::string installed = {};           // a strong one of what will be there, where it is known
    bool players = false;                 // a current one that stays as the player has it
    std::optional<Missing> missing = {};  // why it has failed
};

std::string installed_digest(const Planned&, const base::fs::path&);  // a strong one of a file that is as planned
std::string staged_name(const std::string& path);                     // in the staging folder

// Finds out what has to be fetched. The plan must outlive the result, which is in its order.
std::vector<PlannedFile> what_is_there(const Installation&, const std::vector<Planned>&, const Manifest& old,
                                       const ContentFolder&, const std::stop_token&);

}  // namespace packwiz
