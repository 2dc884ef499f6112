#include "tillvane/download/download.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/file.h"
#include "base/process.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <cstdlib>
#include <thread>

using namespace tillvane;
using testing::Reply;
using testing::StandIn;
namespace fs = std::filesystem;

namespace {

struct Fixture {
    StandIn server;
    base::PrivateFolder folder{fs::temp_directory_path()};
    download::Batch batch;

    Fixture() { ::setenv("XDG_CACHE_HOME", folder.path().c_str(), 1); }

    std::vector<download::EntryError> download() { return batch.download({}, {}); }

    std::size_t file_count() const {
        std::size_t count = 0;
        for (const auto& entry : fs::recursive_directory_iterator(folder.path())) count += entry.is_regular_file();
        return count;
    }
};

}  // namespace

TEST_CASE_FIXTURE(Fixture, "a batch brings every file into place and reports each one to its caller") {
    server.answer("/*", [](const testing::Request& request) {
        const std::size_t size = std::stoul(request.path().substr(1));
        return Reply{.body = std::string(size, static_cast<char>('a' + size % 26)),
                     .delay = std::chrono::milliseconds(size % 3)};
    });
    std::uint32_t total = 0;
    const auto add = [&](std::uint32_t size) {
        const std::string name = std::to_string(size);
        auto& entry = batch.push(server.url("/" + name), folder.path() / name.substr(0, 1) / name);
        entry.size = size;
        entry.sha1 = base::hex_digest(base::DigestKind::sha1, std::string(size, static_cast<char>('a' + size % 26)));
        total += size;
    };
    for (std::uint32_t size = 0; size < 300; ++size) add(size);
    add(5'000'000);

    std::uint32_t count = 0, bytes = 0;
    const auto caller = std::this_thread::get_id();
    const auto errors = batch.download(
        [&](const download::Progress& progress) {
            CHECK(std::this_thread::get_id() == caller);
            CHECK(progress.count == ++count);
            CHECK(progress.total_count == 301);
            CHECK(progress.size >= bytes);
            bytes = progress.size;
            CHECK(progress.total_size == total);
        },
        {});
    CHECK(errors.empty());
    CHECK(count == 301);
    CHECK(bytes == total);
    CHECK(file_count() == 301);
    CHECK(server.connections() <= 40);
    CHECK(base::read_file(folder.path() / "5" / "5000000") == std::string(5'000'000, 'a' + 5'000'000 % 26));
}

TEST_CASE_FIXTURE(Fixture, "what cannot be had whole leaves the old file and tells why") {
    const std::string body = "the right text";
    const struct {
        Reply reply;
        std::size_t requests;  // with two retries
        const char* reason;
    } cases[] = {
        {{.status = 404}, 1, "the server answered 404 Not Found"},
        {{.status = 503}, 3, "the server answered 503 Service Unavailable"},
        {{.body = "the wrong text"}, 3, "its SHA-1 is "},
        {{.body = body + "!"}, 3, "it is longer than 14 bytes"},
        {{.body = "the"}, 3, "it has 3 bytes instead of 14"},
        {{.body = body, .cut_at = 5}, 3, "truncated (5 of 14 bytes)"},
        {{.status = 0}, 3, "Empty reply from server"},
        {{.status = 429, .headers = {{"Retry-After", "3600"}}}, 1, "the server answered 429 Too Many Requests"},
    };
    const fs::path file = folder.path() / "file";
    base::replace_file(file, "old");
    for (const auto& c : cases) {
        CAPTURE(c.reason);
        server.forget_requests();
        server.serve("/file", c.reply);
        download::Batch one;
        auto& entry = one.push(server.url("/file"), file);
        entry.size = 14;
        entry.pause = std::chrono::milliseconds(1);
        entry.sha1 = base::hex_digest(base::DigestKind::sha1, body);
        const auto errors = one.download({}, {});
        REQUIRE(errors.size() == 1);
        CHECK(errors[0].url == server.url("/file"));
        CHECK(errors[0].status == (c.reply.status == 200 ? 0 : c.reply.status));
        CHECK(!errors[0].reason.empty());
        CHECK(errors[0].reason.starts_with(c.reason));
        CHECK(server.requests().size() == c.requests);
        CHECK(base::read_file(file) == "old");
        CHECK(file_count() == 1);
    }
}

TEST_CASE_FIXTURE(Fixture, "a web page is not kept as a file whose digest nobody knows") {
    server.serve("/library", {.body = "<html>", .type = "text/html; charset=utf-8"});
    batch.push(server.url("/library"), folder.path() / "library").pause = std::chrono::milliseconds(1);
    const auto errors = download();
    REQUIRE(errors.size() == 1);
    CHECK(errors[0].code == "web-page");
    CHECK(file_count() == 0);
}

TEST_CASE_FIXTURE(Fixture, "a passing failure is made up for, a lasting one ends the batch") {
    server.serve_in_turn("/file", {{.body = "text", .cut_at = 2}, {.status = 500}, {.body = "text"}});
    batch.push(server.url("/file"), folder.path() / "file");
    CHECK(download().empty());
    CHECK(base::read_file(folder.path() / "file") == "text");

    batch.push(server.url("/missing"), folder.path() / "missing");
    for (int i = 0; i < 1000; ++i) batch.push(server.url("/file"), folder.path() / std::to_string(i));
    server.forget_requests();
    const auto errors = download();
    REQUIRE(errors.size() == 1);
    CHECK(errors[0].file == folder.path() / "missing");
    CHECK(server.requests().size() < 1000);
}

