#pragma once

#include <functional>
#include <stop_token>
#include <utility>

namespace base {

// For work on other threads that nobody needs any more once this is gone: its token fires then, or earlier with the
// outer one.
class StopScope {
public:
    explicit StopScope(std::stop_token outer) : on_outer_stop_(std::move(outer), [this] { stop_.request_stop(); }) {}
    ~StopScope() { end(); }

    std::stop_token token() const { return stop_.get_token(); }
    void end() { stop_.request_stop(); }

private:
    std::stop_source stop_;
    const std::stop_callback<std::function<void()>> on_outer_stop_;
};

}  // namespace base
