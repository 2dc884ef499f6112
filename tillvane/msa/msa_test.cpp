#include "tillvane/msa/msa.h"

#include "base/cancelled.h"
#include "base/services.h"
#include "testing/sign_in_services.h"
#include "tillvane/msa/login.h"

#include <doctest/doctest.h>

#include <vector>

using namespace std::literals;
using namespace tillvane::msa;
using testing::Reply;

namespace {

const std::string device_code_path = "/ms-login/consumers/oauth2/v2.0/devicecode";
const std::string token_path = "/ms-login/consumers/oauth2/v2.0/token";
const std::string xsts_path = "/xbl-xsts/xsts/authorize";
const std::string login_path = "/mc-services/authentication/login_with_xbox";
const std::string profile_path = "/mc-services/minecraft/profile";

Reply refused(const std::string& error) {
    return {.body = R"({"error":")" + error + R"(","error_description":"about )" + error +
                    R"(","trace_id":"t","correlation_id":"c"})",
            .status = 400};
}

struct Services {
    testing::StandIn server;
    std::vector<int> pauses;

    Services() {
        testing::serve_sign_in(server);
        base::use_services(server.services());
    }
    Account sign_in() {
        const auto flow = Auth{"app id"}.request_device_code();
        return flow.wait({}, [&](std::chrono::seconds length, const std::stop_token&) {
            pauses.push_back(static_cast<int>(length.count()));
        });
    }
    std::string failure() {
        try {
            sign_in();
            return "none";
        } catch (const AuthError& error) { return error.debug(); }
    }
};

}  // namespace

