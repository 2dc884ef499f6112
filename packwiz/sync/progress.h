#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace packwiz {

// One report of a pack installation, on the thread that called it.
struct SyncProgress {
    enum Stage : std::uint8_t { fetching, reading, downloading, removing, finished };

    std::string message;
    std::uint64_t current = 0, total = 0;  // total 0: not counted
    std::uint8_t stage = fetching;
};
using OnSyncProgress = std::function<void(const SyncProgress&)>;

}  // namespace packwiz
