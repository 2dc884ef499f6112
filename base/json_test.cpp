#include "base/json.h"

#include <doctest/doctest.h>

namespace {

enum class Colour { red, dark_green };
constexpr auto json_names(Colour) { return std::array<std::string_view, 2>{"red", "dark_green"}; }

struct Home {
    static constexpr std::string_view kind = "home";
    static json::Fields json_fields() { return {"Place::Home", {}}; }
};
struct Shop {
    static constexpr std::string_view kind = "shop";
    std::string url;
    bool open = false;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Shop::url>("url"),
                                                 json::optional<&Shop::open>("open")};
        return {"Place::Shop", fields};
    }
};
using Place = std::variant<Home, Shop>;

struct Newest {
    static constexpr std::string_view kind = "newest";
    static json::Fields json_fields() { return {"Edition::Newest", {}}; }
};
struct Exact {
    static constexpr std::string_view kind = "exact";
    std::string name;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Exact::name>("value")};
        return {"Edition::Exact", fields};
    }
};
using Edition = std::variant<Newest, Exact>;
constexpr auto json_keys(const Edition&) { return std::array<std::string_view, 2>{"channel", "value"}; }

struct Thing {
    std::string id;
    Colour colour = Colour::red;
    std::optional<std::uint32_t> size;
    Place place;
    Edition edition;
    bool locked = true;
    std::vector<std::string> tags;
    std::optional<std::array<std::uint16_t, 2>> corner;
    double weight = 1;
    std::int8_t shift = 0;
    std::optional<base::Instant> made;
    json::Any extra;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Thing::id>("id"),           json::required<&Thing::colour>("colour"),
            json::optional<&Thing::size>("size"),       json::optional<&Thing::place>("place"),
            json::optional<&Thing::edition>("edition"), json::optional<&Thing::locked>("locked"),
            json::optional<&Thing::tags>("tags"),       json::optional<&Thing::corner>("corner"),
            json::optional<&Thing::weight>("weight"),   json::optional<&Thing::shift>("shift"),
            json::optional<&Thing::made>("made"),       json::optional<&Thing::extra>("extra"),
        };
        return {"Thing", fields};
    }
};

struct Download {
    std::string url;
    std::optional<std::uint32_t> size;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Download::url>("url"),
                                                 json::nullable<&Download::size>("size")};
        return {"Download", fields};
    }
};
struct Artifact {
    std::optional<std::filesystem::path> path;
    Download file;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&Artifact::path>("path"),
                                                 json::merged<&Artifact::file>()};
        return {"Artifact", fields};
    }
};
struct Library {
    std::string name;
    std::map<std::string, Artifact> downloads;
    std::optional<std::vector<Download>> mirrors;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&Library::name>("name"),
                                                 json::sparse<&Library::downloads>("downloads"),
                                                 json::sparse<&Library::mirrors>("mirrors")};
        return {"Library", fields};
    }
};
using Libraries = std::vector<Library>;

template <class T>
std::string failure(std::string_view text) {
    try {
        json::from_text<T>(text);
        return "none";
    } catch (const json::Error& error) { return error.with_path(); }
}

template <class T>
std::string rewritten(std::string_view text) {
    return json::to_text(json::from_text<T>(text));
}

}  // namespace

TEST_CASE("a record is written with every key, in order") {
    CHECK(rewritten<Thing>(
              R"( {"tags":["\u00c4\ud83d\ude00\n"],"colour":{"dark_green":null},"future":{"x":[1]},"id":"a",)"
              R"("place":{"url":"u","kind":"shop"},"edition":{"value":"1.2","channel":"exact"},)"
              R"("corner":[1,65535],"weight":2.5e3,"shift":-128,"extra":{"b":[null,-1],"a":{}},)"
              R"("made":"2024-05-01T12:00:00+02:00"} )") ==
          R"({"id":"a","colour":"dark_green","size":null,"place":{"kind":"shop","url":"u","open":false},)"
          R"("edition":{"channel":"exact","value":"1.2"},"locked":true,"tags":["Ä😀\n"],"corner":[1,65535],)"
          R"("weight":2500.0,"shift":-128,"made":"2024-05-01T10:00:00Z","extra":{"b":[null,-1],"a":{}}})");
    CHECK(json::to_text(Library{"a", {}, std::vector<Download>{{"u", 1}}}, true) ==
          "{\n  \"name\": \"a\",\n  \"mirrors\": [\n    {\n      \"url\": \"u\",\n      \"size\": 1\n    }\n  ]\n}");
    CHECK(json::to_text(Thing{}, true).find("\"tags\": [],\n  \"corner\": null,") != std::string::npos);
    CHECK(json::to_text(std::string("\xff"
                                    "a\x01")) == "\"\uFFFDa\\u0001\"");
}

