// Whether a library or an argument applies here.
#pragma once

#include "tillvane/version.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

namespace tillvane {

using Features = std::set<std::string>;  // those that are on

// No rules allow; of the rules whose conditions hold the last one decides, and when none holds nothing is allowed.
bool allowed(const std::optional<std::vector<Rule>>&, const Features& = {});

}  // namespace tillvane
