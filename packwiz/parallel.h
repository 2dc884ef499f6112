// Many items at once, on a bounded number of threads.
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <stop_token>
#include <type_traits>
#include <vector>

namespace packwiz {

// After each item, on the caller's thread: its position, how many are finished, and how many there are.
using OnFinished = std::function<void(std::size_t position, std::size_t finished, std::size_t total)>;

void run_positions(std::size_t count, std::size_t workers, const std::function<void(std::size_t position)>& work,
                   const OnFinished&);

// Calls `work(item, cancelled)` for every item, on at most `workers` threads, and answers the results in the items'
// order. After a stop request the rest still goes through `work`, which decides what that means. What `progress` throws
// is thrown again once all items are through. When `work` throws, no further item is begun, and the first failure in
// the items' order is thrown again.
template <class Item, class Work>
auto parallel_run(const std::vector<Item>& items, std::size_t workers, const std::stop_token& cancelled,
                  const Work& work, const OnFinished& progress = {}) {
    using Result = std::invoke_result_t<const Work&, const Item&, const std::stop_token&>;
    std::vector<std::optional<Result>> slots(items.size());
    const auto fill = [&](std::size_t position) { slots[position].emplace(work(items[position], cancelled)); };
    run_positions(items.size(), workers, fill, progress);

    std::vector<Result> results;
    results.reserve(slots.size());
    for (std::optional<Result>& slot : slots) results.push_back(*std::move(slot));
    return results;
}

}  // namespace packwiz