TEST_CASE_FIXTURE(Fixture, "an overloaded server is left alone for a while, longer when it asks for that") {
    using Clock = std::chrono::steady_clock;
    std::vector<Clock::time_point> asked;
    server.answer("/file", [&](const testing::Request&) {
        asked.push_back(Clock::now());
        if (asked.size() == 1) return Reply{.status = 503};
        if (asked.size() == 2) return Reply{.status = 429, .headers = {{"Retry-After", "1"}}};
        return Reply{.body = "text"};
    });
    batch.push(server.url("/file"), folder.path() / "file").pause = std::chrono::milliseconds(100);
    CHECK(download().empty());
    REQUIRE(asked.size() == 3);
    CHECK(asked[1] - asked[0] >= std::chrono::milliseconds(100));
    CHECK(asked[2] - asked[1] >= std::chrono::seconds(1));

    server.serve("/busy", {.status = 503, .headers = {{"Retry-After", "50"}}});
    batch.push(server.url("/busy"), folder.path() / "busy");
    std::stop_source source;
    const std::jthread stopper([&] {
        while (server.requests("/busy").empty()) std::this_thread::yield();
        source.request_stop();
    });
    CHECK_THROWS_AS(batch.download({}, source.get_token()), base::Cancelled);
}

TEST_CASE_FIXTURE(Fixture, "what a killed process had begun to write goes with the next download") {
    server.serve("/file", {.body = "text"});
    base::replace_file(folder.path() / ".0123456789abcdef-7.part", "half");
    batch.push(server.url("/file"), folder.path() / "file");
    CHECK(download().empty());
    CHECK(file_count() == 1);
}

TEST_CASE_FIXTURE(Fixture, "a cached file is fetched again only when it changed, and serves without network") {
    server.serve("/list", {.body = "one", .etag = "\"1\""});
    const std::string url = server.url("/list");
    const fs::path file = batch.push_cached(url).file;
    const auto fetched = [&] {
        server.forget_requests();
        REQUIRE(download().empty());
        REQUIRE(server.requests().size() == 1);
        return server.requests()[0].header("If-None-Match");
    };
    CHECK(fetched() == "");
    CHECK(fetched() == "\"1\"");
    CHECK(base::read_file(file) == "one");

    server.serve("/list", {.body = "two", .etag = "\"2\""});
    CHECK(fetched() == "\"1\"");
    CHECK(base::read_file(file) == "two");

    base::replace_file(file, "bad");
    CHECK(fetched() == "");
    CHECK(base::read_file(file) == "two");

    for (const bool is_silent : {true, false}) {
        server.serve("/list", {.status = 0, .hang = is_silent});
        const auto begun = std::chrono::steady_clock::now();
        CHECK(download().empty());
        CHECK(std::chrono::steady_clock::now() - begun < std::chrono::seconds(20));
        CHECK(base::read_file(file) == "two");
    }
    base::replace_file(file, "bad");
    CHECK(download().size() == 1);

    server.serve("/list", {.body = "three"});
    fs::remove(file);
    fs::create_directories(file / "in the way");
    const auto errors = download();
    REQUIRE(errors.size() == 1);
    CHECK(errors[0].reason == "Is a directory");
}

TEST_CASE_FIXTURE(Fixture, "a stop request ends a batch whose server says nothing") {
    server.serve("/good", {.body = "text"});
    server.serve("/silent", {.body = "text", .cut_at = 2, .hang = true});
    for (int i = 0; i < 60; ++i) batch.push(server.url("/silent"), folder.path() / std::to_string(i));
    download::Batch good;
    good.push(server.url("/good"), folder.path() / "good");
    CHECK(good.download({}, {}).empty());

    std::stop_source source;
    const std::jthread stopper([&] {
        while (server.requests("/silent").empty()) std::this_thread::yield();
        source.request_stop();
    });
    CHECK_THROWS_AS(batch.download({}, source.get_token()), base::Cancelled);
    CHECK(file_count() == 1);
    CHECK_THROWS_AS(good.download({}, source.get_token()), base::Cancelled);
}

TEST_CASE_FIXTURE(Fixture, "what the caller's function throws ends the batch") {
    server.serve("/good", {.body = "text"});
    server.serve("/silent", {.hang = true});
    batch.push(server.url("/good"), folder.path() / "good");
    batch.push(server.url("/silent"), folder.path() / "silent");
    CHECK_THROWS_WITH(batch.download([](const download::Progress&) { throw std::runtime_error("enough"); }, {}),
                      "enough");
}

TEST_CASE("a process ends although it downloads" * doctest::skip()) {  // run by the test below
    StandIn server;
    server.serve("/silent", {.hang = true});
    download::Batch batch;
    for (int i = 0; i < 100; ++i) batch.push(server.url("/silent"), fs::temp_directory_path() / "none");
    std::thread([&] { batch.download({}, {}); }).detach();
    while (server.requests().size() < 40) std::this_thread::yield();
    std::exit(7);
}

TEST_CASE("downloads do not hold up the end of the process") {
    // What the detached thread holds at the end is no leak.
    const base::Command itself{{"/proc/self/exe", "--no-skip", "--test-case=a process ends although it downloads"},
                               {},
                               {{"ASAN_OPTIONS", "detect_leaks=0"}}};
    CHECK(base::run(itself, {}, std::chrono::seconds(20)).code == 7);
}
