/*
 * Checks that the accepted spellings lead to one result, that near misses give nothing, and that
 * random identifiers have the right shape.
 */
#include "base/uuid.h"

#include <doctest/doctest.h>

#include <regex>

TEST_CASE("a uuid is read in its usual forms and nothing else") {
    const std::string uuid = "853c80ef-3c37-49fd-aa49-938b674adae6";
    for (const char* text : {"853c80ef-3c37-49fd-aa49-938b674adae6", "853C80EF-3C37-49FD-AA49-938B674ADAE6",
                             "853c80ef3c3749fdaa49938b674adae6", "{853c80ef-3c37-49fd-aa49-938b674adae6}",
                             "urn:uuid:853c80ef-3c37-49fd-aa49-938b674adae6"}) {
        CAPTURE(text);
        CHECK(base::parse_uuid(text) == uuid);
    }
    // In turn: empty, 31 digits, 33 digits, a hyphen out of place, braces without hyphens, a
    // letter that is no digit, and one hyphen too many.
    for (const char* text : {"", "853c80ef3c3749fdaa49938b674adae", "853c80ef3c3749fdaa49938b674adae60",
                             "853c80ef-3c37-49fd-aa49938b-674adae6", "{853c80ef3c3749fdaa49938b674adae6}",
                             "853c80ef-3c37-49fd-aa49-938b674adaeg", "853c80ef-3c37-49fd-aa49-938b674ad-e6"}) {
        CAPTURE(text);
        CHECK(!base::parse_uuid(text));
    }
}

TEST_CASE("random identifiers") {
    // The fixed 4 and the [89ab] are the version and variant bits that random_uuid() sets.
    CHECK(std::regex_match(base::random_uuid(),
                           std::regex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}")));
    CHECK(base::random_uuid() != base::random_uuid());
}
