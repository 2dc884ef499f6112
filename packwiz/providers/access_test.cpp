/*
 * Tests how requests are paced, repeated and remembered, against a local server with prepared
 * replies. asked() gives the requests since its last call, so each check of its size counts only
 * the steps just before it, and a call that nobody checks merely clears the list.
 */
#include "packwiz/providers/provider_fixture.h"
#include "testing/wait.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <thread>

using namespace packwiz;
using namespace std::chrono_literals;

TEST_CASE_FIXTURE(Providers, "a limit is waited out as the service says") {
    using Clock = std::chrono::steady_clock;
    const testing::Reply found{.body = R"({"hits":[]})"};
    // The least time that must pass between the refusal and the second try. "Retry-After" sets it
    // directly; the quota headers give 750 ms whether the reset says 0 or 100, and a refusal
    // without headers gives 600 ms.
    struct {
        testing::Reply refusal;
        std::chrono::milliseconds wait;
    } cases[] = {
        {{.status = 429, .headers = {{"Retry-After", "1"}}}, 1000ms},
        {{.status = 429, .headers = {{"X-Ratelimit-Remaining", "0"}, {"X-Ratelimit-Reset", "0"}}}, 750ms},
        {{.status = 429, .headers = {{"X-Ratelimit-Remaining", "0"}, {"X-Ratelimit-Reset", "100"}}}, 750ms},
        {{.status = 429}, 600ms},
        {{.status = 429, .headers = {{"Retry-After", "0"}}}, 0ms},
    };
    for (const auto& c : cases) {
        CAPTURE(c.wait.count());
        server.serve_in_turn("/modrinth/search", {c.refusal, found});
        const auto begin = Clock::now();
        CHECK(modrinth().search({}).empty());
        CHECK(Clock::now() - begin >= c.wait);
        CHECK(Clock::now() - begin < 60s);  // one request is free long before the whole quota
        // The refused request and the one that found something.
        CHECK(asked().size() == 2);
    }
    // Refused every time but with no pause asked for, so all 5 tries are used up quickly.
    server.serve("/modrinth/search", {.status = 429, .headers = {{"Retry-After", "0"}}});
    CHECK(failure([&] { modrinth().search({}); }) ==
          "network error: search -> 429 Too Many Requests (gave up after 5 tries)");
    CHECK(asked().size() == 5);
    // An hour is not worth waiting for: each of the two calls sends one request and fails with the
    // plain message, without the count of tries.
    server.serve("/modrinth/search", {.status = 429, .headers = {{"Retry-After", "3600"}}});
    for (int i = 0; i < 2; ++i)
        CHECK(failure([&] { modrinth().search({}); }) == "network error: search -> 429 Too Many Requests");
    CHECK(asked().size() == 2);
}

TEST_CASE_FIXTURE(Providers, "a version that is needed is asked for again when the service stumbles") {
    const testing::Reply found{.body = R"([{"id":"a","version_number":"1","files":[{"url":"u","filename":"f"}]}])"};
    // Two stumbles and then the answer make 3 requests, within the 4 tries that `send` allows for
    // what is important.
    server.serve_in_turn("/modrinth/versions", {{.status = 503}, {.status = 0}, found});
    CHECK(modrinth().resolve_version({"p", "a"})->filename == "f");
    CHECK(asked().size() == 3);
    // A 401 is below 500 and would not get better, so one request is all. Version "b" is used
    // because no call before has fetched it.
    server.serve("/modrinth/versions", {.status = 401});
    CHECK(failure([&] { modrinth().resolve_version({"p", "b"}); }) == "network error: versions -> 401 Unauthorized");
    CHECK(asked().size() == 1);
}

TEST_CASE_FIXTURE(Providers, "what the player waits for goes ahead of the background") {
    Line line(30ms);
    server.serve("*", {});
    std::vector<std::jthread> threads;
    for (int i = 0; i < 20; ++i)
        threads.emplace_back([&] { line.send({.url = server.url("/background")}, Urgency::background, {}); });
    // Three requests are through while others of the 20 still queue, so the player's requests meet
    // a line that is already busy.
    testing::wait_until([&] { return server.requests().size() >= 3; });
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] { line.send({.url = server.url("/player")}, Urgency::waiting, {}); });
    // Joins all threads, so every request has been answered before the counting.
    threads.clear();
    CHECK(server.requests("/background").size() == 20);
    const auto all = server.requests();
    const auto last = std::ranges::find(all.rbegin(), all.rend(), "/player", &testing::Request::target);
    // Searched from the back, this is the place of the last "/player" request, counted from 1: at
    // most the 12th. Served in order of arrival, the three could have ended up 21st to 23rd of 23.
    CHECK(all.rend() - last < 13);

    // A long pause ends when the operation is cancelled.
    server.serve("*", {.status = 429, .headers = {{"Retry-After", "100"}}});
    std::stop_source stop;
    std::jthread canceller([&] {
        // 20 and 3 requests went before, so the 24th is the refused one and the stop arrives once
        // it has been sent.
        testing::wait_until([&] { return server.requests().size() >= 24; });
        stop.request_stop();
    });
    CHECK_THROWS_AS(line.send({.url = server.url()}, Urgency::waiting, stop.get_token()), base::Cancelled);
}

