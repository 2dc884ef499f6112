/*
 * Compares the names left of whole file names, first where versions and loaders go, then where
 * something similar has to stay.
 */
#include "packwiz/format/name_without_version.h"

#include <doctest/doctest.h>

TEST_CASE("a file's name without its version") {
    // "lamps-3.1+build.7-1f3c9ab.jar" needs three rules: "3.1" is a version, "build.7" a release
    // kind with its number, and "1f3c9ab" a commit with seven hex digits.
    const struct {
        const char *filename, *name;
    } cases[] = {
        {"gears-1.0.jar.disabled", "gears"},
        {"machines-forge-1.20.1-2.3.jar", "machines"},
        {"Lumen 0.5.3+mc1.20.1.jar", "lumen"},
        {"trailmap-1.20.1-5.9.7-fabric.jar", "trailmap"},
        {"Tiny_Map_v24.0.3-beta.2_Fabric_1.20.x.jar", "tiny-map"},
        {"[1.20.1] Walls 2.0b.jar", "walls"},
        {"kit1.2.jar", "kit"},
        {"My Mod (Fabric) 1.2.jar", "my-mod"},
        {"lamps-3.1+build.7-1f3c9ab.jar", "lamps"},
        {"rain-1.0.pw.toml", "rain"},
        // What is no version
        {"fabric-api-0.92.0+1.20.1.jar", "fabric-api"},
        {"gates-addons-1.0.jar", "gates-addons"},
        {"3d-skins-1.0.jar", "3d-skins"},
        {"Bricks 32x.zip", "bricks-32x"},
        {"2048-1.0.jar", "2048"},
        {"Éclair.jar", "éclair"},
        {"1.20.1.jar", "1.20.1"},
        {"", ""},
    };
    for (const auto& c : cases) CHECK(packwiz::name_without_version(c.filename) == c.name);
}
