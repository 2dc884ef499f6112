// Instants as the records hold them: UTC with nanoseconds, RFC 3339 as text.
#pragma once

#include <chrono>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace base {

using Instant = std::chrono::sys_time<std::chrono::nanoseconds>;

Instant now();
std::string to_text(Instant);                            // "2025-03-01T18:04:05.250Z"; fraction of 0, 3, 6 or 9 digits
std::optional<Instant> parse_instant(std::string_view);  // any UTC offset

// A date and time as it was written, with its offset from UTC.
struct DateTime {
    std::chrono::year_month_day date;
    int hour = 0, minute = 0, second = 0;  // second 60 is a leap second
    int nanosecond = 0;
    std::chrono::minutes offset{};

    bool operator==(const DateTime&) const = default;
};

struct DateTimeError : std::runtime_error {
    using runtime_error::runtime_error;
};
struct DateTimeCharacterError : DateTimeError {
    DateTimeCharacterError();
};  // a character where none is allowed
struct DateTimeEndError : DateTimeError {
    DateTimeEndError();
};  // the text ends too early

std::string to_text(const DateTime&);
DateTime parse_date_time(std::string_view);  // throws DateTimeError

}  // namespace base
