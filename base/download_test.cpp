#include "base/download.h"

#include "testing/stand_in.h"

#include <doctest/doctest.h>

namespace {

using namespace std::literals;
using testing::Reply;
namespace fs = std::filesystem;

struct Fixture {
    testing::StandIn server;
    const base::PrivateFolder folder{fs::temp_directory_path()};
    // The folder mods does not exist yet, so the first download must create it.
    const fs::path target = folder.path() / "mods" / "a.jar";

    http::IncomingFile::Finished download(const http::Retries& retries = {}, std::stop_token stop = {},
                                          const http::OnBytes& on_bytes = {}) {
        return http::download({.url = server.url("/a")}, target, base::DigestKind::sha1, retries, stop, on_bytes);
    }
};

TEST_CASE_FIXTURE(Fixture, "a download stands in place only once it is committed") {
    // "small" waits in memory until the end, a million bytes pass the 256 KiB limit and go to disk
    // on the way, and an empty body must still give a file.
    for (const std::string& body : {"small"s, std::string(1'000'000, 'x'), ""s}) {
        CAPTURE(body.size());
        server.serve("/a", {.body = body});
        const std::string before = base::read_file_if_present(target).value_or("none");
        std::uint64_t received = 0;
        {
            auto finished = download({}, {}, [&](std::uint64_t so_far, std::uint64_t total) {
                received = so_far;
                CHECK(total == body.size());
            });
            CHECK(finished.digest == base::hex_digest(base::DigestKind::sha1, body));
            CHECK(base::read_file_if_present(target).value_or("none") == before);
            finished.file.commit(base::Flush::no);
        }
        CHECK(received == body.size());
        CHECK(base::read_file(target) == body);
        download();  // not committed
        // Only a.jar is left: the temporary file went with the discarded result.
        CHECK(std::distance(fs::directory_iterator(target.parent_path()), {}) == 1);
    }
}

TEST_CASE_FIXTURE(Fixture, "failures that may pass are tried again") {
    const Reply good{.body = "good"}, busy{.status = 503}, missing{.status = 404},
        cut{.body = "0123456789", .cut_at = 5};
    const http::Retries few{.attempts = 3, .wait = 1ms},
        stubborn{.attempts = 3, .wait = 1ms, .after_any_refusal = true};
    // The last case uses up its three attempts on 503, 404 and the cut body, so the last failure
    // is thrown and "good" is never asked for.
    const struct {
        std::vector<Reply> replies;
        http::Retries retries;
        const char* failure;
        std::size_t requests;
    } cases[] = {
        {{busy, cut, good}, few, nullptr, 3},
        {{missing, good}, few, "404 Not Found", 1},
        {{missing, good}, stubborn, nullptr, 2},
        {{busy, missing, cut, good}, stubborn, "truncated (5 of 10 bytes)", 3},
    };
    for (const auto& c : cases) {
        server.forget_requests();
        server.serve_in_turn("/a", c.replies);
        if (c.failure) {
            CHECK_THROWS_WITH_AS(download(c.retries), c.failure, http::Error);
        } else {
            CHECK(download(c.retries).digest == base::hex_digest(base::DigestKind::sha1, "good"));
        }
        CHECK(server.requests().size() == c.requests);
    }
    // Even the successful rounds never commit.
    CHECK(!fs::exists(target));
}

TEST_CASE_FIXTURE(Fixture, "a stop request ends the wait between attempts") {
    std::stop_source stop;
    server.answer("/a", [&](const testing::Request&) {
        stop.request_stop();
        return Reply{.status = 500};
    });
    // A 500 earns another attempt, but only after an hour: ending now, with one request, shows
    // that the stop was heeded.
    CHECK_THROWS_AS(download({.wait = 1h}, stop.get_token()), base::Cancelled);
    CHECK(server.requests().size() == 1);
}

}  // namespace
