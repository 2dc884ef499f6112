// What the game joins right after it starts.
#pragma once

#include "base/json.h"

#include <string>
#include <string_view>
#include <variant>

namespace Vornick_core {

// Equality compares `ip`, so two QuickPlay values are equal when they hold the same alternative
// with equal text.
struct QuickPlayServer {
    static constexpr std::string_view kind = "server";

    std::string ip;

    static json::Fields json_fields();
    bool operator==(const QuickPlayServer&) const = default;
};

// Has the same shape as QuickPlayServer but stays a type of its own, so the variant tells them
// apart.
struct QuickPlayWorld {
    static constexpr std::string_view kind = "world";

    std::string folder;

    static json::Fields json_fields();
    bool operator==(const QuickPlayWorld&) const = default;
};

using QuickPlay = std::variant<QuickPlayServer, QuickPlayWorld>;

}  // namespace Vornick_core
