#pragma once

#include <chrono>
#include <stdexcept>
#include <thread>

namespace testing {

// Until `condition()` holds. Throws after a minute, so that a test fails that would wait for ever.
template <class Condition>
void wait_until(const Condition& condition) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > deadline) throw std::runtime_error("the test has waited in vain");
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace testing
