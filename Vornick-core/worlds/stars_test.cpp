/*
 * Checks that toggling writes the expected file, and that a damaged one is set aside and replaced.
 */
#include "Vornick-core/worlds/stars.h"

#include "Vornick-core/error.h"
#include "base/file.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("stars go on and off, and outlive a damaged file") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    const fs::path file = paths.stars_file("i");
    CHECK(stars::toggle(paths, "i", "screenshot", "a.png"));
    CHECK(stars::toggle(paths, "i", "servers", stars::server_key("Hub", "127.0.0.1:25565")));
    CHECK(stars::toggle(paths, "i", "world", "w"));
    // The plural means the same list, so this takes back the star set above.
    CHECK_FALSE(stars::toggle(paths, "i", "worlds", "w"));
    CHECK(base::read_file(file) == R"({
  "worlds": [],
  "servers": [
    "Hub\u0001127.0.0.1:25565"
  ],
  "screenshots": [
    "a.png"
  ]
})");
    // Kinds are matched by case.
    CHECK_THROWS_WITH(stars::toggle(paths, "i", "Worlds", "w"), "modpack error: unknown star kind: Worlds");

    // One number among the names spoils the whole record, so "w" is not loaded either.
    const std::string damaged = R"({"worlds":["w", 1]})";
    base::replace_file(file, damaged);
    CHECK(stars::load(paths, "i").worlds.empty());
    // Gives true, as the key is added to an empty list.
    CHECK(stars::toggle(paths, "i", "world", "w"));
    CHECK(stars::load(paths, "i").worlds == std::vector<std::string>{"w"});
    CHECK(base::read_file(file.string() + ".damaged") == damaged);
}
