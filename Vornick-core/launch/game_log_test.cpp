#include "Vornick-core/launch/game_log.h"

#include "base/file.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("a log is followed while it grows, and from its start when it is a new one") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const fs::path log = folder.path() / "latest.log";
    const auto tail = [&](std::uint64_t offset) { return json::to_text(tail_log(log, offset)); };
    CHECK(tail(0) == R"({"content":"","offset":0,"reset":false})");
    CHECK(tail(500) == R"({"content":"","offset":0,"reset":true})");

    base::replace_file(log, "one\ntw\xc3");
    CHECK(tail(0) == R"({"content":"one\ntw","offset":6,"reset":false})");
    CHECK(tail(6) == R"({"content":"","offset":6,"reset":false})");
    base::replace_file(log, "one\ntwü \xff\n");
    CHECK(tail(6) == "{\"content\":\"ü \ufffd\\n\",\"offset\":11,\"reset\":false}");
    CHECK(tail(11) == R"({"content":"","offset":11,"reset":false})");

    CHECK(tail_log(log, 4, 3).content == "tw");  // not half of the letter that follows
    CHECK(tail_log(log, 0, 6).content == "one\n");

    base::replace_file(log, "new\n");
    CHECK(tail(11) == R"({"content":"new\n","offset":4,"reset":true})");
}

TEST_CASE("a game without a log of its own has said on its output what there is to say") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    Instance instance{.id = "a"};
    const fs::path logs = paths.instance_game_dir("a") / "logs";
    base::create_folders(logs);
    const auto tail = [&](std::uint64_t offset) { return tail_latest_log(paths, instance, offset, 100); };
    CHECK(tail(0).content == "");

    base::replace_file(logs / "latest.log", "long ago\n");
    instance.last_played = base::now() + std::chrono::hours(1);
    CHECK(tail(0).content == "long ago\n");
    base::replace_file(logs / "game_output.log", "no such option\n");
    const LogTail printed = tail(9);
    CHECK(printed.content == "no such option\n");
    CHECK(printed.reset);
    CHECK(tail(printed.offset).content == "");
    CHECK(!tail(printed.offset).reset);

    instance.last_played = base::now() - std::chrono::hours(1);  // and now it has begun its own
    CHECK(tail(printed.offset).content == "long ago\n");
    CHECK(tail(printed.offset).reset);
}