TEST_CASE("a whole sign-in") {
    Services services;
    services.server.serve(device_code_path, {.body = R"({"device_code":"the ~code","user_code":"ABCD",
        "verification_uri":"https://x/link","expires_in":900,"interval":5,"message":"Enter it"})"});
    const auto flow = Auth{"app id"}.request_device_code();
    CHECK(flow.user_code() == "ABCD");
    CHECK(flow.verification_uri() == "https://x/link");
    CHECK(flow.message() == "Enter it");

    const std::string granted = R"({"token_type":"Bearer","scope":"XboxLive.signin","expires_in":1,
        "access_token":"microsoft-0","refresh_token":"M.C5\"~"})";
    services.server.serve_in_turn(
        token_path,
        {refused("authorization_pending"), refused("slow_down"), {.body = ""}, {.status = 503}, {.body = granted}});
    std::vector<int> pauses;
    const Account account = flow.wait({}, [&](std::chrono::seconds length, const std::stop_token&) {
        pauses.push_back(static_cast<int>(length.count()));
    });
    CHECK(pauses == std::vector{5, 5, 10, 15, 20});
    CHECK(account.app_id == "app id");
    CHECK(account.refresh_token == "M.C5\"~");
    CHECK(account.uuid == "853c80ef-3c37-49fd-aa49-938b674adae6");
    CHECK(account.username == "PlayerOne");
    CHECK(account.xuid == "2535400000000000");

    const std::string poll =
        "grant_type=urn%3Aietf%3Aparams%3Aoauth%3Agrant-type%3Adevice_code&client_id=app+id"
        "&device_code=the+%7Ecode";
    const struct {
        std::string method, path, type, body;
    } expected[] = {
        {"POST", device_code_path, "application/x-www-form-urlencoded",
         "client_id=app+id&scope=XboxLive.signin+offline_access"},
        {"POST", token_path, "application/x-www-form-urlencoded", poll},
        {"POST", token_path, "application/x-www-form-urlencoded", poll},
        {"POST", token_path, "application/x-www-form-urlencoded", poll},
        {"POST", token_path, "application/x-www-form-urlencoded", poll},
        {"POST", token_path, "application/x-www-form-urlencoded", poll},
        {"POST", "/xbl-user/user/authenticate", "application/json",
         R"({"Properties":{"AuthMethod":"RPS","RpsTicket":"d=microsoft-0","SiteName":"user.auth.xboxlive.com"},)"
         R"("RelyingParty":"http://auth.xboxlive.com","TokenType":"JWT"})"},
        {"POST", xsts_path, "application/json",
         R"({"Properties":{"SandboxId":"RETAIL","UserTokens":["user-0"]},)"
         R"("RelyingParty":"rp://api.minecraftservices.com/","TokenType":"JWT"})"},
        {"POST", login_path, "application/json", R"({"identityToken":"XBL3.0 x=1234567890;xsts-0"})"},
        {"GET", profile_path, "", ""},
    };
    const auto requests = services.server.requests();
    REQUIRE(requests.size() == std::size(expected));
    for (std::size_t i = 0; i < requests.size(); ++i) {
        CAPTURE(i);
        CHECK(requests[i].method == expected[i].method);
        CHECK(requests[i].target == expected[i].path);
        CHECK(requests[i].header("Content-Type") == expected[i].type);
        CHECK(requests[i].header("User-Agent") == "tillvane/0.7.0");
        CHECK(requests[i].body == expected[i].body);
    }
    CHECK(requests.back().header("Authorization") == "Bearer " + account.access_token);
}

TEST_CASE("every refusal ends the sign-in and says why") {
    const auto xsts_refusal = [](const std::string& code, const std::string& message) {
        return Reply{.body = R"({"Identity":"0","XErr":)" + code + R"(,"Message":")" + message + R"(","Redirect":""})",
                     .status = 401};
    };
    const auto grant = [](const std::string& type, const std::string& scope) {
        return Reply{.body = R"({"token_type":")" + type + R"(","scope":")" + scope +
                             R"(","expires_in":1,"access_token":"a","refresh_token":"r"})"};
    };
    const auto xbox = [](const std::string& hashes) {
        return Reply{.body = R"({"IssueInstant":"","NotAfter":"","Token":"user-1","DisplayClaims":{"xui":[)" + hashes +
                             "]}}"};
    };
    const struct {
        std::string path;
        Reply reply;
        std::string failure;
    } cases[] = {
        {device_code_path, {.status = 503}, "InvalidStatus(503)"},
        {token_path, refused("authorization_declined"), "Declined"},
        {token_path, refused("expired_token"), "TimedOut"},
        {token_path, refused("invalid_client"), R"(Unknown("about invalid_client"))"},
        {token_path, {.status = 429}, "InvalidStatus(429)"},
        {token_path, grant("bearer", "other"), R"(Unknown("Unexpected token type: bearer"))"},
        {token_path, grant("Bearer", "other"), R"(Unknown("Unexpected scope: other"))"},
        {"/xbl-user/user/authenticate", {.status = 401}, "InvalidStatus(401)"},
        {xsts_path, xsts_refusal("2148916238", ""),
         R"(Unknown("This is a child's account: an adult must add it to a family before it can sign in."))"},
        {xsts_path, xsts_refusal("7", ""), R"(Unknown("Xbox Live refused the sign-in with code 7."))"},
        {xsts_path, xsts_refusal("2148916238", "No."), R"(Unknown("No."))"},
        {xsts_path, xbox(R"({"uhs":"other"})"), R"(Unknown("Invalid or incoherent display claims."))"},
        {xsts_path, xbox(R"({"uhs":"1234567890"},{"uhs":"other"})"),
         R"(Unknown("Invalid or incoherent display claims."))"},
        {login_path, {.status = 403}, "InvalidStatus(403)"},
        {profile_path, {.status = 401}, "OutdatedToken"},
        {profile_path,
         {.status = 403},
         R"(Unknown("Forbidden access to api.minecraftservices.com, likely because the application lacks approval )"
         R"(from Mojang, see https://minecraft.wiki/w/Microsoft_authentication."))"},
        {profile_path, {.status = 404}, "DoesNotOwnGame"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.path);
        CAPTURE(c.failure);
        Services services;
        services.server.serve(c.path, c.reply);
        CHECK(services.failure() == c.failure);
        CHECK(services.server.requests().back().target == c.path);
    }
}

