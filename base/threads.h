#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace base {

// Runs tasks on `size` threads in the order in which they were posted; with one thread, one after another.
// Tasks must not throw. The destructor drops what has not begun and waits for the rest.
class Workers {
public:
    explicit Workers(std::size_t size);
    ~Workers();
    void post(std::function<void()> task);

private:
    void work();

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::function<void()>> tasks_;
    bool ending_ = false;
    std::vector<std::jthread> threads_;
};

}  // namespace base
