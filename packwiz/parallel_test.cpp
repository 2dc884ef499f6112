/*
 * Tests parallel_run: the order of results, the number of threads, failures of the work and of the
 * report, and a stop request. Latches force the timing that matters, so the outcome does not hang
 * on which thread is quicker.
 */
#include "packwiz/parallel.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <atomic>
#include <latch>
#include <mutex>
#include <numeric>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>

namespace {

using packwiz::parallel_run;

std::vector<int> numbers(int count) {
    std::vector<int> numbers(static_cast<std::size_t>(count));
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

TEST_CASE("results keep the items' order on any number of threads") {
    // `threads` is how many must really take part: 0 workers are raised to 1, 16 workers for 3
    // items are cut to 3, and without items none runs.
    struct {
        std::size_t workers;
        int items;
        std::size_t threads;
    } cases[] = {{0, 3, 1}, {1, 3, 1}, {16, 3, 3}, {4, 2000, 4}, {16, 0, 0}};
    for (const auto& c : cases) {
        CAPTURE(c.workers);
        CAPTURE(c.items);
        std::mutex mutex;
        std::set<std::thread::id> threads;
        std::latch all_there(static_cast<std::ptrdiff_t>(c.threads));
        const auto twice = [&](int number, const std::stop_token&) {
            bool first = false;
            {
                const std::lock_guard lock(mutex);
                first = threads.insert(std::this_thread::get_id()).second;
            }
            // Each thread waits at its first item until all expected ones are there. Otherwise a
            // quick thread could take every item and the count would be too low.
            if (first) all_there.arrive_and_wait();
            return 2 * number;
        };
        // Filled without a lock, since reports come on this thread alone.
        std::vector<std::size_t> positions, counts;
        const std::vector<int> results = parallel_run(
            numbers(c.items), c.workers, {}, twice, [&](std::size_t position, std::size_t finished, std::size_t total) {
                positions.push_back(position);
                counts.push_back(finished);
                CHECK(total == static_cast<std::size_t>(c.items));
            });
        CHECK(threads.size() == c.threads);
        CHECK(results.size() == static_cast<std::size_t>(c.items));
        for (std::size_t i = 0; i < results.size(); ++i) CHECK(results[i] == 2 * static_cast<int>(i));
        CHECK(std::ranges::is_sorted(counts));
        CHECK(counts.size() == results.size());
        // Reports come in the order of finishing. Sorted, without equal neighbours and as many as
        // the results, they show that each position was reported once.
        std::ranges::sort(positions);
        CHECK(std::ranges::adjacent_find(positions) == positions.end());
        CHECK(positions.size() == results.size());
    }
}

TEST_CASE("the first failure in the items' order ends the work") {
    std::atomic<int> worked = 0;
    std::latch later_failed(1);
    const auto work = [&](int number, const std::stop_token&) {
        ++worked;
        // Item 1 fails only after item 2 has got to its own failure, yet "1" must be what arrives.
        if (number == 1) later_failed.wait();
        if (number == 2) later_failed.count_down();
        if (number > 0) throw std::runtime_error(std::to_string(number));
        return number;
    };
    CHECK_THROWS_WITH(parallel_run(numbers(20), 3, {}, work), "1");
    // Items 0, 1 and 2, and perhaps 3 on the thread that 0 left free. As 3 fails too, nothing
    // after it is begun.
    CHECK(worked <= 4);
}

TEST_CASE("a failure to report arrives once all items are through") {
    std::atomic<int> worked = 0;
    const auto work = [&](int, const std::stop_token&) { return ++worked; };
    const auto progress = [](std::size_t, std::size_t, std::size_t) { throw std::runtime_error("progress"); };
    CHECK_THROWS_WITH(parallel_run(numbers(20), 3, {}, work, progress), "progress");
    // The very first report throws, and still all 20 items are worked on.
    CHECK(worked == 20);
}

TEST_CASE("after a stop request the work decides") {
    std::stop_source stop;
    const auto work = [&](int number, const std::stop_token& cancelled) {
        if (number == 4) stop.request_stop();
        return cancelled.stop_requested();
    };
    const std::vector<bool> stopped = parallel_run(numbers(10), 1, stop.get_token(), work);
    // The single worker goes in order, and item 4 asks for the stop before it looks: 4 to 9 see
    // it, which makes 6.
    CHECK(std::ranges::count(stopped, true) == 6);
}

}  // namespace
