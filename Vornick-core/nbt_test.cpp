/*
 * Checks the NBT reader against documents written out byte by byte, and the writer at its limit
 * for texts. Small helpers wrap tags in a root compound and turn a thrown error into its message,
 * so that damaged and sound documents can share one table.
 */
#include "Vornick-core/nbt.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

std::string document(const std::string& tags) { return std::string("\x0A\0\0", 3) + tags + '\0'; }

std::string repeated(std::string_view text, int times) {
    std::string out;
    while (times-- > 0) out += text;
    return out;
}

// Asks for a member because parse() alone looks no further than the root's name; members() walks
// the whole compound. An empty result means that nothing was thrown.
std::string failure(const std::string& bytes) {
    try {
        nbt::parse(bytes).members({"x"});
        return "";
    } catch (const nbt::Error& error) { return error.what(); }
}

}  // namespace

TEST_CASE("a damaged document is an error, whatever it claims") {
    using namespace std::literals;
    const struct {
        std::string bytes, error;
    } cases[] = {
        {"", "unexpected end of file"},
        {"\x01\0\0\1"s, "the document is not a compound"},
        {"\x0A\0\0"s, "unexpected end of file"},
        {document("\x01\0\1x\1"s), ""},
        {document("\x01\0\1x\1\x01\0\1x\1"s), "duplicate field `x`"},
        {document("\x0D\0\0"s), "unknown tag 13"},
        {document("\x07\0\0\x7F\xFF\xFF\xFF"s), "unexpected end of file"},  // a byte array of 2 GB
        {document("\x0C\0\0\x7F\xFF\xFF\xFF"s), "unexpected end of file"},  // longs for 16 GB
        {document("\x09\0\0\x0A\0\0\xFF\xFF"s), "unexpected end of file"},  // more compounds than bytes
        {document("\x09\0\0\0\x7F\xFF\xFF\xFF"s), "a list without a type is not empty"},
        {document("\x09\0\0"s + repeated("\x09\0\0\0\1"s, 100'000)), "nested too deeply"},
        {document(repeated("\x0A\0\0"s, 100'000)), "nested too deeply"},
        {"\x0A\0\0"s + repeated("\x0A\0\0"s, 500) + std::string(501, '\0'), ""},
    };
    // The last case passes because its 500 inner compounds reach only depth 501. The two with
    // 100,000 levels stop at depth 513, long before their bytes run out.
    for (const auto& c : cases) {
        CAPTURE(c.error);
        CHECK(failure(c.bytes) == c.error);
    }
    // Begins with the gzip bytes, so it is handed to zlib and not returned as it is.
    CHECK_THROWS_AS(nbt::unpack("\x1F\x8B\x08 and no more"), nbt::Error);
}

TEST_CASE("whole numbers are read from any whole type that they fit") {
    using namespace std::literals;
    const std::string bytes =
        document("\x03\0\1i\0\0\1\x2C"s + "\x04\0\1l\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"s + "\x05\0\1f\0\0\0\0"s);
    const auto [i, l, f] = nbt::parse(bytes).members({"i", "l", "f"});
    // 01 2C is 300, which fits 64 bits but not the 127 of an int8_t. Below, eight bytes FF are -1
    // and fit even there, while a float is refused although it holds 0.
    CHECK(i->integer<std::int64_t>() == 300);
    CHECK_THROWS_AS(i->integer<std::int8_t>(), nbt::Error);
    CHECK(l->integer<std::int8_t>() == -1);
    CHECK_THROWS_AS(f->integer<std::int32_t>(), nbt::Error);
    CHECK_THROWS_AS(i->text(), nbt::Error);
}

TEST_CASE("texts too long for the format are refused") {
    nbt::Writer writer;
    // Exactly the most that two bytes can count. The next text leaves room for two bytes, too few
    // for its last character.
    writer.string("x", std::string(65'535, 'a'));
    CHECK_THROWS_AS(writer.string("x", std::string(65'533, 'a') + "\U0001F30D"), nbt::Error);
}
