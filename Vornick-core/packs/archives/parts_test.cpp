#include "Vornick-core/packs/archives/parts.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("names for people made of file names") {
    const struct {
        const char *path, *name;
    } cases[] = {
        {"mods/lumen-fabric-0.5.8+mc1.20.4.jar", "Lumen"},
        {"Tiny_Map_24.0.3_Fabric_1.20.4.jar", "Tiny Map"},
        {"trailmap-1.20.1-5.9.7-fabric.jar", "Trailmap"},
        {"kit-1.20.1-forge-15.3.0.4.jar", "Kit"},
        {"Bricks.JAR", "Bricks.JAR"},
        {"fabric-tools-0.92.0.jar", "Fabric Tools 0.92.0.jar"},
        {"éclair.zip", "Éclair"},
        {"--.jar", ".jar"},
        {"_", "_"},
        {"", ""},
    };
    for (const auto& c : cases) CHECK(prettify_name(c.path) == c.name);
}

TEST_CASE("chosen parts stay chosen in another version of the pack") {
    const packwiz::Manifest installed{.mods = {{.path = "mods/rain-1.0.jar", .modrinth_id = "RAIN"}}};
    const std::vector<OptionalPart> modrinth = {{"mods/rain-1.0.jar", {"Rain", "RAIN"}},
                                                {"mods/rain-extra.jar", {"Rain Extra", "RAIN"}},
                                                {"mods/fog.jar", {"Fog"}}};
    const std::vector<OptionalPart> next(modrinth.begin() + 1, modrinth.end());
    const PartChoice rain({"mods/rain-1.0.jar"}, installed);
    CHECK(rain.among(modrinth) == std::set<std::string>{"mods/rain-1.0.jar"});
    CHECK(rain.among(next) == std::set<std::string>{"mods/rain-extra.jar"});

    const PartChoice twelve({"12:1"}, {});
    CHECK(twelve.among({{"12:1", {"12"}}, {"12:2", {"12"}}}) == std::set<std::string>{"12:1"});
    CHECK(twelve.among({{"12:2", {"12"}}, {"13:1", {"13"}}}) == std::set<std::string>{"12:2"});
}
