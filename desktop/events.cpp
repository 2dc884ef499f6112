#include "desktop/events.h"

namespace desktop {

void Events::on_added(std::function<void()> added) {
    const std::lock_guard lock(mutex_);
    added_ = std::move(added);
}

void Events::add(Entry entry) {
    std::function<void()> added;
    {
        const std::lock_guard lock(mutex_);
        added = added_;
        // Only past other progress, so that it never overtakes the event that began or ended its operation.
        for (auto other = entries_.rbegin(); entry.progress && other != entries_.rend() && other->progress; ++other) {
            if (other->name != entry.name || other->about != entry.about) continue;
            other->payload = std::move(entry.payload);
            return;
        }
        entries_.push_back(std::move(entry));
    }
    if (added) added();
}

std::string Events::take() {
    const std::lock_guard lock(mutex_);
    std::string batch;
    for (const Entry& entry : entries_) {
        batch += batch.empty() ? "[[\"" : ",[\"";
        batch.append(entry.name).append("\",").append(entry.payload) += ']';
    }
    if (!batch.empty()) batch += ']';
    entries_.clear();
    return batch;
}

}  // namespace desktop
