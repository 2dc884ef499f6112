// Instants as the records hold them: UTC with nanoseconds, RFC 3339 as text.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

namespace base {

using Instant = std::chrono::sys_time<std::chrono::nanoseconds>;

Instant now();
std::string to_text(Instant);                         // "2025-03-01T18:04:05.250Z"; fraction of 0, 3, 6 or 9 digits
std::optional<Instant> parse_instant(std::string_view);  // any UTC offset

}  // namespace base
