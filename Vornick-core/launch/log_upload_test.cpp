#include "Vornick-core/launch/log_upload.h"

#include "Vornick-core/error.h"
#include "base/file.h"
#include "base/http.h"
#include "base/services.h"
#include "testing/sign_in_services.h"

#include <doctest/doctest.h>

#include <algorithm>

using namespace Vornick_core;

TEST_CASE("session tokens are masked, whatever else looks like them stays") {
    const std::string old_token = testing::minecraft_token("1", 2);
    CHECK(mask_tokens("Setting user: P\n(Session ID is token:" + old_token + ":853c)\n", {}) ==
          "Setting user: P\n(Session ID is token:*****:853c)\n");
    CHECK(mask_tokens("a M.C5_x b M.C5_x", {"M.C5_x", ""}) == "a ***** b *****");
    CHECK(mask_tokens("\x1b[32m" + old_token + "\x1b[m", {}) == "\x1b[32m*****\x1b[m");
    for (const std::string names : {"heyJude eyJ.java eyJ", "at MonkeyJungle.entity.Monkey.tick"})
        CHECK(mask_tokens(names, {}) == names);
}

TEST_CASE("a log is uploaded without tokens, and a refusal is told") {
    testing::StandIn server;
    base::use_services(server.services());
    const base::PrivateFolder folder(fs::temp_directory_path());
    const fs::path log = folder.path() / "latest.log";
    Accounts accounts{Paths(folder.path())};
    accounts.add_microsoft({"app", "the refresh", "the access", offline_uuid("P"), "P", ""});
    std::string_view code;
    const auto failure = [&]() -> std::string {
        try {
            upload_log(log, accounts);
            return "none";
        } catch (const CoreError& error) {
            code = error.code();
            return error.what();
        }
    };
    CHECK(failure() == "i/o error on " + log.string() + ": No such file or directory");

    base::replace_file(log, "with the access & ü");
    server.serve("/log-paste/1/log", {.body = R"({"success":true,"id":"8F","url":"u","raw":"r"})"});
    const LogUpload upload = upload_log(log, accounts);
    CHECK(json::to_text(upload) == R"({"id":"8F","url":"u","raw":"r","shortened":false})");
    CHECK(server.requests().back().method == "POST");
    CHECK(server.requests().back().body == "content=with+*****+%26+%C3%BC");

    // Of a long log the last lines go, as many as the service takes in the form.
    server.answer("/log-paste/1/log", [](const testing::Request& request) -> testing::Reply {
        if (request.body.size() > 20 << 20) return {.status = 413};
        return {.body = R"({"success":true})"};
    });
    for (const std::string word : {"a word ", "слово "}) {
        std::string line, text;
        while (line.size() < 1000) line += word;
        line += '\n';
        while (text.size() < 18 << 20) text += line;
        base::replace_file(log, text);
        CHECK(upload_log(log, accounts).shortened);
        const std::string sent = http::parse_form(server.requests().back().body).at(0).second;
        CHECK(sent.starts_with(line));
        CHECK(sent.size() > 5 << 20);
        CHECK(sent.size() <= 10 << 20);
    }
    std::string text;
    for (int i = 0; i < 30'000; ++i) text += std::to_string(i) + "\n";
    base::replace_file(log, text);
    CHECK(upload_log(log, accounts).shortened);
    const std::string sent = http::parse_form(server.requests().back().body).at(0).second;
    CHECK(std::ranges::count(sent, '\n') == 24'999);  // and the empty line behind the last one
    CHECK(sent.starts_with("5001\n"));
    base::replace_file(log, "a short one");

    const struct {
        const char* reply;
        const char* failure;
    } cases[] = {
        {R"({"success":false,"error":"too long"})", "remote request failed: too long"},
        {R"({"success":false})", "remote request failed: mclo.gs upload failed"},
        {"<html>", "remote request failed: mclo.gs answered 400 Bad Request"},
        {"", "remote request failed: mclo.gs answered 400 Bad Request"},
    };
    for (const auto& c : cases) {
        server.serve("/log-paste/1/log", {.body = c.reply, .status = 400});
        CHECK(failure() == c.failure);
    }
    server.serve("/log-paste/1/log", {.body = "<html>", .status = 503});
    CHECK(failure() == "remote request failed: mclo.gs answered 503 Service Unavailable");
    CHECK(code == "busy");

    base::replace_file(log, "caf\xe9");
    CHECK(failure() == "i/o error on " + log.string() + ": stream did not contain valid UTF-8");
}
