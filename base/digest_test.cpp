/*
 * Checks digests and Base64 against known texts, and that a digest still works while the process
 * is ending. For the latter the last test starts this same program again with one skipped test,
 * which sets a flag in `last` and exits; the destructor of `last` then computes a digest and
 * reports through the exit code.
 */
#include "base/digest.h"

#include "base/http.h"
#include "base/process.h"

#include <cstdlib>

#include <doctest/doctest.h>

using namespace base;
using namespace std::literals;

namespace {

// Stands for a thread that still works when the process has nearly ended: made before all tests, it goes after them.
struct Last {
    bool computes = false;
    ~Last() {
        // _Exit replaces the 0 given to std::exit: 7 means the digest was right, 1 that it was
        // wrong.
        if (computes) std::_Exit(hex_digest(DigestKind::sha1, "").starts_with("da39a3ee") ? 7 : 1);
    }
} last;

}  // namespace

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
    // A foreign character, a lone character, whose 6 bits fill no byte, and a space in between all
    // fail.
    for (const char* wrong : {"YQ!i", "Y", "YQBi YQBi"}) CHECK(!from_base64(wrong));
}

TEST_CASE("a process ends with a digest" * doctest::skip()) {  // run by the test below
    CHECK_THROWS_AS(http::send({.url = "http://127.0.0.1:1"}), http::Error);
    last.computes = true;
    // Runs the destructors of static objects, `last` among them.
    std::exit(0);
}

TEST_CASE("digests can be computed until the very end of the process") {
    CHECK(base::run({{"/proc/self/exe", "--no-skip", "--test-case=a process ends with a digest"}}).code == 7);
}
