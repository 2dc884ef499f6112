/*
 * Runs posted tasks on a set of threads, gives out exclusive turns by key, and makes waits that a
 * stop token cuts short. The threads of Workers share one queue under one mutex: post wakes a
 * thread, which takes the front task and runs it unlocked. Turns share one process-wide set of
 * taken keys.
 */
#include "base/threads.h"

#include "base/cancelled.h"

#include <set>
#include <system_error>
#include <utility>

#include <malloc.h>

namespace base {
namespace {

// Its first call sets the allocator up, which two threads must not do at once. Where another one has taken the system's
// place, as under a sanitizer, nobody else has done it before.
[[maybe_unused]] const int allocator_is_ready = ::malloc_trim(0);

}  // namespace

Workers::Workers(std::size_t size) {
    try {
        for (std::size_t i = 0; i < size; ++i) threads_.emplace_back([this] { work(); });
    } catch (const std::system_error&) {
        if (threads_.empty()) throw;
    }
}

Workers::~Workers() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    changed_.notify_all();
    // Joins the threads, with the lock released because work needs the mutex to see ending_.
    threads_.clear();
}

void Workers::post(std::function<void()> task) {
    {
        const std::lock_guard lock(mutex_);
        tasks_.push_back(std::move(task));
    }
    changed_.notify_one();
}

void Workers::work() {
    const auto has_news = [this] { return ending_ || !tasks_.empty(); };
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, has_news);
        if (ending_) return;
        auto task = std::exchange(tasks_.front(), nullptr);
        tasks_.pop_front();
        ++busy_;
        lock.unlock();
        task();
        // Destroys what the task captured while the mutex is free, so that a destructor may call
        // post without a deadlock.
        task = nullptr;
        lock.lock();
        // Only the thread that brings busy_ to 0 stays for the two seconds; of three busy ones,
        // those that leave 2 and 1 go back at once.
        if (--busy_ > 0 || changed_.wait_for(lock, std::chrono::seconds(2), has_news)) continue;
        lock.unlock();
        ::malloc_trim(0);  // else each thread keeps what its largest task once took
        lock.lock();
    }
}

namespace {

struct Turns {
    std::mutex mutex;
    std::condition_variable_any given_back;
    std::set<std::string> taken;
};

Turns& turns() {
    static Turns turns;
    return turns;
}

}  // namespace

Turn::Turn(std::string key, const std::stop_token& stop) : key_(std::move(key)) {
    Turns& all = turns();
    std::unique_lock lock(all.mutex);
    all.given_back.wait(lock, stop, [&] { return !all.taken.contains(key_); });
    // The wait also ends on a stop while another thread holds the key, so this must come before
    // the insert.
    throw_if_cancelled(stop);
    all.taken.insert(key_);
}

Turn::~Turn() {
    Turns& all = turns();
    const std::lock_guard lock(all.mutex);
    all.taken.erase(key_);
    // Waiters for different keys share this condition; waking just one could pick a thread whose
    // key is still taken.
    all.given_back.notify_all();
}

void sleep(std::chrono::milliseconds time, const std::stop_token& stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any never;
    never.wait_for(lock, stop, time, [] { return false; });
    throw_if_cancelled(stop);
}

// Destroying the limit stops and joins clock_ first, which ends its wait early and fires the token
// too.
TimeLimit::TimeLimit(std::chrono::milliseconds limit, std::stop_token outer)
    : on_outer_stop_(std::move(outer), [this] { stop_.request_stop(); }), clock_([this, limit](std::stop_token ended) {
          std::mutex mutex;
          std::unique_lock lock(mutex);
          std::condition_variable_any never;
          never.wait_for(lock, ended, limit, [] { return false; });
          stop_.request_stop();
      }) {}

}  // namespace base
