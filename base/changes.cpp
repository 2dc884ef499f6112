/*
 * Lays members over a JSON record: named keys are set, others stay.
 */
#include "base/changes.h"

#include <nlohmann/json.hpp>

namespace json {

Document replaced(Document record, const Value& members) {
    for (const auto& [key, member] : members.items()) (*record)[key] = member;
    return record;
}

}  // namespace json