TEST_CASE_FIXTURE(Providers, "filter options are those of a day ago at most, or the best there are") {
    // The key "filteropts-v2-mod" with the ending of the cache. The test reaches for the file
    // itself to change its age.
    const auto file = folder.path() / "filteropts-v2-mod.v2.json";
    const FilterOptions fresh = modrinth().filter_options("mod");
    CHECK(fresh.game_versions == std::vector<std::string>{"26.2", "1.20.1", "1.16.5"});
    CHECK(fresh.loaders == std::vector<std::string>{"fabric", "forge", "neoforge", "quilt"});
    CHECK(fresh.categories.size() == 3);
    CHECK(asked().size() == 3);
    CHECK(modrinth().filter_options("mod") == fresh);
    CHECK(asked().empty());

    const auto make_old = [&] {
        // Just past the 24 hours for which an answer counts as fresh.
        std::filesystem::last_write_time(file, std::filesystem::file_time_type::clock::now() - 25h);
    };
    make_old();
    int old = 0;
    // With a callback the old answer comes back at once: one call of it, no request.
    CHECK(modrinth().filter_options("mod", [&] { ++old; }) == fresh);
    CHECK(old == 1);
    CHECK(asked().empty());
    server.serve("/modrinth/tag/category", {.status = 500});
    CHECK(modrinth().filter_options("mod") == fresh);
    // Without a callback all three lists are asked for again. One of them fails, so the old answer
    // serves.
    CHECK(asked().size() == 3);
    server.serve("/modrinth/tag/category", {.body = "[]"});
    // The failed round wrote nothing, so the file is still old and this call asks again. An empty
    // list is a complete answer and replaces the old one.
    CHECK(modrinth().filter_options("mod").categories.empty());
    asked();

    // What is incomplete is used but not kept.
    server.serve("/modrinth/tag/loader", {.status = 500});
    // Both rounds send 3 requests, which shows that the first left nothing behind.
    for (int i = 0; i < 2; ++i) {
        CHECK(modrinth().filter_options("shader").loaders.empty());
        CHECK(asked().size() == 3);
    }

    const FilterOptions curse = curseforge().filter_options("resourcepack");
    CHECK(asked() == std::vector<std::string>{"GET /curseforge/categories?gameId=432&classId=12",
                                              "GET /curseforge/minecraft/version"});
    CHECK(curse.categories.at(0) == FilterCategory{"420", "Adventure", std::nullopt});
    CHECK(curseforge().filter_options("resourcepack") == curse);
    CHECK(asked().empty());
}

TEST_CASE("a remembered reply that cannot be read counts as none") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const ReplyCache cache(folder.path() / "new", ".v2.json");
    cache.write("a", std::string("ä\n"));
    CHECK(base::read_file(folder.path() / "new/a.v2.json") == "\"ä\\n\"");
    const struct {
        const char* text;
        bool reads;
    } cases[] = {{"\"b\" \n", true}, {"\"b\" x", false}, {"\"b", false}, {"{}", false}, {"", false}};
    // Space after the value is fine. More text after it, a value cut short, another type and an
    // empty file all count as no reply, without an exception.
    for (const auto& c : cases) {
        CAPTURE(c.text);
        base::replace_file(folder.path() / "new/a.v2.json", c.text);
        CHECK(cache.read<std::string>("a").has_value() == c.reads);
    }
    // Keys with a dot, a slash or a letter beyond ASCII, and the empty key, are not stored.
    // Neither writing nor reading throws for them.
    for (const char* key : {"../a", "a.b", "a/b", "ä", ""}) {
        cache.write(key, std::string("x"));
        CHECK(!cache.read<std::string>(key));
    }
}
