#include "tillvane/rules.h"

#include "tillvane/platform.h"

#include <algorithm>

namespace tillvane {

static bool holds(const Rule& rule, const Features& features) {
    const RuleOs& os = rule.os;
    if (os.name && *os.name != platform::os) return false;
    if (os.arch && *os.arch != "x86_64") return false;  // documents only ever ask for "x86"
    if (os.version && !os.version->found_in(platform::os_version())) return false;
    return std::ranges::all_of(rule.features,
                               [&](const auto& feature) { return features.contains(feature.first) == feature.second; });
}

bool allowed(const std::optional<std::vector<Rule>>& rules, const Features& features) {
    if (!rules) return true;
    bool allowed = false;
    for (const Rule& rule : *rules)
        if (holds(rule, features)) allowed = rule.action == RuleAction::allow;
    return allowed;
}

}  // namespace tillvane
