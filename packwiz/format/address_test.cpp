#include "packwiz/format/address.h"

#include <doctest/doctest.h>

namespace {

using namespace packwiz;

TEST_CASE("addresses and paths") {
    const std::string base = base_url("https://packs.example/a b/pack.toml");
    CHECK(base == "https://packs.example/a b/");
    CHECK(base_url("pack.toml").empty());
    // The base stays as it is, raw space included. Only the path is encoded: "é" becomes its two
    // UTF-8 bytes, while "~" and the empty segment stay.
    CHECK(join_url(base, "mods//A+b é~.jar") == base + "mods//A%2Bb%20%C3%A9~.jar");
    CHECK(sibling_path("mods/a.pw.toml", "a.jar") == "mods/a.jar");
    CHECK(sibling_path("a.pw.toml", "a.jar") == "a.jar");
    CHECK(sibling_path("/a.pw.toml", "a.jar") == "/a.jar");
    CHECK(top_dir("mods/old/a.jar") == "mods");
    CHECK(top_dir("a.jar").empty());
    CHECK(top_dir("/a.jar").empty());
    CHECK(last_name("mods/old/a.jar") == "a.jar");
    CHECK(last_name("a.jar") == "a.jar");
}

TEST_CASE("addresses of local files") {
    // Incomplete or wrong escapes such as "%2" and "%zz" are kept as text, and the scheme counts
    // in lower case only.
    const struct {
        const char* url;
        std::optional<const char*> path;
    } cases[] = {
        {"file:///home/my%20packs/%c3%A9%25", "/home/my packs/é%"},
        {"file:///a%2", "/a%2"},
        {"file:///a%zz%", "/a%zz%"},
        {"FILE:///a", std::nullopt},
        {"https://a/b", std::nullopt},
    };
    for (const auto& c : cases) {
        CAPTURE(c.url);
        const auto path = local_path(c.url);
        REQUIRE(path.has_value() == c.path.has_value());
        if (path) CHECK(path->string() == *c.path);
    }
    // The name holds a literal "%25". Its "%" must itself be encoded, or decoding would give back
    // "100%".
    const std::filesystem::path odd = "/tmp/100%25 of #é?/pack.toml";
    CHECK(local_path(local_url(odd)) == odd);
}

}  // namespace
