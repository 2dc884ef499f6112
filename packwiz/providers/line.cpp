/*
 * Spaces out requests to one service and repeats those answered with 429. send() takes a turn,
 * sends without holding the lock, then lets heed() turn the reply's headers into the earliest
 * times for the next turns. Those times and the count of waiting players are shared by all threads
 * under mutex_.
 */
#include "packwiz/providers/line.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace packwiz {
namespace {

using namespace std::chrono_literals;

constexpr auto longest_wait = 2min;
constexpr int reserve = 30;  // requests that the background leaves to the player

// Nothing for a header that is absent, negative, too large for an int or does not start with a
// number.
std::optional<int> number(const http::Response& reply, std::string_view header) {
    const std::string text = reply.header(header).value_or("");
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end == text.data() || value < 0) return std::nullopt;
    return value;
}

}  // namespace

bool Line::is_worth_waiting(const http::Response& refusal) {
    return http::retry_after(refusal).value_or(0s) <= longest_wait;
}

// Each pass of the loop looks at everything afresh, since another thread may have taken the turn
// or a player may have arrived during the wait.
void Line::wait_for_turn(Urgency urgency, const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    const bool player = urgency == Urgency::waiting;
    players_waiting_ += player;
    while (!stop.stop_requested()) {
        const auto until = player ? next_ : std::max(next_, next_in_background_);
        if (!player && players_waiting_ > 0) changed_.wait(lock, stop, [this] { return players_waiting_ == 0; });
        else if (until > Clock::now()) changed_.wait_until(lock, stop, until, [] { return false; });
        else break;
    }
    // Must also happen on a stop, before the throw, or background requests would wait for a player
    // who has left.
    players_waiting_ -= player;
    if (player) changed_.notify_all();
    base::throw_if_cancelled(stop);
    // Claims the turn while the lock is still held, so the next thread sees it taken. A cancelled
    // caller never gets here and uses up no turn.
    next_ = Clock::now() + spacing_;
}

// Modrinth says how many requests are left and in how many seconds all are back. The next one is back much sooner.
void Line::heed(const http::Response& reply, int attempt) {
    const std::optional<int> left = number(reply, "x-ratelimit-remaining"), reset = number(reply, "x-ratelimit-reset");
    std::chrono::milliseconds pause = {};
    if (reply.status == 429 && is_worth_waiting(reply)) {
        // The service's own wait comes first. Failing that, the pause grows fourfold with each
        // attempt, 750 ms, 3 s, 12 s, 48 s, but not beyond the reset: with 20 seconds to go, the
        // fourth attempt waits 21 s. With neither header it is 600 ms per attempt so far.
        if (const auto asked = http::retry_after(reply)) pause = *asked;
        else if (!reset) pause = attempt * 600ms;
        else  // whole seconds: 0 may be most of one
            pause = std::min<std::chrono::milliseconds>(std::chrono::seconds(*reset) + 1s,
                                                        750ms * (1 << 2 * (attempt - 1)));
    }

    const std::lock_guard lock(mutex_);
    const auto now = Clock::now();
    // Taking the later time keeps a reply without a pause from cutting short one that another
    // thread's reply asked for.
    next_ = std::max(next_, now + pause);
    // With 29 or fewer requests left, the background pauses until the reset, for two minutes at
    // most, while players go on.
    if (left && reset && *left < reserve)
        next_in_background_ = now + std::min<std::chrono::milliseconds>(std::chrono::seconds(*reset), longest_wait);
}

http::Response Line::send(const http::Request& request, Urgency urgency, const std::stop_token& stop) {
    for (int attempt = 1;; ++attempt) {
        wait_for_turn(urgency, stop);
        http::Response reply = http::send(request, stop);
        heed(reply, attempt);
        // Each repeat queues again through wait_for_turn(), where the pause set by heed() takes
        // effect.
        if (reply.status != 429 || attempt == attempts || !is_worth_waiting(reply)) return reply;
    }
}

}  // namespace packwiz
