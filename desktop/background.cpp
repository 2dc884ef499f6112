#include "desktop/background.h"

#include <chrono>

namespace desktop {

void Background::quit() {
    quitting_.request_stop();
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    const auto threads = threads_.lock();
    for (const std::future<void>& thread : *threads) thread.wait_until(end);
}

void Background::start(std::function<void(std::stop_token)> work) {
    auto threads = threads_.lock();
    std::erase_if(*threads, [](const std::future<void>& thread) {
        return thread.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    threads->push_back(std::async(std::launch::async, std::move(work), quitting_.get_token()));
}

}  // namespace desktop
