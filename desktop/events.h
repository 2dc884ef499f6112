// Events on their way to the page.
#pragma once

#include "desktop/call_types.h"

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <type_traits>

namespace desktop {

// A queue that any thread may fill. The page takes all that is there at once, as fast as it can; of a progress event
// it gets the latest value for each instance.
class Events {
public:
    template <class T>
    void emit(const Event<T>& event, const std::type_identity_t<T>& payload) {
        std::string about;
        if constexpr (requires { about = payload.instance_id; }) about = payload.instance_id;
        add({event.name, event.progress, std::move(about), json::to_text(payload)});
    }

    // Called after an event was added, on the thread that added it.
    void on_added(std::function<void()> added);

    // Empties the queue into a JSON list of pairs, name and payload. Nothing when it is empty.
    std::string take();

private:
    struct Entry {
        std::string_view name;
        bool progress;
        std::string about;
        std::string payload;
    };
    void add(Entry);

    std::mutex mutex_;
    std::deque<Entry> entries_;
    std::function<void()> added_;
};

}  // namespace desktop
