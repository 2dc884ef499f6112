#include "Vornick-core/accounts/accounts.h"

#include "Vornick-core/accounts/sign_in.h"
#include "Vornick-core/error.h"
#include "base/cancelled.h"
#include "base/file.h"
#include "base/services.h"
#include "testing/sign_in_services.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <condition_variable>
#include <ctime>
#include <latch>

using namespace std::literals;
using namespace Vornick_core;

namespace {

const std::string player = "853c80ef-3c37-49fd-aa49-938b674adae6";
const std::string token_path = "/ms-login/consumers/oauth2/v2.0/token";

struct Folder {
    base::PrivateFolder folder{std::filesystem::temp_directory_path()};
    Accounts accounts{Paths(folder.path())};

    std::filesystem::path file() const { return folder.path() / "accounts.json"; }
    std::string text() const { return base::read_file(file()); }
};

struct SignedIn : Folder {
    testing::StandIn server;

    SignedIn() {
        testing::serve_sign_in(server);
        base::use_services(server.services());
        accounts.add_microsoft({"stand-in", "refresh-0", "", player, "PlayerOne", ""});
    }
    std::string failure() {
        try {
            accounts.refreshed_session(player);
            return "none";
        } catch (const CoreError& error) { return error.what(); }
    }
};

// What a sign-in reports, as the page gets it.
class Reports {
public:
    void operator()(const AuthEvent& event) {
        const std::lock_guard lock(mutex_);
        list_.push_back(json::to_text(event));
        changed_.notify_all();
    }
    std::vector<std::string> wait_for(std::size_t count) {
        std::unique_lock lock(mutex_);
        REQUIRE(changed_.wait_for(lock, 20s, [&] { return list_.size() >= count; }));
        return list_;
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::string> list_;
};

}  // namespace

TEST_CASE("a player's offline uuid comes from the name") {
    CHECK(offline_uuid("Notch") == "b50ad385-829d-3141-a216-7e7d7539ba7f");
    CHECK(offline_uuid("ABCDEFGHIJKLMNOPQRST") == "3cc7753d-c9c6-3295-8bd1-a662d0f29fdb");
}

TEST_CASE("accounts are added, selected and removed") {
    Folder f;
    CHECK(f.accounts.list().accounts.empty());
    CHECK(!f.accounts.select("nobody").selected);
    CHECK(!std::filesystem::exists(f.file()));

    const std::string notch = offline_uuid("Notch"), jeb = offline_uuid("jeb_");
    f.accounts.add_offline("Notch");
    f.accounts.add_offline("jeb_");
    CHECK(f.accounts.add_offline("Notch").accounts.size() == 2);
    CHECK(f.text() == R"({
  "accounts": [
    {
      "id": "b50ad385-829d-3141-a216-7e7d7539ba7f",
      "username": "Notch",
      "uuid": "b50ad385-829d-3141-a216-7e7d7539ba7f",
      "kind": "offline"
    },
    {
      "id": ")" + jeb + R"(",
      "username": "jeb_",
      "uuid": ")" + jeb + R"(",
      "kind": "offline"
    }
  ],
  "selected": "b50ad385-829d-3141-a216-7e7d7539ba7f"
})");

    CHECK(f.accounts.select("nobody").selected == notch);
    CHECK(f.accounts.select(jeb).selected == jeb);
    CHECK(f.accounts.remove(jeb).selected == notch);
    CHECK(!f.accounts.remove(notch).selected);
    CHECK(f.text() == "{\n  \"accounts\": [],\n  \"selected\": null\n}");
}

TEST_CASE(
    "an accounts file is completed when read, and one that cannot be understood is set aside by the next account") {
    Folder f;
    base::replace_file(f.file(), R"({"accounts":[{"id":"","username":"Notch","kind":"offline","more":1},
        {"id":"m","username":"M","kind":"microsoft"}]})");
    const AccountStore store = f.accounts.list();
    CHECK(store.accounts[0].uuid == offline_uuid("Notch"));
    CHECK(store.accounts[0].id == store.accounts[0].uuid);
    CHECK(store.accounts[1].uuid == "");

    const std::string broken = R"({"accounts":[{"id":"a","username":"a","kind":"Offline"}]})";
    base::replace_file(f.file(), broken);
    CHECK_THROWS_AS(f.accounts.list(), SerializationError);
    CHECK_THROWS_AS(f.accounts.remove("a"), SerializationError);
    CHECK(f.text() == broken);
    CHECK(f.accounts.add_offline("Notch").accounts.size() == 1);
    CHECK(base::read_file(f.file().string() + ".damaged") == broken);
}

TEST_CASE("changes from several threads are all kept") {
    Folder f;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&f, i] { f.accounts.add_offline("player" + std::to_string(i)); });
    }
    CHECK(f.accounts.list().accounts.size() == 8);
}

