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
