#include "tillvane/version.h"

#include "base/file.h"
#include "tillvane/error.h"

#include <doctest/doctest.h>

#include <fstream>

using namespace tillvane;

namespace {

// Everything that a document may hold, as it is written.
constexpr const char* whole =
    R"({"id":"1.20.1","type":"release","time":"2023-06-12T13:25:51Z","releaseTime":"2023-06-12T15:25:51+02:00",)"
    R"("inheritsFrom":"1.20","minimumLauncherVersion":21,"javaVersion":{"component":null,"majorVersion":17},)"
    R"("assetIndex":{"id":"5","totalSize":649224297,"url":"https://a/5.json","size":412077,"sha1":null},"assets":"5",)"
    R"("complianceLevel":1,"downloads":{"client":{"url":"https://a/client.jar","size":4294967295,)"
    R"("sha1":"0c3ec587af28e5a785c0b4a7b8a30f9a8f78f838"}},"libraries":[{"name":"org.lwjgl:lwjgl:3.3.1",)"
    R"("downloads":{"artifact":{"path":"a/b.jar","url":"https://a/b.jar","size":null,"sha1":null},)"
    R"("classifiers":{"natives-linux":{"path":null,"url":"","size":null,"sha1":null}}},)"
    R"("natives":{"linux":"natives-${arch}"},"rules":[{"action":"allow","os":{"name":"osx","arch":null,)"
    R"("version":"^10\\.5\\.\\d$"},"features":{}}],"url":"https://maven/"},)"
    R"({"name":"g:a:1:c@zip","natives":{},"rules":[]}],"mainClass":"Main","minecraftArguments":"--demo",)"
    R"("arguments":{"game":["--username",{"value":["--width"],"rules":[{"action":"disallow","os":{"name":null,)"
    R"("arch":null,"version":null},"features":{"has_custom_resolution":true}}]}],)"
    R"("jvm":[{"value":"-Xss1M","rules":null},{"value":[],"rules":[]}]},"logging":{"client":{"type":"log4j2-xml",)"
    R"("argument":"-Dlog=${path}","file":{"id":"client.xml","url":"https://a/c.xml","size":888,"sha1":null}}}})";

std::string rewritten(std::string_view text) { return json::to_text(json::from_text<VersionMetadata>(text)); }

std::string failure(std::string_view text) {
    try {
        json::from_text<VersionMetadata>(text);
        return "none";
    } catch (const json::Error& error) { return error.with_path(); }
}

}  // namespace

