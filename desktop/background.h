// Work that goes on after its command has answered.
#pragma once

#include "desktop/operations.h"

#include <functional>
#include <future>
#include <stop_token>
#include <vector>

namespace desktop {

class Background {
public:
    ~Background() { quit(); }

    // The launcher ends: asks all work to end as well, and gives it a moment to save what it knows.
    void quit();

    // Runs `work` on a thread of its own. Throws std::system_error when there can be no further thread.
    void start(std::function<void(std::stop_token quitting)> work);

    std::stop_token quitting() const { return quitting_.get_token(); }  // for commands that take long

private:
    std::stop_source quitting_;
    Guarded<std::vector<std::future<void>>> threads_;  // the destructor of each waits for its thread
};

}  // namespace desktop
