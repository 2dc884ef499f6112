#pragma once

#include "base/json.h"

#include <cstdint>
#include <string>
#include <vector>

namespace desktop {

// How the launcher ends.
struct Ending {
    bool restarts = false;
    bool asks = true;  // the user first, when that cuts something short
};

// What the page hears when the window is about to close.
struct Closing {
    std::uint32_t id = 0;
    std::vector<std::string> work;  // which that would cut short, by the keys of `Operations`
    bool restarts = false;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Closing::id>("id"),
            json::required<&Closing::work>("work"),
            json::required<&Closing::restarts>("restarts"),
        };
        return {"Closing", fields};
    }
};

}  // namespace desktop
