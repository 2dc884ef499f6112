#pragma once

#include "base/trash.h"

#include <optional>

namespace desktop {

// What the player removes goes to the trash. Where that fails, the page asks, and comes again with `for_good`.
inline base::Removal removal(std::optional<bool> for_good) {
    return for_good.value_or(false) ? base::Removal::for_good : base::Removal::to_trash;
}

}  // namespace desktop
