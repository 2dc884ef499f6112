#include "base/digest.h"

#include <doctest/doctest.h>

using namespace base;
using namespace std::literals;

TEST_CASE("digests") {
    const struct {
        DigestKind kind;
        std::string_view of_abc;
    } cases[] = {
        {DigestKind::md5, "900150983cd24fb0d6963f7d28e17f72"},
        {DigestKind::sha1, "a9993e364706816aba3e25717850c26c9cd0d89d"},
        {DigestKind::sha256, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
        {DigestKind::sha512,
         "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a"
         "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f"},
    };
    for (const auto& c : cases) {
        Digest digest(c.kind);
        digest.add("a");
        digest.add("bc");
        CHECK(digest.hex() == c.of_abc);
        CHECK(hex_digest(c.kind, "abc") == c.of_abc);
    }
}

TEST_CASE("Base64 both ways") {
    const struct {
        std::string_view bytes, text;
    } cases[] = {{"", ""}, {"\xfb\xff", "+/8="}, {"a\0b"sv, "YQBi"}, {"abcd", "YWJjZA=="}};
    for (const auto& c : cases) {
        CHECK(base64(c.bytes) == c.text);
        CHECK(from_base64(c.text) == c.bytes);
    }
    CHECK(from_base64("-_8") == "\xfb\xff");
    for (const char* wrong : {"YQ!i", "Y", "YQBi YQBi"}) CHECK(!from_base64(wrong));
}
