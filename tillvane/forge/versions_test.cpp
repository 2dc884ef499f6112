/*
 * Checks the version rules against two made-up repositories, without a network. forge_repo() and
 * neoforge_repo() build long lists in which regular names surround malformed, oversized and
 * specially named ones. The tables then go through choice by game version or name, the way back
 * from loader to game version, the sorted listing and the number parser. In these tables an empty
 * expected text stands for no result.
 */
#include "tillvane/forge/versions.h"

#include <doctest/doctest.h>
#include <fmt/format.h>

using namespace tillvane::forge;
using Kind = Version::Kind;

// Both repositories as long as the real ones, with the odd names among the regular ones.
static Repo forge_repo() {
    Repo repo{.neoforge = false, .versions = {}};
    for (int build = 1; build <= 1000; ++build) repo.versions.push_back(fmt::format("1.12.2-14.23.5.{}", build));
    // Builds count down here, so the newest, 47.4.300, is not the last one listed. As text it
    // would also lose to "47.4.99".
    for (int minor = 0; minor < 5; ++minor)
        for (int build = 300; build > 0; --build) repo.versions.push_back(fmt::format("1.20.1-47.{}.{}", minor, build));
    // For 1.21.1 a letter, a number above 65535, an empty part and an empty version have to be
    // passed over. That leaves 52.0.9 and 52.0.10, which compare rightly only as numbers.
    for (const char* odd :
         {"1.7.10_pre4-10.12.0.1024", "1.7.10_pre4-10.12.2.1149-prerelease", "1.7.10-10.13.2.1300-1.7.10",
          "1.7.10-10.13.4.1614-1.7.10", "1.7.10-10.13.4.999-1.7.10", "1.21.1-52.0.x", "1.21.1-52.0.70000",
          "1.21.1-52..1", "1.21.1-", "1.21.1-52.0.9", "1.21.1-52.0.10", "nohyphen"})
        repo.versions.push_back(odd);
    return repo;
}

static Repo neoforge_repo() {
    Repo repo{.neoforge = true, .versions = {}};
    // Odd builds are betas, so in each series the highest build, 199, is a preview and 198 is the
    // highest stable one.
    for (int x : {20, 21})
        for (int y = 2; y < 12; ++y)
            for (int build = 0; build < 200; ++build)
                repo.versions.push_back(fmt::format("{}.{}.{}{}", x, y, build, build % 2 ? "-beta" : ""));
    for (const char* odd : {"21.0.0-beta", "21.1.4", "21.1.4.0", "21.1.5-beta", "21.1.6-alpha.1.20.5",
                            "0.25w14craftmine.3-beta", "26.1.0.5-beta", "26.1.0.4", "26.1.2.3", "26.2.0.9-beta",
                            "26.2.0.10-beta", "26.0.1", "27", "47.1.82", "1.20.1-47.1.9", "1.20.1-47.1.106"})
        repo.versions.push_back(odd);
    return repo;
}

// Covers the three kinds of wish for both repositories. The last rows are game versions that
// NeoForge's naming cannot express, such as previews and snapshots, and they must give nothing
// instead of a near match.
TEST_CASE("the meant version is found among thousands") {
    struct {
        bool neoforge;
        Kind kind;
        const char* text;
        const char* chosen;
    } cases[] = {
        {false, Kind::stable, "1.20.1", "1.20.1-47.4.300"},  // numbers, not texts, and not the last one listed
        {false, Kind::unstable, "1.12.2", "1.12.2-14.23.5.1000"},
        {false, Kind::stable, "1.7.10", "1.7.10-10.13.4.1614-1.7.10"},
        {false, Kind::stable, "1.7.10-pre4", "1.7.10_pre4-10.12.2.1149-prerelease"},
        {false, Kind::stable, "1.21.1", "1.21.1-52.0.10"},
        {false, Kind::stable, "1.2", ""},
        {false, Kind::name, "1.20.1-47.1.7", "1.20.1-47.1.7"},
        {false, Kind::name, "47.1.7", "1.20.1-47.1.7"},
        {false, Kind::name, "10.13.4.1614", "1.7.10-10.13.4.1614-1.7.10"},
        {false, Kind::name, "10.13.4.1614-1.7.10", "1.7.10-10.13.4.1614-1.7.10"},
        {false, Kind::name, "10.13.4.161", ""},
        {false, Kind::name, "1.20.1", "1.20.1-47.0.300"},  // the first listed
        {true, Kind::stable, "1.21.1", "21.1.4"},
        {true, Kind::unstable, "1.21.1", "21.1.6-alpha.1.20.5"},
        {true, Kind::stable, "1.21.11", "21.11.198"},
        {true, Kind::unstable, "1.21", ""},  // 21.0.0-beta counts as version zero
        {true, Kind::stable, "1.20.1", "1.20.1-47.1.106"},
        {true, Kind::name, "47.1.106", "1.20.1-47.1.106"},
        {true, Kind::name, "1.20.1-47.1.82", "47.1.82"},
        {true, Kind::stable, "26.2", "26.2.0.10-beta"},  // there are only previews
        {true, Kind::stable, "26.1", "26.1.0.4"},
        {true, Kind::unstable, "26.1", "26.1.0.5-beta"},
        {true, Kind::stable, "26.1.2", "26.1.2.3"},
        {true, Kind::unstable, "1.21.5-pre1", ""},
        {true, Kind::unstable, "1.21.5-rc1", ""},
        {true, Kind::unstable, "1.21.5 Pre-Release 1", ""},
        {true, Kind::unstable, "25w14craftmine", ""},
        {true, Kind::unstable, "26.1-snapshot-1", ""},
        {true, Kind::unstable, "", ""},
    };
    // Built once for all rows, since choose_version() takes the repository as const.
    const Repo forge = forge_repo(), neoforge = neoforge_repo();
    for (const auto& c : cases) {
        CAPTURE(c.neoforge);
        CAPTURE(c.text);
        CHECK(choose_version(c.neoforge ? neoforge : forge, {c.kind, c.text}).value_or("") == c.chosen);
    }
}

