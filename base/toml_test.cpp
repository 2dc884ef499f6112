/*
 * Writes records as TOML, reads them back, and checks what bad or deeply nested input leads to.
 * Three small record types describe their fields for JSON, and the same descriptions drive both
 * directions here. Between them they hold a list of tables, a map with free keys, and an optional
 * value.
 */
#include "base/toml.h"

#include <doctest/doctest.h>

namespace {

// kept tells an absent value from false. Surplus values are ignored, which the test with a list
// and an unknown key depends on.
struct File {
    std::string path;
    std::optional<bool> kept;
    std::int64_t size = 0;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&File::path>("path"),
                                                 json::optional<&File::kept>("kept"),
                                                 json::optional<&File::size>("size")};
        return {"File", fields, json::Surplus::ignored};
    }
};
struct Group {
    std::map<std::string, File> files;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&Group::files>("files")};
        return {"Group", fields};
    }
};
// The fields put files and group before name and tags, so the writer has to move the plain values
// ahead of the tables.
struct Pack {
    std::vector<File> files;
    Group group;
    std::string name;
    std::vector<std::string> tags;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Pack::files>("files"), json::optional<&Pack::group>("group"),
            json::required<&Pack::name>("name"), json::optional<&Pack::tags>("tags")};
        return {"Pack", fields};
    }
};

}  // namespace

TEST_CASE("a record is written as TOML in the order of its fields, and reads back") {
    Pack pack;
    // A quote, a letter beyond ASCII, a backslash, a line break, DEL and a control character; only
    // the ä is written as it is.
    pack.name = "\"ä\\\n\x7f\x01";
    pack.tags = {"a", "b"};
    pack.files = {{"x", true, -1}, {"y", std::nullopt, 2}};
    // false and 0 are values and get their lines, unlike the nullopt above. The key has a slash, a
    // blank and a dot, so it must be quoted.
    pack.group.files["/mods/a b.toml"] = {"z", false, 0};
    const std::string text = base::to_toml(pack);
    // There is no [group] header, because group holds nothing but tables.
    CHECK(text == R"(name = "\"ä\\\n\u007F\u0001"
tags = ["a", "b"]

[[files]]
path = "x"
kept = true
size = -1

[[files]]
path = "y"
size = 2

[group.files."/mods/a b.toml"]
path = "z"
kept = false
size = 0
)");
    const Pack read = base::from_toml<Pack>(text);
    CHECK(read.name == pack.name);
    CHECK(read.tags == pack.tags);
    CHECK(read.files.at(1).size == 2);
    CHECK(read.group.files.at("/mods/a b.toml").path == "z");

    // The empty list is written as a plain value, the empty map as a header.
    CHECK(base::to_toml(Pack{{}, {}, "n", {}}) == "files = []\nname = \"n\"\ntags = []\n\n[group.files]\n");
}

TEST_CASE("TOML may give a record as a list; more values than fields are left out") {
    // Items of the inner list go to path, kept and size by position, and the fourth is dropped.
    // The date under an unknown key does no harm, though a date is refused where a field wants a
    // string.
    const Pack pack = base::from_toml<Pack>(R"(name='n'
files = [["a", true, 3, "more"], {path = "b", other = 2024-01-01}])");
    CHECK(pack.files.at(0).size == 3);
    CHECK(pack.files.at(1).path == "b");
}

TEST_CASE("bad TOML is refused with its place") {
    // Positions are those where the value begins, not its key: in "files = {}" the brace is at
    // column 9. A missing field has no value of its own, so the table around it is named.
    struct {
        const char* text;
        const char* error;
    } const cases[] = {
        {"", "missing field `name` at line 1 column 1"},
        {"name = 2024-01-01", "name: invalid type: date or time, expected a string at line 1 column 8"},
        {"name = \"a\"\nfiles = {}", "files: invalid type: map, expected a sequence at line 2 column 9"},
        {"name = \"a\"\n[[files]]\npath = \"b\"\nsize = 1.0",
         "files[0].size: invalid type: floating point `1.0`, expected a whole number from -9223372036854775808 to "
         "9223372036854775807 at line 4 column 8"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        try {
            base::from_toml<Pack>(c.text);
            // Throws an exception of doctest's own, which the handler below does not catch.
            FAIL("was read");
        } catch (const json::Error& error) { CHECK(error.with_path() == c.error); }
    }
    // A repeated key, a missing value, and a byte that is not UTF-8.
    for (const char* text : {"name = \"a\"\nname = \"b\"", "name =", "name = \"\xff\""})
        CHECK_THROWS_AS(base::from_toml<Pack>(text), json::Error);
}

TEST_CASE("TOML that goes down thousands of levels is refused before it can exhaust the stack") {
    const auto repeat = [](const std::string& text, int count) {
        std::string out;
        for (int i = 0; i < count; ++i) out += text;
        return out;
    };
    const std::string deep = repeat("a.", 100'000) + "a";
    // In the fifth text each brace with its key adds 61 levels, so the limit of 128 is passed
    // within the third. The two before it would hide their deep key from a scan that misjudged
    // where a string or comment ends.
    const std::string hostile[] = {
        deep + " = 1",
        "[" + deep + "]",
        "a = \"\"\"\"x\"\"\"\"\"\n" + deep + " = 1",                              // after quotes within quotes
        "a = '#' # it's\nb = \"\\\"\"\n" + deep + " = 1",                         // after quotes that are none
        repeat("{" + repeat("a . ", 60) + "a = ", 200) + "1" + repeat("}", 200),  // each key alone is short
        "a = " + repeat("[", 100'000),
    };
    for (const std::string& text : hostile) CHECK_THROWS_AS(base::TomlDocument{text}, json::Error);

    // Dots in strings and comments must not count, nor may those of list items add up: in c the
    // level goes back to 1 at each comma and never passes 3.
    const std::string dots = repeat(".", 1000);
    CHECK_NOTHROW(base::TomlDocument{"a = \"" + dots + "\" # " + dots + "\nb = '''\n" + dots + "'''\nc = [" +
                                     repeat("1.5, {a.b = 2},\n", 1000) + "]\n"});
}
