/*
 * Pins the settings that install_config() derives from loader versions, and the versions that it
 * must refuse.
 */
#include "tillvane/forge/install.h"

#include <doctest/doctest.h>

using namespace tillvane::forge;

TEST_CASE("all that an installation needs follows from the loader version") {
    using enum InstalledCheck;
    struct {
        bool neoforge;
        const char *version, *game;
        bool legacy, checked;
        InstalledCheck check;
    } cases[] = {
        {false, "1.7.10-10.13.4.1614-1.7.10", "1.7.10", true, false, Skip},
        {false, "1.7.10_pre4-10.12.0.1024", "1.7.10-pre4", true, false, Skip},
        {false, "1.12.2-14.23.5.2847", "1.12.2", true, false, Skip},
        {false, "1.12.2-14.23.5.2848", "1.12.2", false, false, Skip},
        {false, "1.13.2-25.0.8", "1.13.2", false, false, Skip},
        {false, "1.13.2-25.0.9", "1.13.2", false, false, SrgAndGameExtra},
        {false, "1.14.4-28.1.15", "1.14.4", false, false, SrgAndGameExtra},
        {false, "1.14.4-28.1.16", "1.14.4", false, true, SrgAndGameExtra},
        {false, "1.16.1-32.0.19", "1.16.1", false, true, SrgAndGameExtra},
        {false, "1.16.1-32.0.20", "1.16.1", false, true, SrgAndMcpExtra},
        {false, "1.20.1-47x", "1.20.1", false, false, Skip},
        {true, "1.20.1-47.1.106", "1.20.1", false, true, SrgAndMcpExtra},
        {true, "47.1.82", "1.20.1", false, true, SrgAndMcpExtra},
        {true, "21.0.5-beta", "1.21", false, true, SrgAndMcpExtra},
        {true, "21.10.36", "1.21.10", false, true, SrgAndMcpExtra},
        {true, "21.10.37", "1.21.10", false, true, PatchedClient},
        {true, "26.1.2.3", "26.1.2", false, true, PatchedClient},
    };
    for (const auto& c : cases) {
        CAPTURE(c.version);
        const auto config = install_config(c.version, c.neoforge);
        // Ends the test case here if there is no config, since the checks below dereference it.
        REQUIRE(config);
        CHECK(config->game_version == c.game);
        CHECK(config->gav.version() == c.version);
        CHECK(config->legacy_profile == c.legacy);
        CHECK(config->check_processor_outputs == c.checked);
        CHECK(config->installed_check == c.check);
    }
    CHECK(install_config("47.1.82", true)->gav.artifact() == "forge");
    CHECK(install_config("21.1.1", true)->gav.artifact() == "neoforge");

    // Refused are a Forge version that lacks its game, one with path parts that would climb out of
    // a folder, and a NeoForge version with letters among its numbers.
    CHECK_FALSE(install_config("47.1.0", false));
    CHECK_FALSE(install_config("1.20.1-../../47", false));
    CHECK_FALSE(install_config("0.25w14craftmine.3-beta", true));
}
