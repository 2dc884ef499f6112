#include "Vornick-core/content/arriving.h"

#include "base/cancelled.h"

#include <condition_variable>
#include <mutex>
#include <set>

namespace Vornick_core {
namespace {

struct Arrivals {
    std::mutex mutex;
    std::condition_variable_any one_ended;
    std::multiset<fs::path> instances;
};

Arrivals& arrivals() {
    static Arrivals arrivals;
    return arrivals;
}

}  // namespace

ArrivingContent::ArrivingContent(const Launcher& launcher, const std::string& instance_id)
    : instance_(launcher.paths.instance_dir(instance_id)) {
    const std::lock_guard lock(arrivals().mutex);
    arrivals().instances.insert(instance_);
}

ArrivingContent::~ArrivingContent() {
    const std::lock_guard lock(arrivals().mutex);
    arrivals().instances.erase(arrivals().instances.find(instance_));
    arrivals().one_ended.notify_all();
}

void wait_for_content(const Launcher& launcher, const std::string& instance_id, const OnProgress& progress,
                      const std::stop_token& stop) {
    const fs::path instance = launcher.paths.instance_dir(instance_id);
    const auto all_there = [&] { return !arrivals().instances.contains(instance); };
    std::unique_lock lock(arrivals().mutex);
    if (all_there()) return;
    lock.unlock();
    progress({instance_id, LaunchStage::awaiting_content, "Waiting for content that is being installed"});
    lock.lock();
    arrivals().one_ended.wait(lock, stop, all_there);
    base::throw_if_cancelled(stop);
}

}  // namespace Vornick_core
