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

TEST_CASE("a loader version has one name, wherever it comes from") {
    const struct {
        const char *given, *game, *name;
    } cases[] = {
        {"1.20.1-47.1.106", "1.20.1", "47.1.106"},
        {" 47.1.106 ", "1.20.1", "47.1.106"},
        {"1.7.10-10.13.4.1614-1.7.10", "1.7.10", "10.13.4.1614"},
        {"10.13.4.1614-1.7.10", "1.7.10", "10.13.4.1614"},
        {"1.10-12.18.0.2000-1.10.0", "1.10", "12.18.0.2000"},
        {"1.7.2-10.12.2.1161-mc172", "1.7.2", "10.12.2.1161"},
        {"1.7.10_pre4-10.12.0.1024", "1.7.10-pre4", "10.12.0.1024"},
        {"26.2.0.5-beta", "26.2", "26.2.0.5-beta"},
        {"0.16.9", "", "0.16.9"},
    };
    for (const auto& c : cases) CHECK(exact_loader(c.given, c.game).value == c.name);
}
