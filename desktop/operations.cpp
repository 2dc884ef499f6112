#include "desktop/operations.h"

#include <utility>

namespace desktop {

Operation::Operation(Operations& operations, std::string key) : operations_(&operations), key_(std::move(key)) {
    operations_->by_key_.lock()->emplace(key_, stop_);
}

Operation::Operation(Operation&& other) noexcept
    : operations_(std::exchange(other.operations_, nullptr)), key_(std::move(other.key_)),
      stop_(std::move(other.stop_)) {}

Operation::~Operation() {
    if (!operations_) return;
    auto by_key = operations_->by_key_.lock();
    auto [entry, end] = by_key->equal_range(key_);
    while (entry != end && entry->second != stop_) ++entry;
    if (entry != end) by_key->erase(entry);
}

void Operations::cancel(const std::string& key) {
    std::stop_source stop(std::nostopstate);
    {
        auto by_key = by_key_.lock();
        const auto [first, end] = by_key->equal_range(key);
        if (first != end) stop = std::prev(end)->second;
    }
    stop.request_stop();  // runs callbacks, so not under the lock
}

}  // namespace desktop
