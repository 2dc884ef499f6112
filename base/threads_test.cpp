/*
 * Checks the order and concurrency of Workers, what their destructor drops or waits for, and both
 * ways in which a TimeLimit fires. Latches and promises force the interleavings.
 */
#include "base/threads.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <latch>

TEST_CASE("one worker keeps the order, several work at once") {
    std::vector<int> order;
    std::latch all(100);
    // Declared after what its tasks use, so its thread is joined before they go. One thread makes
    // the unlocked push_back sound, and the latch makes the result visible here.
    base::Workers one(1);
    for (int i = 0; i < 100; ++i)
        one.post([&, i] {
            order.push_back(i);
            all.count_down();
        });
    all.wait();
    CHECK(order.size() == 100);
    CHECK(std::is_sorted(order.begin(), order.end()));

    std::latch together(3);  // passes only when three tasks run at the same time
    base::Workers three(3);
    for (int i = 0; i < 2; ++i) three.post([&] { together.arrive_and_wait(); });
    // This thread is the third arrival beside the two tasks.
    together.arrive_and_wait();
}

TEST_CASE("the end drops what has not begun and waits for the rest") {
    std::latch begun(1);
    std::promise<void> go_on;
    bool finished = false, dropped = true;
    // Outlives the block, since it must release the first task while the destructor of the workers
    // is already waiting for it.
    std::jthread later;
    {
        base::Workers workers(1);
        workers.post([&] {
            begun.count_down();
            go_on.get_future().wait();
            finished = true;
        });
        workers.post([&] { dropped = false; });
        begun.wait();
        later = std::jthread([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            go_on.set_value();
        });
    }
    CHECK(finished);
    CHECK(dropped);
}

TEST_CASE("a time limit stops by itself, or with the outer stop") {
    const auto wait_for = [](const std::stop_token& stop) {
        std::promise<void> stopped;
        // Runs at once if the stop came before, so the wait cannot miss it.
        const std::stop_callback on_stop(stop, [&] { stopped.set_value(); });
        stopped.get_future().wait();
    };
    wait_for(base::TimeLimit(std::chrono::milliseconds(1)).token());

    std::stop_source outer;
    // With an hour on the clock, only the outer stop can fire in time.
    const base::TimeLimit limit(std::chrono::hours(1), outer.get_token());
    CHECK_FALSE(limit.token().stop_requested());
    outer.request_stop();
    wait_for(limit.token());
}