TEST_CASE("a version document is written as it was read") {
    CHECK(rewritten(whole) == whole);

    struct {
        const char* text;
        const char* written;
    } cases[] = {
        {R"({"id":"a","libraries":[],"downloads":{},"logging":{},"arguments":null,"type":null})", R"({"id":"a"})"},
        {R"({"id":"a","arguments":{"game":[]}})", R"({"id":"a","arguments":{}})"},
        {R"({"id":"a","arguments":{"jvm":[["b",null]]}})",
         R"({"id":"a","arguments":{"jvm":[{"value":"b","rules":null}]}})"},
        {R"({"id":"a","libraries":[{"name":"g:a:1","extract":{"exclude":["x"]},"natives":null,)"
         R"("downloads":{"artifact":null,"classifiers":{}}}]})",
         R"({"id":"a","libraries":[{"name":"g:a:1"}]})"},
        {R"({"id":"a","libraries":[{"name":"g:a:1","rules":[["allow"],{"action":{"disallow":null},"os":{}}]}]})",
         R"({"id":"a","libraries":[{"name":"g:a:1","rules":[)"
         R"({"action":"allow","os":{"name":null,"arch":null,"version":null},"features":{}},)"
         R"({"action":"disallow","os":{"name":null,"arch":null,"version":null},"features":{}}]}]})"},
        {R"({"id":"a","logging":{"c":{"argument":"1","file":{"id":"f","url":"u"}},)"
         R"("c":{"argument":"2","file":{"id":"f","url":"u"}}}})",
         R"({"id":"a","logging":{"c":{"type":"log4j2-xml","argument":"2","file":{"id":"f","url":"u","size":null,"sha1":null}}}})"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(rewritten(c.text) == c.written);
    }
}

TEST_CASE("a bad version document names the failing field") {
    const std::string untagged = "data did not match any variant of untagged enum VersionArgument at line 1 column ";
    struct {
        const char* text;
        std::string error;
    } cases[] = {
        {R"({})", "missing field `id` at line 1 column 2"},
        {R"(["a"])", "invalid length 1, expected struct VersionMetadata with 16 elements at line 1 column 5"},
        {R"({"type":"Release"})",
         "type: unknown variant `Release`, expected one of `release`, `snapshot`, `old_beta`, "
         "`old_alpha` at line 1 column 17"},
        {R"({"type":1})", "type: expected value at line 1 column 9"},
        {R"({"downloads":{"client":{"url":"u","sha1":"12"}}})",
         "downloads.client.sha1: invalid bytes string (40 hex characters) at line 1 column 45"},
        {R"({"downloads":{"client":["u",null]}})",
         "downloads.client: invalid length 2, expected struct Download with 3 elements at line 1 column 33"},
        {R"({"libraries":[{"name":"g:a:1","downloads":{"artifact":{"url":"u","sha1":"12"}}}]})",
         "libraries[0].downloads.artifact: invalid bytes string (40 hex characters) at line 1 column 77"},
        {R"({"libraries":[{"name":"g:a:1","downloads":{"artifact":{"path":1}}}]})",
         "libraries[0].downloads.artifact.path: invalid type: integer `1`, expected path string at line 1 column 63"},
        {R"({"libraries":[["g:a:1"]]})",
         "libraries[0]: invalid length 2, expected struct VersionLibrary with 5 elements at line 1 column 23"},
        {R"({"libraries":[{"name":"g:a:1","rules":[{"os":null}]}]})",
         "libraries[0].rules[0].os: invalid type: null, expected struct RuleOs at line 1 column 49"},
        {R"({"arguments":{"game":null}})",
         "arguments.game: invalid type: null, expected a sequence at line 1 column 25"},
        {R"({"arguments":{"jvm":["a",{"rules":[]}]}})", "arguments.jvm[1]: " + untagged + "37"},
        {R"({"arguments":{"jvm":[{"value":["a",1]}]}})", "arguments.jvm[0]: " + untagged + "38"},
        {R"({"arguments":{"jvm":[["a","b"]]}})", "arguments.jvm[0]: " + untagged + "30"},
        {R"({"logging":{"client":{}}})", "logging.client: missing field `argument` at line 1 column 23"},
        {R"({"logging":{"client":{"type":"x"}}})",
         "logging.client.type: unknown variant `x`, expected `log4j2-xml` at line 1 column 32"},
        {R"({"assetIndex":{}})", "assetIndex: missing field `id` at line 1 column 16"},
        {R"({"assetIndex":[]})",
         "assetIndex: invalid type: sequence, expected struct VersionAssetIndex at line 1 column 16"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(failure(c.text) == c.error);
    }
}

TEST_CASE("version files") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const auto file = folder.path() / "versions/1.20.1/1.20.1.json";
    CHECK_FALSE(read_version_metadata(file));

    write_version_metadata(file, json::from_text<VersionMetadata>(whole));
    CHECK(base::read_file(file) == whole);
    CHECK(read_version_metadata(file)->java_version->major_version == 17);

    std::ofstream(file) << R"({"id":"a","assets":5})";
    CHECK_THROWS_WITH_AS(
        read_version_metadata(file),
        ("Base(Internal { error: \"assets: invalid type: integer `5`, expected a string at line 1 column "
         "20\", origin: \"" +
         file.string() + "\" })")
            .c_str(),
        Internal);
    CHECK_THROWS_AS(write_version_metadata(file / "below.json", VersionMetadata()), FileFailed);
}
