#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace base {

// A UUID in any of its usual forms: with hyphens, also in braces or after "urn:uuid:", or as 32 digits. The result
// is the one form that records hold: lower case, 8-4-4-4-12.
std::optional<std::string> parse_uuid(std::string_view);

std::string random_uuid();  // version 4

}  // namespace base
