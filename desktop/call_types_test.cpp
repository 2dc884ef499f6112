#include "desktop/call_types.h"

#include <doctest/doctest.h>

using namespace desktop;

TEST_CASE("file contents come as Base64 or as a list of numbers") {
    const std::string content("\0\1\xff\x61", 4);
    CHECK(json::from_text<Bytes>(R"("AAH/YQ==")").text == content);
    CHECK(json::from_text<Bytes>("[0,1,255,97]").text == content);
    CHECK(json::from_text<Bytes>(R"("")").text.empty());
    CHECK(json::from_text<Bytes>("[]").text.empty());
    CHECK_THROWS_AS(json::from_text<Bytes>("[256]"), json::Error);
    CHECK_THROWS_AS(json::from_text<Bytes>("{}"), json::Error);
}

TEST_CASE("a pair is a list of two texts") {
    CHECK(json::to_text(json::from_text<StringPair>(R"(["a","b"])")) == R"(["a","b"])");
    for (const auto* text : {"[]", R"(["a"])", R"(["a","b","c"])", R"(["a",1])"}) {
        CAPTURE(text);
        CHECK_THROWS_AS(json::from_text<StringPair>(text), json::Error);
    }
}
