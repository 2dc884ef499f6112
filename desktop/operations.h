// Long operations that can be cancelled, and data that several of them share.
#pragma once

#include <map>
#include <mutex>
#include <stop_token>
#include <string>

namespace desktop {

// A value behind its own lock: `guarded.lock()->insert(id)`. Hold one lock at a time, and never across a wait.
template <class T>
class Guarded {
public:
    class Access {
    public:
        explicit Access(Guarded& guarded) : lock_(guarded.mutex_), value_(&guarded.value_) {}
        T* operator->() const { return value_; }
        T& operator*() const { return *value_; }

    private:
        std::unique_lock<std::mutex> lock_;
        T* value_;
    };
    Access lock() { return Access(*this); }

private:
    std::mutex mutex_;
    T value_;
};

class Operations;

// One running operation; whoever carries it out keeps this until the end.
class Operation {
public:
    Operation(Operations&, std::string key);
    Operation(Operation&&) noexcept;
    Operation& operator=(Operation&&) = delete;
    ~Operation();

    std::stop_token stop_token() const { return stop_.get_token(); }
    bool cancelled() const { return stop_.stop_requested(); }
    void cancel() { stop_.request_stop(); }

private:
    Operations* operations_;
    std::string key_;
    std::stop_source stop_;
};

// The operations under way by key: an instance id, "__install__" or "__preflight__". Of several under one key the
// newest is the one to cancel.
class Operations {
public:
    Operation begin(std::string key) { return {*this, std::move(key)}; }
    void cancel(const std::string& key);
    bool under_way(const std::string& key) { return by_key_.lock()->contains(key); }

private:
    friend class Operation;
    Guarded<std::multimap<std::string, std::stop_source>> by_key_;
};

}  // namespace desktop
