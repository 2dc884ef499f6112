/*
 * Runs MetadataParser over one ordinary document and a table of odd ones. Each check compares
 * everything the parser hands out, joined into a single string.
 */
#include "tillvane/maven/metadata.h"

#include <doctest/doctest.h>

#include <string>

using tillvane::maven::MetadataParser;

// A "|" follows each version, so blanks at its ends and the number of versions show in the result.
// The check after the loop makes sure that a parser that has ended stays ended.
static std::string versions(std::string_view document) {
    std::string found;
    MetadataParser parser(document);
    while (const auto version = parser.next()) found.append(*version).append("|");
    CHECK_FALSE(parser.next());
    return found;
}

TEST_CASE("the versions of a repository document are read as written") {
    // "latest" and "release" hold 9.9, which is not in the list, so taking either for a version
    // would show.
    const std::string usual = R"(<?xml version="1.0" encoding="UTF-8"?>
<metadata><groupId>net.minecraftforge</groupId><artifactId>forge</artifactId>
 <versioning><latest>9.9</latest><release>9.9</release>
  <versions>
   <version>1.20.1-47.2.0</version>
   <version>1.7.10-10.13.4.1614-1.7.10</version>
  </versions><lastUpdated>20240901000000</lastUpdated></versioning></metadata>)";
    CHECK(versions(usual) == "1.20.1-47.2.0|1.7.10-10.13.4.1614-1.7.10|");
    CHECK(versions("\xEF\xBB\xBF" + usual) == versions(usual));

    // The first rows hold what the parser must pass over or leave as it is, such as entities,
    // quoted brackets and similar names. The rest break off, and what came before must survive:
    // "2" counts because a "<" follows it, while "21.1.17" at the very end may be missing digits.
    struct {
        const char* document;
        const char* expected;
    } cases[] = {
        {"", ""},
        {"<metadata/>", ""},
        {"<m><version> 1.0 </version><version>a&amp;b</version></m>", " 1.0 |a&amp;b|"},
        {"<m><version a=\"x>y\" b='/>'>1</version ><version\n>2</version></m>", "1|2|"},
        {"<m><version></version><version>2</version></m>", "2|"},
        {"<m><x:version>1</x:version><Version>2</Version><version>3</version></m>", "3|"},
        {"<m><version><![CDATA[1]]></version><version>2</version></m>", "2|"},
        {"<m><version>1<!-- </version> -->9</version><version>2</version></m>", "1|2|"},
        // What cannot be a plain list of versions ends it.
        {"<m><version>1</version><version/><version>2</version></m>", "1|"},
        {"<m><version>1</version><version><b/>9</version><version>2</version></m>", "1|"},
        {"<m><version>1</version><version></m><version>2</version>", "1|"},
        {"<m><version>1</version><version>2</vers", "1|2|"},
        {"<m><version>1</version><version>21.1.17", "1|"},
        {"<m><version>1</version>< ><version>2</version>", "1|"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.document);
        CHECK(versions(c.document) == c.expected);
    }
}