TEST_CASE("a refresh token is used once, however many ask at the same time") {
    SignedIn f;
    constexpr int count = 8;
    std::latch all(count);
    std::vector<std::string> names(count);
    {
        std::vector<std::jthread> threads;
        for (std::string& name : names) {
            threads.emplace_back([&] {
                all.arrive_and_wait();
                name = f.accounts.refreshed_session(player).username;
            });
        }
    }
    CHECK(names == std::vector<std::string>(count, "PlayerOne"));
    CHECK(f.failure() == "none");
}

TEST_CASE("a session is renewed when it ends or is refused, not at every start") {
    SignedIn f;
    const auto logins = [&] {
        return std::ranges::count(f.server.requests(), "/mc-services/authentication/login_with_xbox",
                                  &testing::Request::target);
    };
    for (int start = 0; start < 20; ++start) CHECK(f.failure() == "none");
    CHECK(logins() == 1);  // of an older record, which does not say how long its token holds

    const std::string token = f.accounts.refreshed_session(player).access_token;
    const std::string profile = "/mc-services/minecraft/profile";
    for (const int status : {0, 403, 429, 503}) {  // which say nothing about the session
        f.server.serve(profile, {.status = status});
        CHECK(f.accounts.refreshed_session(player).access_token == token);
    }

    const testing::Reply found = {.body = R"({"id":"853c80ef3c3749fdaa49938b674adae6","name":"NewName"})"};
    f.server.serve_in_turn(profile, {{.status = 401}, found});
    const auto renewed = f.accounts.refreshed_session(player);
    CHECK(renewed.access_token != token);
    CHECK(renewed.username == "NewName");
    CHECK(f.accounts.list().accounts[0].username == "NewName");
    CHECK(logins() == 2);

    tillvane::msa::Account ending = renewed;
    ending.valid_until = static_cast<std::uint64_t>(std::time(nullptr)) + 60;
    f.accounts.add_microsoft(ending);
    CHECK(f.failure() == "none");
    CHECK(logins() == 3);
}

TEST_CASE("a session that cannot be renewed serves until its end") {
    SignedIn f;
    tillvane::msa::Account session = f.accounts.refreshed_session(player);
    f.server.serve(token_path, {.status = 503});
    const testing::Reply found = {.body = R"({"id":"853c80ef3c3749fdaa49938b674adae6","name":"PlayerOne"})"};
    const struct {
        int seconds_left;
        std::vector<testing::Reply> profile;
        bool serves;
    } cases[] = {
        {60, {found}, true},
        {60, {{.status = 0}}, true},
        {60, {{.status = 401}}, false},
        {-60, {found}, false},
        {7200, {{.status = 401}, {.status = 0}}, false},
    };
    for (const auto& c : cases) {
        CAPTURE(c.seconds_left);
        session.valid_until = static_cast<std::uint64_t>(std::time(nullptr) + c.seconds_left);
        f.accounts.add_microsoft(session);
        f.server.serve_in_turn("/mc-services/minecraft/profile", c.profile);
        CHECK((f.failure() == "none") == c.serves);
    }
}

TEST_CASE("a renewal that breaks off half-way signs nobody out") {
    SignedIn f;
    f.server.disturb("/xbl-user*", {.cut_at = 5});
    CHECK(f.failure() != "none");
    f.server.disturb("/xbl-user*", {});
    CHECK(f.failure() == "none");
}

TEST_CASE("why a session cannot be renewed") {
    const std::string expired = "Your Microsoft session has expired — please sign in again.";
    const auto unreachable = [](const std::string& reason) {
        return "authentication failed: Couldn't reach Microsoft to refresh your session (" + reason +
               "). Check your connection and try again.";
    };
    const struct {
        std::string path;
        testing::Reply reply;
        std::string failure;
        AccountStatus status;
    } cases[] = {
        {token_path, {.status = 500}, unreachable("invalid status: 500"), AccountStatus::ok},
        {"/mc-services/minecraft/profile",
         {.status = 404},
         "authentication failed: does not own the game",
         AccountStatus::ok},
        {"/xbl-xsts/xsts/authorize",
         {.body = R"({"XErr":2148916227,"Message":""})", .status = 401},
         "authentication failed: This account has been banned from Xbox Live.",
         AccountStatus::ok},
        {"/mc-services/authentication/login_with_xbox",
         {.body = R"({"username":"","token_type":"Bearer","expires_in":86400,"access_token":")" +
                  testing::minecraft_token("1", 1000) + "\"}"},
         "authentication failed: The clock of this computer is wrong. Set it, then try again.",
         AccountStatus::ok},
        {"/mc-services/minecraft/profile", {.status = 401}, expired, AccountStatus::needs_relogin},
        {"/xbl-user/user/authenticate", {.status = 403}, expired, AccountStatus::needs_relogin},
        {token_path,
         {.body = R"({"error":"e","error_description":"d","trace_id":"t","correlation_id":"c"})", .status = 400},
         expired,
         AccountStatus::needs_relogin},
    };
    for (const auto& c : cases) {
        CAPTURE(c.failure);
        for (const bool plays : {true, false}) {
            SignedIn f;
            f.server.serve(c.path, c.reply);
            if (plays) CHECK(f.failure() == c.failure);
            else CHECK(f.accounts.status(player) == c.status);
        }
    }

    SignedIn f;
    base::replace_file(f.folder.path() / "msa_accounts.json", "");
    CHECK(f.failure() == "Your saved Microsoft session couldn't be read — please sign in again.");
    std::filesystem::remove(f.folder.path() / "msa_accounts.json");
    CHECK(f.failure() == "Your Microsoft session is no longer saved — please sign in again.");
    CHECK(f.accounts.status("nobody") == AccountStatus::needs_relogin);
    CHECK(f.accounts.status(*f.accounts.add_offline("Notch").selected) == AccountStatus::offline);
}

