#include "base/names.h"

#include <doctest/doctest.h>

using namespace std::literals;

TEST_CASE("names and paths from outside") {
    const struct {
        std::string_view text;
        bool plain_name, safe_path;
    } cases[] = {
        {"world", true, true},
        {"..world", true, true},
        {"Neue Welt é.zip", true, true},
        {"config/mod.toml", false, true},
        {"./config//mod/", false, true},
        {"minecraft:stone.json", false, true},
        {"", false, false},
        {".", false, false},
        {"..", false, false},
        {"././", false, false},
        {"/etc/passwd", false, false},
        {"mods/../../x", false, false},
        {"mods/..", false, false},
        {"..\\x", false, false},
        {"C:/x", false, false},
        {"a\0b"sv, false, false},
    };
    for (const auto& c : cases) {
        CAPTURE(c.text);
        CHECK(base::is_plain_name(c.text) == c.plain_name);
        CHECK(base::is_safe_path(c.text) == c.safe_path);
    }
    CHECK(base::below("/data", "a/b") == "/data/a/b");
    CHECK_THROWS_WITH_AS(base::below("/data", "../b"), "path is not relative or contains unsafe components",
                         base::UnsafePath);
}

TEST_CASE("ids are made of names, and free ones found") {
    CHECK(base::slug("My Mod (Fabric) 1.2") == "my-mod-fabric-1-2");
    CHECK(base::slug("--Élan!") == "lan");
    CHECK(base::slug("日本").empty());
    const auto taken = [](const std::string& name) { return name == "a" || name == "a-2"; };
    CHECK(base::first_free("a", taken, [](const std::string& number) { return "a-" + number; }) == "a-3");
}
