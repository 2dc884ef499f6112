#include "base/text.h"

#include <doctest/doctest.h>

TEST_CASE("white space of every kind is trimmed") {
    CHECK(base::trim("\t\u00a0 a b\u3000\n") == "a b");
    CHECK(base::trim(" \u2003\n") == "");
    CHECK(base::trim("") == "");
    CHECK(base::trim("\xff x ") == "\xff x");  // not UTF-8: kept
}

TEST_CASE("text of every script is lowered") { CHECK(base::lower("ÜBER Straße ΟΔΟΣ İ") == "über straße οδος i\u0307"); }

TEST_CASE("text in another encoding is told from UTF-8") {
    CHECK(base::is_utf8("plain, ü, 😀"));
    for (const char* text : {"\xff", "\xc3", "caf\xe9 ", "\xed\xa0\x80"}) CHECK(!base::is_utf8(text));
}

TEST_CASE("a text is cut between characters") {
    CHECK(base::first_bytes("aü", 3) == "aü");
    CHECK(base::first_bytes("aü", 2) == "a");
    CHECK(base::first_bytes("ü", 1) == "");

    CHECK(base::whole_characters("aü") == "aü");
    CHECK(base::whole_characters("a\xf0\x9f\x98") == "a");
    CHECK(base::whole_characters("a\xff") == "a\xff");  // nothing can complete it
}
