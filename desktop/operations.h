// Long operations that can be cancelled, and data that several of them share.
#pragma once

#include "base/error.h"

#include <map>
#include <mutex>
#include <stop_token>
#include <string>
#include <vector>

namespace desktop {

// A value behind its own lock: `guarded.lock()->insert(id)`. Hold one lock at a time, and never across a wait.
template <class T>
class Guarded {
public:
    class Access {
    public:
        explicit Access(Guarded& guarded) : lock_(guarded.mutex_), value_(&guarded.value_) {}
        T* operator->() const { return value_; }
        T& operator*() const& { return *value_; }
        T& operator*() && = delete;  // the lock would be given back before the value is used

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

// One running operation, which has its key for itself until the end.
class Operation {
public:
    Operation(const Operation&) = delete;
    ~Operation() { end(); }

    const std::string& key() const { return key_; }
    std::stop_token stop_token() const { return stop_.get_token(); }
    void cancel() { stop_.request_stop(); }
    // Fires before the other one where the launcher ends an operation that nobody had cancelled: it may go on later.
    std::stop_token quitting() const { return quitting_.get_token(); }
    void quit();
    void let_go();  // the launcher may end meanwhile without asking: it goes on by itself, or is soon done anew
    void end();     // gives the key back before the destructor does

private:
    friend class Operations;
    enum class IfTaken { refuse, take_over };
    Operation(Operations&, std::string key, IfTaken);

    Operations& operations_;
    const std::string key_;
    std::stop_source stop_, quitting_;
};

struct Busy : base::Error {
    Busy() : Error("this instance is busy", "in-use") {}
};

// The operations under way by key: an instance id for launches and everything else that nothing may happen beside;
// "export:" and an instance id, a world_key() and the like for what may; "__install__", "__import__" and "__java__".
// The page knows them, too (closing.tsx).
class Operations {
public:
    // Throws Busy while another one has the key.
    Operation begin(std::string key) { return {*this, std::move(key), Operation::IfTaken::refuse}; }
    // Cancels the other one.
    Operation take_over(std::string key) { return {*this, std::move(key), Operation::IfTaken::take_over}; }
    void cancel(const std::string& key);
    bool under_way(const std::string& key) { return by_key_.lock()->contains(key); }
    bool any_on(const std::string& instance_id);  // whatever they do with it
    std::vector<std::string> unfinished();        // what the launcher's end would cut short

private:
    friend class Operation;
    struct Entry {
        std::stop_source stop;
        bool is_let_go = false;
    };
    Guarded<std::map<std::string, Entry>> by_key_;
};

// Of work on one world, which the game may be playing meanwhile.
inline std::string world_key(const std::string& instance_id, const std::string& world) {
    return "world:" + instance_id + ":" + world;
}

// Of files that are being added to an instance, of which there may be several at once.
std::string content_key(const std::string& instance_id);

}  // namespace desktop
