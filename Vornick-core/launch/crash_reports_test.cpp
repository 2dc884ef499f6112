#include "Vornick-core/launch/crash_reports.h"

#include "base/file.h"
#include "testing/sign_in_services.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("only what the last game has left loses its tokens") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path() / "data");
    const std::string token = testing::minecraft_token("1", 2), stars(token.size(), '*');
    const std::string ours = "gameDir " + paths.root().string() + " ";
    const Instance instance{.id = "a",
                            .extra_jvm_args = {"-XX:ErrorFile=" + folder.path().string() + "/others/%p"},
                            .last_played = base::now() - std::chrono::minutes(1)};
    const fs::path game = paths.instance_game_dir("a"), others = folder.path() / "others";
    const struct {
        fs::path file;
        std::string text;
        bool loses_token;
        std::chrono::minutes age{};
    } cases[] = {
        {game / "logs/latest.log", "token:", true},
        {game / "logs/old.log", "token:", false, std::chrono::minutes(2)},
        {game / "logs/session.json", "token:", false},
        {game / "hs_err_pid12.log", ours, true},
        {others / "34", ours, true},
        {others / "56", "--accessToken ", false},
        {others / "notes", ours, false},
        {others / "other.log", ours, false},
    };
    for (const auto& c : cases) {
        base::create_folders(c.file.parent_path());
        base::replace_file(c.file, c.text + token + "\nmore\n");
        fs::last_write_time(c.file, fs::file_time_type::clock::now() - c.age);
    }
    fs::create_symlink(others / "other.log", game / "logs/linked.log");

    hide_tokens_in_reports(paths, instance);
    for (const auto& c : cases) {
        CAPTURE(c.file);
        CHECK(base::read_file(c.file) == c.text + (c.loses_token ? stars : token) + "\nmore\n");
    }

    // A folder of logs that lies elsewhere may have those of other programs.
    fs::remove_all(game / "logs");
    fs::create_directory_symlink(others, game / "logs");
    base::replace_file(others / "server.log", token);
    hide_tokens_in_reports(paths, instance);
    CHECK(base::read_file(others / "server.log") == token);
    CHECK(base::read_file(others / "other.log") == ours + stars + "\nmore\n");
}