TEST_CASE("a record may be given as a list of its values") {
    CHECK(json::from_text<Thing>(R"(["a","red",512])").size == 512u);
    CHECK(std::get<Shop>(json::from_text<Place>(R"(["shop","u"])")).url == "u");
    CHECK(std::get<Exact>(json::from_text<Edition>(R"(["exact","1"])")).name == "1");
    CHECK(std::holds_alternative<Newest>(json::from_text<Edition>(R"(["newest",null])")));
    CHECK(failure<Thing>(R"(["a"])") == "invalid length 1, expected struct Thing with 12 elements at line 1 column 5");
    CHECK(failure<Download>(R"(["a"])") ==
          "invalid length 1, expected struct Download with 2 elements at line 1 column 5");
    CHECK(failure<Download>(R"(["a",null,1])") == "trailing characters at line 1 column 12");
    CHECK(failure<Artifact>(R"(["p","u",1])") ==
          "invalid type: sequence, expected struct Artifact at line 1 column 11");
    CHECK(failure<Place>(R"(["shop"])") ==
          "invalid length 0, expected struct variant Place::Shop with 2 elements at line 1 column 8");
}

TEST_CASE("sparse members are left out when they hold nothing") {
    const char* full = R"([{"name":"a","downloads":{"b":{"path":"p","url":"u","size":null}},"mirrors":[]}])";
    CHECK(rewritten<Libraries>(full) == full);
    CHECK(rewritten<Libraries>(R"([{"name":"a","downloads":{},"mirrors":null}])") == R"([{"name":"a"}])");
}

