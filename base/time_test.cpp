/*
 * Checks reading and writing of instants and of dates with offsets through pairs of text and
 * expected outcome. Instants are compared after conversion to UTC, dates by getting their own text
 * back, and bad input by the message of its error.
 */
#include "base/time.h"

#include <doctest/doctest.h>

using base::parse_date_time, base::parse_instant, base::to_text;

TEST_CASE("an instant is written in UTC with the shortest exact fraction") {
    // In the fourth pair the digits after the ninth go, leaving 100 nanoseconds. In the sixth, a
    // negative offset is added: 23:59:59.5 plus 30 minutes falls on the next day.
    struct {
        const char* text;
        const char* written;
    } cases[] = {
        {"2025-03-01T18:04:05Z", "2025-03-01T18:04:05Z"},
        {"2025-03-01T18:04:05.25Z", "2025-03-01T18:04:05.250Z"},
        {"2025-03-01t18:04:05.0015z", "2025-03-01T18:04:05.001500Z"},
        {"2025-03-01 18:04:05.00000010099Z", "2025-03-01T18:04:05.000000100Z"},
        {"2024-05-01T01:30:00+02:00", "2024-04-30T23:30:00Z"},
        {"1969-12-31T23:59:59.5-00:30", "1970-01-01T00:29:59.500Z"},
        {"1969-12-31T23:59:59.999Z", "1969-12-31T23:59:59.999Z"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        // Ends the test on an empty result, which the next line would dereference.
        REQUIRE(parse_instant(c.text));
        CHECK(to_text(*parse_instant(c.text)) == c.written);
    }
    CHECK(parse_instant(to_text(base::now())));
    CHECK_FALSE(parse_instant("2025-03-01"));
    CHECK_FALSE(parse_instant("9999-01-01T00:00:00Z"));  // beyond 64 bits of nanoseconds
}

TEST_CASE("a date and time keeps its offset") {
    // Year 0 and second 60 survive because no instant is made of them.
    for (const char* text : {"2011-06-28T22:00:00+02:00", "0000-01-01T00:00:00-11:30", "2016-12-31T23:59:60Z"})
        CHECK(to_text(parse_date_time(text)) == text);
}

TEST_CASE("a bad date and time says what is wrong") {
    // "+0200" fails where the colon is due, and ".Z" where a first digit is. Month 13 breaks its
    // range at once, while 30 February passes the range for days and fails as a date.
    struct {
        const char* text;
        const char* error;
    } cases[] = {
        {"", "premature end of input"},
        {"2025-03-01T18:04", "premature end of input"},
        {"2025-03-01T18:04:05", "premature end of input"},
        {"2025-03-01T18:04:05+0200", "input contains invalid characters"},
        {"2025-03-01T18:04:05.Z", "input contains invalid characters"},
        {"2025-13-01T18:04:05Z", "input is out of range"},
        {"2025-02-30T18:04:05Z", "no possible date and time matching input"},
        {"2025-02-20T18:04:05Z ", "trailing input"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK_THROWS_WITH_AS(parse_date_time(c.text), c.error, base::DateTimeError);
    }
}
