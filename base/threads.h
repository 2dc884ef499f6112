#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

namespace base {

// Runs tasks in the order in which they were posted on `size` threads, or as many as the system allows; with one
// thread, one after another. Tasks must not throw. The destructor drops what has not begun and waits for the rest.
// Once there has been nothing to do for a while, memory that is no longer used goes back to the system.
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
    std::size_t busy_ = 0;  // threads
    bool ending_ = false;
    std::vector<std::jthread> threads_;
};

// One thread at a time has the turn for a key; others wait for it, or throw base::Cancelled once asked to stop.
class Turn {
public:
    Turn(std::string key, const std::stop_token&);
    ~Turn();
    Turn(const Turn&) = delete;

private:
    const std::string key_;
};

// Throws base::Cancelled as soon as it is asked to stop.
void sleep(std::chrono::milliseconds, const std::stop_token&);

// Gives a stop token that fires after a while, or earlier with the outer one.
class TimeLimit {
public:
    explicit TimeLimit(std::chrono::milliseconds, std::stop_token outer = {});
    std::stop_token token() const { return stop_.get_token(); }

private:
    std::stop_source stop_;
    std::stop_callback<std::function<void()>> on_outer_stop_;
    std::jthread clock_;
};

}  // namespace base
