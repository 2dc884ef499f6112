#include "Vornick-core/servers/play_report.h"

#include "base/services.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <regex>

using namespace Vornick_core::modrinth_plays;

TEST_CASE("a play is reported once the session server knows the player") {
    const std::string before = base::services_document();
    testing::StandIn server;
    base::use_services(server.services());
    const auto report = [] { report_server_play("token", "0000-11-22", "Alex", "SERVER"); };

    server.serve("/session/session/minecraft/join", {.status = 403});
    report();
    CHECK(server.requests().size() == 1);

    server.serve("/session/session/minecraft/join", {.status = 204});
    server.forget_requests();
    report();
    const auto requests = server.requests();
    REQUIRE(requests.size() == 2);
    std::smatch id;
    REQUIRE(std::regex_match(
        requests[0].body, id,
        std::regex(
            R"re(\{"accessToken":"token","selectedProfile":"00001122","serverId":"([0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{15})"\})re")));
    CHECK(requests[1].target == "/modrinth-root/analytics/minecraft-server-play");
    CHECK(requests[1].body == R"({"project_id":"SERVER","username":"Alex","server_id":")" + id[1].str() + "\"}");
    base::use_services(before);
}

TEST_CASE("only featured packs with a server at Modrinth are reported") {
    const std::string before = base::services_document();
    const auto server_of = [](const std::string& id) {
        base::use_services(R"({"featured":[{"id":"guild","name":"","pack_url":"","mc_version":"","loader":"",)"
                           R"("loader_version":"","modrinth_server_id":")" +
                           id + R"("}]})");
        return reported_server("guild");
    };
    CHECK(server_of(" AbCd ") == "AbCd");
    CHECK(server_of("REPLACE_WITH_MODRINTH_SERVER_PROJECT_ID") == "");
    CHECK(reported_server("other") == "");
    base::use_services(before);
}