TEST_CASE("a bad record names the failing field") {
    struct {
        const char* text;
        const char* error;
    } cases[] = {
        {R"("a")", R"(invalid type: string "a", expected struct Thing at line 1 column 3)"},
        {R"({"id":"a"})", "missing field `colour` at line 1 column 10"},
        {R"({"id":"a","id":"b"})", "id: duplicate field `id` at line 1 column 18"},
        {R"({"colour":"blue"})", "colour: unknown variant `blue`, expected `red` or `dark_green` at line 1 column 16"},
        {R"({"colour":{"blue":null}})",
         "colour: unknown variant `blue`, expected `red` or `dark_green` at line 1 column 23"},
        {R"({"colour":7})", "colour: expected value at line 1 column 11"},
        {"{\n \"tags\": [\"a,]\\\"\", 7]}",
         "tags[1]: invalid type: integer `7`, expected a string at line 2 column 20"},
        {R"({"locked":null})", "locked: invalid type: null, expected a boolean at line 1 column 14"},
        {R"({"size":4294967296})",
         "size: invalid type: integer `4294967296`, expected a whole number from 0 to 4294967295 at line 1 column 18"},
        {R"({"size":-1})",
         "size: invalid type: integer `-1`, expected a whole number from 0 to 4294967295 at line 1 column 10"},
        {R"({"size":1.0})",
         "size: invalid type: floating point `1.0`, expected a whole number from 0 to 4294967295 at line 1 column 11"},
        {R"({"shift":128})",
         "shift: invalid type: integer `128`, expected a whole number from -128 to 127 at line 1 column 12"},
        {R"({"corner":[1]})", "corner: invalid length 1, expected a list of 2 at line 1 column 13"},
        {R"({"made":"today"})", "made: invalid date and time \"today\" at line 1 column 15"},
        {R"({"place":7})",
         "place: invalid type: integer `7`, expected internally tagged enum Place at line 1 column 10"},
        {R"({"place":{}})", "place: missing field `kind` at line 1 column 11"},
        {R"({"place":{"kind":"shop"}})", "place: missing field `url` at line 1 column 24"},
        {R"({"place":{"kind":1}})",
         "place: invalid type: integer `1`, expected variant identifier at line 1 column 19"},
        {R"({"place":{"kind":"home","kind":"home"}})", "place: duplicate field `kind` at line 1 column 38"},
        {R"({"edition":7})",
         "edition: invalid type: integer `7`, expected adjacently tagged enum Edition at line 1 column 12"},
        {R"({"edition":["newest"]})",
         "edition: invalid length 1, expected adjacently tagged enum Edition at line 1 column 21"},
        {R"({"edition":{"channel":"exact"}})", "edition: missing field `value` at line 1 column 30"},
        {R"({"edition":{"channel":"newest","value":"1"}})",
         "edition: invalid type: string \"1\", expected unit variant Edition::Newest at line 1 column 43"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(failure<Thing>(c.text) == c.error);
    }
}

TEST_CASE("an error in a merged record is its owner's") {
    CHECK(failure<Libraries>(R"([{"name":"a"},{"name":"b","downloads":{"x":{"path":"p"}}}])") ==
          "[1].downloads.x: missing field `url` at line 1 column 55");
    CHECK(failure<Libraries>(R"([{"name":"b","downloads":{"x":{"url":1}}}])") ==
          "[0].downloads.x: invalid type: integer `1`, expected a string at line 1 column 39");
}

TEST_CASE("an error in a parsed value has no position") {
    const json::Document value = json::parse(R"({"url":1})");
    CHECK_THROWS_WITH_AS(json::from_value<Download>(*value), "invalid type: integer `1`, expected a string",
                         json::Error);
}

TEST_CASE("malformed text is refused with its position") {
    struct {
        std::string text;
        const char* error;
    } cases[] = {
        {"", "EOF while parsing a value at line 1 column 0"},
        {"[1,\n", "EOF while parsing a list at line 2 column 0"},
        {"{\"a\":1", "EOF while parsing an object at line 1 column 6"},
        {"\"a", "EOF while parsing a string at line 1 column 2"},
        {"\"\\", "EOF while parsing a string at line 1 column 2"},
        {"\xEF\xBB\xBF{}", "expected value at line 1 column 1"},
        {"{} x", "trailing characters at line 1 column 4"},
        {"nul", "EOF while parsing a value at line 1 column 3"},
        {"[1,]", "trailing comma at line 1 column 4"},
        {"[1 2]", "expected `,` or `]` at line 1 column 4"},
        {"{a:1}", "key must be a string at line 1 column 2"},
        {"{\"a\" 1}", "expected `:` at line 1 column 6"},
        {"01", "invalid number at line 1 column 2"},
        {"1.", "invalid number at line 1 column 2"},
        {"1e999", "number out of range at line 1 column 5"},
        {"\"\\x\"", "invalid escape at line 1 column 3"},
        {"\"\\u12g4\"", "invalid escape at line 1 column 4"},
        {"\"\\ud800\"", "invalid unicode code point at line 1 column 8"},
        {"\"\xC0\x80\"", "invalid unicode code point at line 1 column 2"},
        {"\"\xE2\x82", "invalid unicode code point at line 1 column 2"},
        {"\"\t\"", "control character (\\u0000-\\u001F) found while parsing a string at line 1 column 2"},
        {std::string(129, '['), "recursion limit exceeded at line 1 column 129"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(failure<json::Any>(c.text) == c.error);
    }
    CHECK(failure<json::Any>(std::string(128, '[') + std::string(128, ']')) == "none");
    CHECK(rewritten<json::Any>("[18446744073709551615, -9223372036854775808, 18446744073709551616, 0.1]") ==
          "[18446744073709551615,-9223372036854775808,1.8446744073709552e+19,0.1]");
}
