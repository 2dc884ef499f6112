#include "Vornick-core/launch/loader.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("loader names as people write them") {
    struct {
        const char* text;
        LoaderKind kind;
    } cases[] = {
        {"FABRIC", LoaderKind::fabric},     {"NeoForge", LoaderKind::neo_forge}, {"neo_forge", LoaderKind::neo_forge},
        {"neo-forge", LoaderKind::vanilla}, {" forge", LoaderKind::vanilla},     {"", LoaderKind::vanilla},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(parse_loader_kind(c.text) == c.kind);
    }
}

TEST_CASE("loader versions as people write them") {
    struct {
        const char* text;
        const char* json;
    } cases[] = {
        {" \t", R"({"channel":"stable"})"},
        {" Latest ", R"({"channel":"stable"})"},
        {"Snapshot", R"({"channel":"unstable"})"},
        {"latest-stable", R"({"channel":"exact","value":"latest-stable"})"},
        {" 21.1.5-BETA\n", R"({"channel":"exact","value":"21.1.5-beta"})"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(json::to_text(parse_loader_version(c.text)) == c.json);
    }
}
