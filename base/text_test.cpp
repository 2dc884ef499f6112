/*
 * Runs the text helpers and the whole-number parser on literal inputs, with no state shared
 * between the cases.
 */
#include "base/text.h"

#include "base/number.h"

#include <doctest/doctest.h>

#include <cstdint>

TEST_CASE("white space of every kind is trimmed") {
    CHECK(base::trim("\t\u00a0 a b\u3000\n") == "a b");
    CHECK(base::trim(" \u2003\n") == "");
    CHECK(base::trim("") == "");
    CHECK(base::trim("\xff x ") == "\xff x");  // not UTF-8: kept
}

TEST_CASE("text of every script is lowered") { CHECK(base::lower("ÜBER Straße ΟΔΟΣ İ") == "über straße οδος i\u0307"); }

TEST_CASE("text in another encoding is told from UTF-8") {
    CHECK(base::is_utf8("plain, ü, 😀"));
    // In order: a byte UTF-8 never uses, a lead byte without its second, an é in Latin-1 before a
    // space, and an encoded surrogate, U+D800.
    for (const char* text : {"\xff", "\xc3", "caf\xe9 ", "\xed\xa0\x80"}) CHECK(!base::is_utf8(text));
}

TEST_CASE("a text is cut between characters") {
    CHECK(base::first_bytes("aü", 3) == "aü");
    CHECK(base::first_bytes("aü", 2) == "a");
    CHECK(base::first_bytes("ü", 1) == "");

    CHECK(base::whole_characters("aü") == "aü");
    // Three of an emoji's four bytes: the last may still come, so the cut goes before the first of
    // them.
    CHECK(base::whole_characters("a\xf0\x9f\x98") == "a");
    CHECK(base::whole_characters("a\xff") == "a\xff");  // nothing can complete it
}

TEST_CASE("a whole text as a number") {
    const struct {
        const char* text;
        std::optional<int> number;
    } cases[] = {{"0", 0},    {"+25565", 25565}, {"65536", {}}, {"-1", {}}, {"", {}},  {"+", {}},
                 {"++1", {}}, {"+-1", {}},       {"1.5", {}},   {" 1", {}}, {"1 ", {}}};
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(base::whole_number<std::uint16_t>(c.text) == c.number);
        // A minus is refused even where the type could hold the value.
        CHECK(base::whole_number<std::int16_t>("-1") == std::nullopt);
    }
}
