#include "tillvane/schema.h"

#include "tillvane/maven/maven.h"
#include "tillvane/moj/mojang.h"

#include <doctest/doctest.h>

using namespace tillvane;

namespace {

template <class T>
std::string rewritten(const std::string& text) {
    try {
        return json::to_text(json::from_value<T>(*json::parse('"' + text + '"')));
    } catch (const json::Error& error) { return error.what(); }
}

}  // namespace

TEST_CASE("a digest has 40 hexadecimal digits") {
    const std::string digits(38, 'a');
    CHECK(rewritten<HexString>(digits + "F9") == '"' + digits + "f9\"");
    for (const std::string& bad :
         {std::string(), digits + "1", digits + "111", digits + "g1", digits + " 1", digits + "é"}) {
        CAPTURE(bad);
        CHECK(rewritten<HexString>(bad) == "invalid bytes string (40 hex characters)");
    }
}

TEST_CASE("a regular expression is searched for anywhere") {
    const auto windows = json::from_text<RegexString>(R"("^10\\.")");
    CHECK(windows.found_in("10.0.22631"));
    CHECK_FALSE(windows.found_in("6.10.1"));
    CHECK(RegexString{"0.2"}.found_in("10.0.22631"));
    CHECK_FALSE(RegexString{"(((a*)*)*)*b"}.found_in(std::string(100, 'a')));  // tried out, it would never end
    CHECK_THROWS_AS(json::from_text<RegexString>(R"("(")"), json::Error);
    CHECK_THROWS_AS(json::from_text<RegexString>('"' + std::string(100'000, '(') + '"'), json::Error);
}

TEST_CASE("the offset of a date and time may be short or missing") {
    struct {
        const char* text;
        const char* written;
    } cases[] = {
        {"2011-06-28T22:00:00+0200", "\"2011-06-28T22:00:00+02:00\""},
        {"2011-06-28T22:00:00-0000", "\"2011-06-28T22:00:00Z\""},
        {"2011-06-28T22:00:00.5", "\"2011-06-28T22:00:00.500Z\""},
        {"2011-06-28T22:00", "premature end of input"},
        {"2011-06-28T22:00:00+02x0", "input contains invalid characters"},
        {"2011/06-2800", "input contains invalid characters"},
        {"2011-06-28T25:00:00", "input is out of range"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(rewritten<DateTimeChill>(c.text) == c.written);
    }
}

TEST_CASE("an empty list may stand for no record") {
    using Sizes = SomeOrSeq<std::map<std::string, int>>;
    CHECK(json::from_text<Sizes>("[]").value.empty());
    CHECK(json::from_text<Sizes>(R"({"a":1})").value.at("a") == 1);
    for (const char* bad : {"[1]", "1", "null"}) {
        CAPTURE(bad);
        CHECK_THROWS_WITH_AS(json::from_value<Sizes>(*json::parse(bad)),
                             "data did not match any variant of untagged enum SomeOrSeq", json::Error);
    }
    CHECK_THROWS_WITH_AS(json::from_value<SomeOrSeq<Download>>(*json::parse("{}")), "missing field `url`", json::Error);
}

TEST_CASE("a Maven coordinate names a file") {
    struct {
        const char* text;
        const char* written;
        const char* file;
    } cases[] = {
        {"org.lwjgl:lwjgl:3.3.1", "org.lwjgl:lwjgl:3.3.1", "org/lwjgl/lwjgl/3.3.1/lwjgl-3.3.1.jar"},
        {"g:a:1:natives@jar", "g:a:1:natives", "g/a/1/a-1-natives.jar"},
        {"g:a:1+b@zip", "g:a:1+b@zip", "g/a/1+b/a-1+b.zip"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        REQUIRE(maven::Gav::parse(c.text));
        CHECK(maven::Gav::parse(c.text)->text() == c.written);
        CHECK(maven::Gav::parse(c.text)->file() == c.file);
    }
    for (const char* bad : {"", "g:a", "g:a:", ":a:1", "g::1", "g:a:1:", "g:a:1:c:d", "g:a:1@", "g:a:1@x@y",
                            "g:a:1@x:y", "g/h:a:1", "g:a:..", "g:a..b:1", ".g:a:1", "g:a b:1", "g:\\u0000:1"}) {
        CAPTURE(bad);
        CHECK(rewritten<maven::Gav>(bad) == "invalid string gav (group:artifact:version[:classifier][@extension])");
    }
    CHECK(maven::Gav::parse("g:a:1:x@zip")->with_classifier("y")->text() == "g:a:1:y@zip");
    CHECK_FALSE(maven::Gav::make("g", "a", std::string(65'536, '1')));
}

TEST_CASE("the lists of versions, assets and runtimes") {
    const std::string sha1 = R"("sha1":"0c3ec587af28e5a785c0b4a7b8a30f9a8f78f838")";
    const auto manifest = json::from_text<moj::MojangManifest>(
        R"({"latest":{"release":"b"},"versions":[{"id":"a b","type":"old_beta","url":"u",)" + sha1 +
        R"(,"time":"2024-08-08T12:24:45+00:00","releaseTime":"2024-08-08T12:24:45+00:00","complianceLevel":1}]})");
    REQUIRE(manifest.find("a b"));
    CHECK(manifest.find("a b")->type == VersionType::old_beta);
    CHECK(manifest.find("a b")->download.sha1->digits.starts_with("0c3e"));
    CHECK_FALSE(manifest.find("b"));

    const auto index = json::from_text<moj::AssetIndex>(
        R"({"virtual":true,"objects":{"a/b.ogg":{"hash":"0C3EC587af28e5a785c0b4a7b8a30f9a8f78f838","size":9}}})");
    CHECK(index.by_name);
    CHECK(index.objects.at("a/b.ogg").hash.digits.starts_with("0c3ec587"));

    const auto runtimes = json::from_text<moj::JavaRuntimes>(
        R"({"linux":{"gamma":[{"availability":{"group":1},"manifest":{"url":"u"}}],"beta":[]}})");
    CHECK(runtimes.at("linux").at("gamma").at(0).manifest.url == "u");

    const auto runtime = json::from_text<moj::RuntimeManifest>(
        R"({"files":{"bin":{"type":"directory"},"l":{"type":"link","target":"../x"},)"
        R"("bin/java":{"type":"file","executable":true,"downloads":{"lzma":{"url":"l"},"raw":{"url":"r","size":5}}}}})");
    CHECK(std::get<moj::RuntimeFile>(runtime.files.at("bin/java")).downloads.raw.size == 5u);
    CHECK(std::get<moj::RuntimeLink>(runtime.files.at("l")).target == "../x");
}
