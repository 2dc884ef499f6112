/*
 * Checks how install profiles are read from JSON text: first what may be absent, null or unknown,
 * then the messages for bad input. failure() turns a parse error into a text to compare, with the
 * path of the failing field in front.
 */
#include "tillvane/forge/profile.h"

#include <doctest/doctest.h>

using namespace tillvane::forge::schema;

// The error's text with its path, or an empty text when parsing succeeds, so an expected message
// is also missed when no error comes.
template <class Profile>
static std::string failure(const std::string& text) {
    try {
        json::from_text<Profile>(text);
    } catch (const json::Error& error) {
        const std::string whole = error.with_path();
        // Cuts off the position, which would tie the expected texts to the layout of the input.
        // Without " at line" find() gives npos and the whole text stays.
        return whole.substr(0, whole.find(" at line"));
    }
    return {};
}

TEST_CASE("what an install profile may leave out") {
    // "welcome" is no field of the struct and must not disturb the reading.
    const auto profile = json::from_text<ModernInstallProfile>(R"({
        "minecraft": "1.20.1", "json": "/version.json", "path": null, "data": [], "welcome": {"a": 1}})");
    CHECK_FALSE(profile.path);
    CHECK(profile.libraries.empty());
    CHECK(profile.processors.empty());

    const auto processor = [](const char* more) {
        return json::from_text<InstallProcessor>(R"({"jar": "g:a:1")" + std::string(more) + "}").sides;
    };
    CHECK_FALSE(processor(""));
    CHECK_FALSE(processor(R"(, "sides": null)"));
    // An empty list is a value: the optional is filled and the vector in it has no elements.
    CHECK(processor(R"(, "sides": [])")->empty());
}

TEST_CASE("a bad install profile names the failing field") {
    // The first two required fields are always given, so a failure comes from what `more` adds or
    // leaves out.
    const auto modern = [](const std::string& more) {
        return failure<ModernInstallProfile>(R"({"minecraft": "1", "json": "v")" + more + "}");
    };
    CHECK(modern("") == "missing field `data`");
    CHECK(modern(R"(, "data": [1])") == "data: data did not match any variant of untagged enum SomeOrSeq");
    CHECK(modern(R"(, "data": [], "processors": [{"jar": "g:a:1"}, {"jar": "g"}])") ==
          "processors[1].jar: invalid string gav (group:artifact:version[:classifier][@extension])");
    CHECK(modern(R"(, "data": [], "processors": [{"jar": "g:a:1", "sides": ["both"]}])") ==
          "processors[0].sides[0]: unknown variant `both`, expected `client` or `server`");
    CHECK(modern(R"(, "data": [], "libraries": [{"name": "g:a:1", "downloads": {"artifact": {}}}])") ==
          "libraries[0].downloads.artifact: missing field `url`");
    CHECK(failure<ModernInstallProfile>(R"({"install": {}, "versionInfo": {}})") == "missing field `minecraft`");
    CHECK(failure<LegacyInstallProfile>(R"({"minecraft": "1"})") == "missing field `install`");
}
