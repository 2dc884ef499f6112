/*
 * Converts between RFC 3339 text, dates with their offset, and UTC instants. parse_date_time takes
 * the text apart from the front through a Reader, whose methods consume what they accept and throw
 * otherwise. parse_instant builds on it, turns its errors into an empty result and subtracts the
 * offset. Writing an instant goes the other way, through a DateTime with offset zero.
 */
#include "base/time.h"

#include <fmt/format.h>

#include <cstdlib>

namespace base {
namespace {

using namespace std::chrono;

// Reads RFC 3339 from the front.
struct Reader {
    // Shrinks with each character taken; whatever is left after the offset counts as trailing
    // input.
    std::string_view rest;

    char take() {
        if (rest.empty()) throw DateTimeEndError();
        const char c = rest.front();
        rest.remove_prefix(1);
        return c;
    }
    void expect(std::string_view allowed) {
        if (allowed.find(take()) == allowed.npos) throw DateTimeCharacterError();
    }
    int number(int digits, int min, int max) {
        int value = 0;
        for (int i = 0; i < digits; ++i) {
            const char c = take();
            if (c < '0' || c > '9') throw DateTimeCharacterError();
            value = value * 10 + (c - '0');
        }
        // Checked once the digits are read; with at most four of them the int cannot overflow.
        if (value < min || value > max) throw DateTimeError("input is out of range");
        return value;
    }
    int fraction() {  // digits after the ninth are dropped
        // The first digit is required, so "05.Z" fails. ".25" gives 200'000'000 + 5 * 10'000'000 =
        // 250'000'000. The ninth digit has unit 1, and from the tenth on the division has left 0.
        int nanoseconds = number(1, 0, 9) * 100'000'000;
        for (int unit = 10'000'000; !rest.empty() && rest.front() >= '0' && rest.front() <= '9'; unit /= 10)
            nanoseconds += number(1, 0, 9) * unit;
        return nanoseconds;
    }
    minutes offset() {
        const char sign = take();
        if (sign == 'Z' || sign == 'z') return minutes(0);
        if (sign != '+' && sign != '-') throw DateTimeCharacterError();
        const int hour = number(2, 0, 23);
        expect(":");
        const minutes size = hours(hour) + minutes(number(2, 0, 59));
        return sign == '-' ? -size : size;
    }
};

}  // namespace

DateTimeCharacterError::DateTimeCharacterError() : DateTimeError("input contains invalid characters") {}
DateTimeEndError::DateTimeEndError() : DateTimeError("premature end of input") {}

DateTime parse_date_time(std::string_view text) {
    Reader reader{text};
    DateTime out;
    const year y(reader.number(4, 0, 9999));
    reader.expect("-");
    const month m(static_cast<unsigned>(reader.number(2, 1, 12)));
    reader.expect("-");
    out.date = y / m / day(static_cast<unsigned>(reader.number(2, 1, 31)));
    reader.expect("Tt ");
    out.hour = reader.number(2, 0, 23);
    reader.expect(":");
    out.minute = reader.number(2, 0, 59);
    reader.expect(":");
    // A 60 is accepted in any minute; parse_instant then adds it up, so 23:59:60 becomes 00:00:00
    // of the next day.
    out.second = reader.number(2, 0, 60);
    if (reader.rest.starts_with('.')) {
        reader.take();
        out.nanosecond = reader.fraction();
    }
    out.offset = reader.offset();
    if (!reader.rest.empty()) throw DateTimeError("trailing input");
    // The day was only held to 1 to 31, so 30 February gets as far as this.
    if (!out.date.ok()) throw DateTimeError("no possible date and time matching input");
    return out;
}

std::string to_text(const DateTime& in) {
    std::string text = fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", static_cast<int>(in.date.year()),
                                   static_cast<unsigned>(in.date.month()), static_cast<unsigned>(in.date.day()),
                                   in.hour, in.minute, in.second);
    // Takes the shortest group of three digits that loses nothing: 1'500'000 is no whole number of
    // milliseconds, so it is written as 1'500 microseconds, ".001500".
    if (in.nanosecond % 1'000 != 0) text += fmt::format(".{:09}", in.nanosecond);
    else if (in.nanosecond % 1'000'000 != 0) text += fmt::format(".{:06}", in.nanosecond / 1'000);
    else if (in.nanosecond != 0) text += fmt::format(".{:03}", in.nanosecond / 1'000'000);
    if (in.offset == minutes(0)) return text + 'Z';
    // The sign is read from the offset itself, as minus 30 minutes has 0 hours and would lose it.
    const int offset = std::abs(static_cast<int>(in.offset.count()));
    return text + fmt::format("{}{:02}:{:02}", in.offset < minutes(0) ? '-' : '+', offset / 60, offset % 60);
}

Instant now() { return time_point_cast<nanoseconds>(system_clock::now()); }

std::string to_text(Instant instant) {
    // Rounds down even before 1970, so the time of day is not negative: one millisecond before the
    // epoch is 23:59:59.999 of the day before.
    const auto midnight = floor<days>(instant);
    const hh_mm_ss time(instant - midnight);
    return to_text(DateTime{midnight, static_cast<int>(time.hours().count()), static_cast<int>(time.minutes().count()),
                            static_cast<int>(time.seconds().count()), static_cast<int>(time.subseconds().count())});
}

std::optional<Instant> parse_instant(std::string_view text) try {
    const DateTime in = parse_date_time(text);
    // Nanoseconds in 64 bits reach from 1677 to 2262.
    if (in.date.year() < year(1678) || in.date.year() > year(2261)) return std::nullopt;
    return sys_days(in.date) + hours(in.hour) + minutes(in.minute) + seconds(in.second) + nanoseconds(in.nanosecond) -
           in.offset;
} catch (const DateTimeError&) { return std::nullopt; }

}  // namespace base
