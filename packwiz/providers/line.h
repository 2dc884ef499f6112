// The way to a service's API: one for each service and process, so that its limits hold for all that is asked of it.
#pragma once

#include "base/http.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

namespace packwiz {

enum class Urgency {
    waiting,     // the player looks at an empty place until the answer comes
    background,  // names and icons of a list, for instance: lets the others go first
};

class Line {
public:
    explicit Line(std::chrono::milliseconds spacing) : spacing_(spacing) {}

    static constexpr int attempts = 5;
    static bool is_worth_waiting(const http::Response& refusal);

    // Answers with any status; 429 only at the last attempt, each of which waits for as long as the service asked, or
    // at once when that is longer than anybody waits.
    // Throws http::Error and base::Cancelled.
    http::Response send(const http::Request&, Urgency, const std::stop_token&);

private:
    using Clock = std::chrono::steady_clock;

    void wait_for_turn(Urgency, const std::stop_token&);
    void heed(const http::Response&, int attempt);

    const std::chrono::milliseconds spacing_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    int players_waiting_ = 0;
    Clock::time_point next_, next_in_background_;
};

}  // namespace packwiz