TEST_CASE("a reply that cannot be read, or none, is an internal failure") {
    Services services;
    services.server.serve(profile_path, {.body = R"({"id":"853c80ef-3c37-49fd-aa49-938b674adae6","name":"x"})"});
    CHECK(services.failure().starts_with("Internal("));
    services.server.serve(profile_path, {.status = 0});
    CHECK(services.failure().starts_with("Internal("));
    services.server.serve(token_path, {.body = "{}"});
    CHECK(services.failure() ==
          R"(Internal("error decoding response body: missing field `token_type` at line 1 column 2"))");
}

TEST_CASE("a sign-in can be given up while it waits") {
    Services services;
    services.server.serve(device_code_path, {.body = R"({"device_code":"d","user_code":"u","verification_uri":"",
        "expires_in":900,"interval":900,"message":""})"});
    const auto flow = Auth{"app id"}.request_device_code();
    std::stop_source stop;
    stop.request_stop();
    CHECK_THROWS_AS(flow.wait(stop.get_token()), base::Cancelled);
}

TEST_CASE("a renewed account has new tokens and the current name, or a refresh token at least") {
    Services services;
    Account account = services.sign_in();
    Account before = account;
    services.server.forget_requests();
    services.server.serve(profile_path, {.status = 401});
    CHECK_THROWS_AS(account.request_refresh(), AuthError);
    before.refresh_token = "refresh-2";
    CHECK(account == before);
    CHECK(services.server.requests().front().body ==
          "grant_type=refresh_token&client_id=app+id&scope=XboxLive.signin+offline_access&refresh_token=refresh-1");

    testing::serve_sign_in(services.server, testing::Approval::given, {.name = "NewName"});
    account = services.sign_in();
    account.xuid = "old";
    account.request_refresh();
    CHECK(account.refresh_token == "refresh-2");
    CHECK(account.access_token != before.access_token);
    CHECK(account.username == "NewName");
    CHECK(account.uuid == before.uuid);
    CHECK(account.xuid == "old");

    account.refresh_token = "stale";
    CHECK_THROWS_WITH(account.request_refresh(), "refresh token rejected: AADSTS70000: invalid_grant");
}

TEST_CASE("the claims of an access token") {
    const std::string header = "eyJhbGciOiJSUzI1NiJ9.";  // {"alg":"RS256"}
    const std::string good = testing::minecraft_token("123", 1000, "");
    CHECK(xuid_of(good, 1060) == "123");

    const struct {
        std::string token, failure;
    } cases[] = {
        {"one.dot", "the access token has no claims"},
        {testing::minecraft_token("123", 1000), "the access token has expired"},
        {header + "eyJ4dWlkIjoiMSJ9.", "the access token does not say when it expires"},                // no exp
        {header + "eyJ4dWlkIjoiMSIsImV4cCI6IjkifQ.", "the access token does not say when it expires"},  // exp "9"
        {header + "eyJ4dWlkIjoiMSIsImV4cCI6LTl9.", "the access token does not say when it expires"},    // exp -9
        {header + "eyJ4dWlkIjoiMSJ9=.", "the access token is not base64url"},
        {header + "e30.", "cannot read the access token: missing field `xuid` at line 1 column 2"},
        {"eyJhbGciOiJub25lIn0" + good.substr(good.find('.')), "cannot read the access token: "},  // {"alg":"none"}
    };
    for (const auto& c : cases) {
        CAPTURE(c.token);
        std::string failure;
        try {
            xuid_of(c.token, 1061);
        } catch (const InvalidToken& error) { failure = error.what(); }
        CHECK(failure.starts_with(c.failure));
        CHECK(!failure.empty());
    }
}