// The reverse of the prefix rule. "26.0.1" and "27" give nothing: the first has 0 where the game's
// second number belongs, the second has too few parts.
TEST_CASE("a loader version tells its game version") {
    struct {
        bool neoforge;
        const char* version;
        const char* game;
    } cases[] = {
        {false, "1.20.1-47.1.0", "1.20.1"},
        {false, "1.7.10_pre4-10.12.0.1024", "1.7.10-pre4"},
        {false, "nohyphen", ""},
        {true, "21.1.172", "1.21.1"},
        {true, "21.0.0-beta", "1.21"},
        {true, "20.4.80-beta", "1.20.4"},
        {true, "47.1.82", "1.20.1"},
        {true, "1.20.1-47.1.106", "1.20.1"},
        {true, "26.1.0.5-beta", "26.1"},
        {true, "26.1.2.3", "26.1.2"},
        {true, "26.0.1", ""},
        {true, "27", ""},
        {true, "0.25w14craftmine.3-beta", "25w14craftmine"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.version);
        CHECK(game_version_of(c.version, c.neoforge) == c.game);
    }
}

TEST_CASE("the versions for one game version come newest first") {
    // Joins the rows into one text, so that order, short names and the preview mark are checked in
    // a single comparison.
    const auto rows = [](const Repo& repo, const char* game) {
        std::string text;
        for (const auto& [version, stable] : versions_for_game(repo, game))
            text += version + (stable ? "; " : " preview; ");
        return text;
    };
    // The repository lists 1300, 1614, 999 in this order, and each name repeats the game version
    // at its end, which the short name drops.
    CHECK(rows(forge_repo(), "1.7.10") == "10.13.4.1614; 10.13.4.999; 10.13.2.1300; ");
    // "-prerelease" brings no preview mark, because that mark is for NeoForge alone.
    CHECK(rows(forge_repo(), "1.7.10-pre4") == "10.12.2.1149-prerelease; 10.12.0.1024; ");
    CHECK(rows(neoforge_repo(), "1.21.1") == "21.1.6-alpha.1.20.5 preview; 21.1.5-beta preview; 21.1.4.0; 21.1.4; ");
    // 47.1.82 has no game version in its name, yet it must appear among the others, placed by its
    // numbers.
    CHECK(rows(neoforge_repo(), "1.20.1") == "47.1.106; 47.1.82; 47.1.9; ");
    // The game version is compared exactly, so a trailing space finds nothing.
    CHECK(rows(neoforge_repo(), "1.20.1 ") == "");
}

// Two parts are the least and a missing third becomes 0. A plus sign and leading zeros are
// accepted, so "+1.007" reads as 1 7 0, while a minus sign is not. 65535 is the largest part that
// fits.
TEST_CASE("version numbers") {
    struct {
        const char* text;
        bool cut;
        const char* expected;
    } cases[] = {
        {"1.20.1", false, "1 20 1"},
        {"21.1", false, "21 1 0"},
        {"21.1.0.5-beta", true, "21 1 0"},
        {"1.20.", false, ""},
        {"1.20.1.", false, "1 20 1"},
        {"25w14craftmine", false, ""},
        {"21", true, ""},
        {"+1.007", false, "1 7 0"},
        {"+.1", false, ""},
        {"-1.1", false, ""},
        {"1.65536", false, ""},
        {"1.65535", false, "1 65535 0"},
        {"", false, ""},
    };
    for (const auto& c : cases) {
        // Names the row in the output of a failed check, as the loop runs them all through the
        // same line.
        CAPTURE(c.text);
        const auto numbers = parse_generic_version(c.text, c.cut);
        CHECK((numbers ? fmt::format("{} {} {}", (*numbers)[0], (*numbers)[1], (*numbers)[2]) : "") == c.expected);
    }
}
