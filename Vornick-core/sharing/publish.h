// Publishing an instance as a packwiz pack in a public repository of its player, and bringing that up to date.
#pragma once

#include "Vornick-core/launcher.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace Vornick_core {

struct PublishProgress {
    std::string stage;  // "start", "writing", "commit", "ref"
    std::string file;   // always empty
    std::uint64_t done_bytes = 0, total_bytes = 0;

    static json::Fields json_fields();
};

struct PublishResult {
    bool needs_confirm = false;         // nothing was published: the player has to agree first
    std::vector<std::string> embedded;  // to the upload of these files
    std::vector<std::string> personal;  // and of these logs, worlds and what may be private
    bool new_key = false;               // or to what replace_key says
    bool newer = false;                 // or to what replace_newer says
    std::optional<PackShare> share;     // as it is now
    std::vector<std::string> left_out;  // of what was published, as PackContent has them
    bool cancelled = false;             // before anything was public
    bool unconfirmed = false;           // the host has everything, and may still publish it

    static json::Fields json_fields();
};

struct PublishRequest {
    std::string instance_id;
    std::string config_id;                    // blank: the share's own
    GitHost host = GitHost::github;           // for the first time; later ones go where that went
    std::vector<std::string> agreed_on = {};  // the files that an earlier answer named
    // The files that the player saw ticked, if they looked: all others are asked about.
    std::optional<std::vector<std::string>> shown = {};
    // Even if the pack was signed with another key, and those who installed it will refuse this version and all later.
    bool replace_key = false;
    // Even if the repository has a publication that this instance knows nothing of, and friends lose what came with it.
    bool replace_newer = false;
};

// Ends without an error when it is cancelled. Whatever interrupts it, the next one goes on. Throws CoreError.
PublishResult publish_pack(Launcher&, const PublishRequest&, const std::function<void(const PublishProgress&)>&,
                           const std::stop_token& = {});

// Forgets the share; the repository stays.
void disconnect_share(Launcher&, const std::string& instance_id);

}  // namespace Vornick_core
