#pragma once

#include <exception>
#include <stop_token>

namespace base {

// Somebody asked a long step to end. Passes every layer unchanged.
struct Cancelled : std::exception {
    const char* what() const noexcept override { return "the operation was cancelled"; }
};

inline void throw_if_cancelled(const std::stop_token& stop) {
    if (stop.stop_requested()) throw Cancelled();
}

}  // namespace base
