#include "desktop/operations.h"

#include <utility>

namespace desktop {

Operation::Operation(Operations& operations, std::string key, IfTaken if_taken)
    : operations_(operations), key_(std::move(key)) {
    std::stop_source older(std::nostopstate);
    {
        auto by_key = operations_.by_key_.lock();
        const auto [entry, is_free] = by_key->emplace(key_, stop_);
        if (!is_free && if_taken == IfTaken::refuse) throw Busy();
        if (!is_free) older = std::exchange(entry->second, stop_);
    }
    older.request_stop();  // runs callbacks, so not under the lock
}

void Operation::quit() {
    if (!stop_.stop_requested()) quitting_.request_stop();
    stop_.request_stop();
}

void Operation::end() {
    auto by_key = operations_.by_key_.lock();
    const auto entry = by_key->find(key_);
    if (entry != by_key->end() && entry->second == stop_) by_key->erase(entry);  // else another one has the key
}

bool Operations::any_under_way(const std::string& beginning) {
    auto by_key = by_key_.lock();
    const auto first = by_key->lower_bound(beginning);
    return first != by_key->end() && first->first.starts_with(beginning);
}

void Operations::cancel(const std::string& key) {
    std::stop_source stop(std::nostopstate);
    {
        auto by_key = by_key_.lock();
        if (const auto entry = by_key->find(key); entry != by_key->end()) stop = entry->second;
    }
    stop.request_stop();  // likewise
}

}  // namespace desktop
