/*
 * Puts two tables of texts through the Java version functions and compares the results exactly, so
 * the rows settle the odd spellings. After "1.", the largest 32-bit number, 4294967295, still
 * counts as a new version and gives 21, while 99999999999 does not fit and gives 8, as a missing
 * number does.
 */
#include "java/version.h"

#include <doctest/doctest.h>

TEST_CASE("the Java that a game version needs") {
    const struct {
        const char* game;
        std::uint32_t major;
    } cases[] = {
        {"1.8.9", 8},         {"1.16.5", 8},      {"1", 8},       {"1.", 8},      {"1.14 Pre-Release 5", 8},
        {"1.21-pre1", 8},     {"1.-18", 8},       {"1.+18", 17},  {"1.17.1", 16}, {"1.18", 17},
        {"1.20.4", 17},       {"1.20.5-rc1", 21}, {"1.20.6", 21}, {"1.21.4", 21}, {"1.4294967295", 21},
        {"1.99999999999", 8}, {"24w14a", 21},     {"b1.7.3", 21}, {"2.0", 21},    {"", 21},
        {" 1.8", 21},         {"26.1", 25},       {"26.2", 25},
    };
    for (const auto& c : cases) {
        CAPTURE(c.game);
        CHECK(java::major_for_minecraft(c.game) == c.major);
    }
}

TEST_CASE("versions as Java prints them") {
    const struct {
        const char *printed, *text;
        std::optional<std::uint32_t> major;
    } cases[] = {
        {"openjdk version \"1.8.0_392\"\r\nOpenJDK Runtime", "1.8.0_392", 8},
        {"openjdk version \"21.0.2\" 2024-01-16", "21.0.2", 21},
        {"\"17-ea\"", "17-ea", 17},
        {"\"11.0.22+7\"", "11.0.22+7", 11},
        {"\"9\"", "9", 9},
        {"\"1.8.0-internal\"", "1.8.0-internal", 8},
        {"\" 17.0.1\"", " 17.0.1", 17},
        {"one \" only\nversion \"17\"", "17", 17},
        {"\"\"", "", {}},
        {"\"1.\"", "1.", {}},
        {"\"early\"", "early", {}},
    };
    for (const auto& c : cases) {
        CAPTURE(c.printed);
        // A version is found even where no major number can be read: "early" keeps its text and
        // leaves `major` empty.
        const auto version = java::parse_version(c.printed);
        REQUIRE(version);
        CHECK(version->text == c.text);
        CHECK(version->major == c.major);
    }
    // The quotes must open and close on one line; here a line break comes between them, so nothing
    // is found.
    CHECK(!java::parse_version("Error: no \"version\nhere\""));
}
