#include "desktop/operations.h"

#include <utility>

namespace desktop {

Operation::Operation(Operations& operations, std::string key) : operations_(&operations), key_(std::move(key)) {
    operations_->by_key_.lock()->insert_or_assign(key_, stop_);
}

Operation::Operation(Operation&& other) noexcept
    : operations_(std::exchange(other.operations_, nullptr)), key_(std::move(other.key_)), stop_(std::move(other.stop_)) {}

Operation::~Operation() {
    if (!operations_) return;
    auto by_key = operations_->by_key_.lock();
    const auto entry = by_key->find(key_);
    if (entry != by_key->end() && entry->second == stop_) by_key->erase(entry);
}

void Operations::cancel(const std::string& key) {
    std::stop_source stop(std::nostopstate);
    {
        auto by_key = by_key_.lock();
        const auto entry = by_key->find(key);
        if (entry != by_key->end()) stop = entry->second;
    }
    stop.request_stop();  // runs callbacks, so not under the lock
}

}  // namespace desktop
