/*
 * Checks the order, the removal of repeats and the limits of what counts as a number.
 */
#include "packwiz/providers/game_versions.h"

#include <doctest/doctest.h>

TEST_CASE("game versions are sorted by their numbers, the newest first") {
    using List = std::vector<std::string>;
    // 4294967295 is the largest value of 32 bits; one more does not parse and is ranked among the
    // plain texts.
    struct {
        List given, sorted;
    } cases[] = {
        {{"1.20-pre1", "1.19.4", "24w10a", "1.20", "1.20.1", "1.9", "1.10", "b1.7.3", "1.20"},
         {"1.20.1", "1.20", "1.19.4", "1.10", "1.9", "b1.7.3", "24w10a", "1.20-pre1"}},
        {{"1.20", "01.20", "1.20"}, {"1.20", "01.20", "1.20"}},  // equal numbers keep their order
        {{"", "1.", "4294967296", "4294967295"}, {"4294967295", "4294967296", "1.", ""}},
        {{}, {}},
    };
    for (auto& [given, sorted] : cases) {
        packwiz::sort_mc_versions_desc(given);
        CHECK(given == sorted);
    }
}