TEST_CASE("signing out does not wait for a renewal, whose tokens are then not stored") {
    SignedIn f;
    std::latch asked(1), signed_out(1);
    f.server.answer("/mc-services/minecraft/profile", [&](const testing::Request&) -> testing::Reply {
        asked.count_down();
        signed_out.wait();
        return {.body = R"({"id":"853c80ef3c3749fdaa49938b674adae6","name":"PlayerOne"})"};
    });
    {
        std::jthread renewal([&] { f.accounts.refreshed_session(player); });
        asked.wait();
        CHECK(f.accounts.remove(player).accounts.empty());
        signed_out.count_down();
    }
    CHECK(f.accounts.tokens().empty());
}

TEST_CASE("a cancelled renewal leaves the work to those who still wait for it") {
    SignedIn f;
    std::latch asked(1);
    f.server.answer(token_path, [&](const testing::Request&) -> testing::Reply {
        asked.count_down();
        return {.hang = true};
    });
    std::stop_source stop;
    std::jthread first(
        [&] { CHECK_THROWS_AS(f.accounts.refreshed_session(player, stop.get_token()), base::Cancelled); });
    asked.wait();
    testing::serve_sign_in(f.server);
    std::jthread second([&] { CHECK(f.failure() == "none"); });
    stop.request_stop();
}

TEST_CASE("a sign-in reports its code and then the accounts") {
    SignedIn f;
    f.accounts.remove(player);
    Reports reports;
    MicrosoftSignIn sign_in(f.accounts);
    sign_in.start(std::ref(reports));
    const auto heard = reports.wait_for(2);
    CHECK(heard[0] == R"({"phase":"code","user_code":"ABCD1234","verification_uri":")" +
                          f.server.url("/ms-login/link") + R"(","message":"Enter the code ABCD1234."})");
    CHECK(heard[1] == R"({"phase":"done","store":)" + json::to_text(f.accounts.list()) + "}");
    CHECK(f.accounts.list().selected == player);
    CHECK(f.accounts.refreshed_session(player).username == "PlayerOne");

    const std::pair<int, const char*> refusals[] = {
        {404, R"({"phase":"error","message":"authentication failed: does not own the game","code":"no-game"})"},
        {503, R"({"phase":"error","message":"authentication failed: invalid status: 503","code":"busy"})"}};
    for (std::size_t count = 4; const auto& [status, told] : refusals) {
        f.server.serve("/mc-services/minecraft/profile", {.status = status});
        sign_in.start(std::ref(reports));
        CHECK(reports.wait_for(count).back() == told);
        count += 2;
    }

    std::string services = f.server.services();
    services.replace(services.find("\"stand-in\""), 10, "\"\"");
    base::use_services(services);
    sign_in.start(std::ref(reports));
    CHECK(reports.wait_for(7)[6].find("without a Microsoft application id") != std::string::npos);
}

TEST_CASE("a newer sign-in ends the older one, of which nothing more is heard") {
    SignedIn f;
    testing::serve_sign_in(f.server, testing::Approval::on_page);
    Reports reports;
    {
        MicrosoftSignIn sign_in(f.accounts);
        sign_in.start(std::ref(reports));
        reports.wait_for(1);
        testing::serve_sign_in(f.server);
        sign_in.start(std::ref(reports));
        reports.wait_for(3);
    }
    const auto heard = reports.wait_for(3);
    CHECK(heard.size() == 3);
    CHECK(heard[1].starts_with(R"({"phase":"code")"));
    CHECK(heard[2].starts_with(R"({"phase":"done")"));
}
