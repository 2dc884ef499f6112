/*
 * Runs numbered work on a pool of threads while the caller's thread waits and reports. The tasks
 * put finished positions into a list under one mutex; the caller takes the list, lets go of the
 * mutex and calls `progress`. Failures are kept until every position has ended, and one from
 * `progress` goes before one from `work`.
 */
#include "packwiz/parallel.h"

#include "base/threads.h"

#include <algorithm>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <tuple>
#include <utility>

namespace packwiz {

void run_positions(std::size_t count, std::size_t workers, const std::function<void(std::size_t)>& work,
                   const OnFinished& progress) {
    if (count == 0) return;
    // The tasks refer to these, so they stand before `threads` and are destroyed after it.
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::size_t> finished;  // not reported yet
    std::size_t ended = 0, first_failed = count;
    std::exception_ptr work_failure, progress_failure;

    base::Workers threads(std::clamp<std::size_t>(workers, 1, count));
    for (std::size_t position = 0; position < count; ++position) {
        threads.post([&, position] {
            std::unique_lock lock(mutex);
            // With a failure at 5, position 6 is passed over but 3 still runs, as its failure
            // would come first.
            if (position < first_failed) {
                lock.unlock();
                std::exception_ptr failure;
                try {
                    work(position);
                } catch (...) { failure = std::current_exception(); }
                lock.lock();
                if (!failure) finished.push_back(position);
                else if (position < first_failed) std::tie(first_failed, work_failure) = std::pair(position, failure);
            }
            ++ended;
            // Under the mutex, so the caller cannot see the last end and destroy `changed` during
            // this call.
            changed.notify_one();
        });
    }

    std::size_t reported = 0;
    for (bool all = false; !all;) {
        std::unique_lock lock(mutex);
        changed.wait(lock, [&] { return !finished.empty() || ended == count; });
        // Read under the same lock as the list, so the last round misses no position.
        all = ended == count;
        const std::vector<std::size_t> news = std::exchange(finished, {});
        lock.unlock();
        for (const std::size_t position : news) {
            ++reported;
            if (!progress || progress_failure) continue;
            try {
                progress(position, reported, count);
            } catch (...) { progress_failure = std::current_exception(); }
        }
    }
    if (progress_failure) std::rethrow_exception(progress_failure);
    if (work_failure) std::rethrow_exception(work_failure);
}

}  // namespace packwiz
