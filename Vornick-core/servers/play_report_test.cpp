/*
 * Checks which requests a reported play sends, with a StandIn in place of both services. The first
 * test calls report_server_play directly and looks at the bodies; the second goes through
 * report_modrinth_server_play and asks only whether any request was made. Both replace the
 * services document and put the old one back at the end.
 */
#include "Vornick-core/servers/play_report.h"

#include "base/services.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <regex>

using namespace Vornick_core::modrinth_plays;

// The hyphens in the uuid must be gone from the request, which expects 00001122.
static const tillvane::moj::Player player{
    .uuid = "0000-11-22", .name = "Alex", .access_token = "token", .user_type = "msa"};

TEST_CASE("a play is reported once the session server knows the player") {
    const std::string before = base::services_document();
    testing::StandIn server;
    base::use_services(server.services());
    const auto report = [] { report_server_play(player, "SERVER"); };

    // A refusal from the session server must end the report after this one request.
    server.serve("/session/session/minecraft/join", {.status = 403});
    report();
    CHECK(server.requests().size() == 1);

    server.serve("/session/session/minecraft/join", {.status = 204});
    server.forget_requests();
    report();
    const auto requests = server.requests();
    REQUIRE(requests.size() == 2);
    std::smatch id;
    // The id is a version 4 UUID without hyphens: 12 digits, the 4, 3 digits, one of 89ab and 15
    // more make 32. It is captured to compare it with the second request.
    REQUIRE(std::regex_match(
        requests[0].body, id,
        std::regex(
            R"re(\{"accessToken":"token","selectedProfile":"00001122","serverId":"([0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{15})"\})re")));
    CHECK(requests[1].target == "/modrinth-root/analytics/minecraft-server-play");
    CHECK(requests[1].body == R"({"project_id":"SERVER","username":"Alex","server_id":")" + id[1].str() + "\"}");
    base::use_services(before);
}

TEST_CASE("only plays of featured packs with a server at Modrinth are reported, and only of known players") {
    const std::string before = base::services_document();
    const auto reports = [](const std::string& server_id, const Vornick_core::Instance& instance,
                            const tillvane::moj::Player& by = player) {
        testing::StandIn server;
        server.serve("*", {});
        base::use_services(R"({"session":")" + server.url() + R"(","modrinth-root":")" + server.url() +
                           R"(","code-page":"","featured":[{"id":"guild","name":"","pack_url":"","mc_version":"",)"
                           R"("loader":"","loader_version":"","modrinth_server_id":")" +
                           server_id + R"("}]})");
        // The report has to finish before the requests are looked at, and an empty thread cannot
        // be joined.
        if (std::jthread report = report_modrinth_server_play(instance, by); report.joinable()) report.join();
        return !server.requests().empty();
    };
    const Vornick_core::Instance guild{.id = "guild", .featured = true};
    CHECK(reports(" AbCd ", guild));
    CHECK_FALSE(reports("", guild));
    CHECK_FALSE(reports("REPLACE_WITH_MODRINTH_SERVER_PROJECT_ID", guild));
    CHECK_FALSE(reports("AbCd", {.id = "guild"}));
    CHECK_FALSE(reports("AbCd", {.id = "other", .featured = true}));
    // This player has no user_type of "msa", so nothing is sent even for a featured pack.
    CHECK_FALSE(reports("AbCd", guild, {.uuid = "0", .name = "Alex"}));
    base::use_services(before);
}
