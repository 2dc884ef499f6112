/*
 * Runs format_processor_arg() over a table of arguments and compares what comes out, failures
 * included.
 */
#include "tillvane/forge/processor.h"

#include <doctest/doctest.h>

using namespace tillvane::forge;

TEST_CASE("processor arguments") {
    // The last key contains a brace, which an argument reaches by writing "\}".
    const DataTable data = {{"SIDE", "client"}, {"JAR", "/v/1.jar"}, {"A}B", "odd"}};
    // Stands for std::nullopt, because an empty text is a result of its own: "" formats to "",
    // while "{}" looks up a name that the table lacks.
    const char* nothing = "(nothing)";
    struct {
        const char *text, *expected;
    } cases[] = {
        {"", ""},
        {"{SIDE}", "client"},
        {"--side={SIDE},{JAR}", "--side=client,/v/1.jar"},
        {"[g.h:a:1.0:c]", "/libraries/g/h/a/1.0/a-1.0-c.jar"},
        {"[g.h:a:1.0@zip]", "/libraries/g/h/a/1.0/a-1.0.zip"},
        {"[no coordinate]", nothing},
        {"x[g.h:a:1.0:c]", "x[g.h:a:1.0:c]"},
        {"'{SIDE}'", "{SIDE}"},
        {"\\{SIDE}", "{SIDE}"},
        {"a\\\\b", "a\\b"},
        {"{A\\}B}", "odd"},
        {"'it\\'s' {SIDE}", "it's client"},
        {"}", "}"},
        {"a\\", nothing},
        {"{side}", nothing},
        {"{}", nothing},
        {"{SIDE", ""},
        {"x'y", "x"},
        {"größe {SIDE}", "größe client"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(format_processor_arg(c.text, "/libraries", data).value_or(nothing) == c.expected);
    }
}
