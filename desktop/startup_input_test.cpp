#include "desktop/startup_input.h"

#include "base/file.h"
#include "base/json.h"
#include "desktop/events.h"

#include <doctest/doctest.h>

using namespace desktop;

namespace {

std::string read(std::vector<std::string> arguments, const std::filesystem::path& folder = {}) {
    arguments.insert(arguments.begin(), "/usr/bin/Vornick");
    const auto input = read_startup(arguments, folder);
    if (!input) return "nothing";
    return input->open ? "open " + *input->open : "run " + *input->command;
}

}  // namespace

TEST_CASE("a command line is what follows the leading options") {
    const struct {
        std::vector<std::string> arguments;
        std::string input;
    } cases[] = {
        {{}, "nothing"},
        {{"--minimized"}, "nothing"},
        {{"-v", "launch", "my-pack", "--quick"}, "run launch my-pack --quick"},
        {{"world backup Base; instance list"}, "run world backup Base; instance list"},
        {{"world", "backup", "My Base", ";", "instance", "list"}, R"(run world backup "My Base" ; instance list)"},
        {{"instance", "select", "a;b", "it's", ""}, R"(run instance select "a;b" "it's" "")"},
        {{"instance", "set", "a", "notes", "6\" it's"}, R"(run instance set a notes '6" it"s')"},
        {{"instance", "launch", "a", "--world=My Base"}, R"(run instance launch a --world="My Base")"},
        {{" \u3000\t"}, "nothing"},
        {{"missing.packwiz"}, "run missing.packwiz"},
        {{"vornick://install?url=https://a/b%20c"}, "run vornick://install?url=https://a/b%20c"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.input);
        CHECK(read(c.arguments) == c.input);
    }
}

TEST_CASE("the first pack file among the arguments counts, looked up in the folder of that start") {
    const base::PrivateFolder folder(std::filesystem::temp_directory_path());
    const std::string team = folder.path() / "Team.PACKWIZ";
    base::replace_file(team, "");
    std::filesystem::create_directory(folder.path() / "folder.packwiz");
    CHECK(read({"--quick", "folder.packwiz", "Team.PACKWIZ", "more"}, folder.path()) == "open " + team);
    CHECK(read({team}, "/") == "open " + team);
    for (const char* pack : {"Our Home.mrpack", "Home.zip"}) {
        base::replace_file(folder.path() / pack, "");
        CHECK(read({pack}, folder.path()) == "open " + (folder.path() / pack).string());
    }
    CHECK(read({"content", "remove", "Home.zip"}, folder.path()) == "run content remove Home.zip");
    CHECK(read({team}) == "open " + team);
    CHECK(read({"Team.PACKWIZ"}, "/") == "run Team.PACKWIZ");
    CHECK(read({"folder.packwiz"}, folder.path()) == "run folder.packwiz");
}

TEST_CASE("input waits until the page listens") {
    Events events;
    StartupInput input(events);
    input.add({{}, "first"});
    input.add({{}, "second"});
    input.add({"/third", {}});
    CHECK(json::to_text(input.take_first()) == R"({"open":null,"command":"first"})");
    CHECK(events.take().empty());
    input.page_listens();
    input.add({{}, "fourth"});
    CHECK(events.take() == R"([["cli://command","second"],["packwiz://open","/third"],["cli://command","fourth"]])");

    input.page_left();
    input.add({{}, "fifth"});
    CHECK(events.take().empty());
    CHECK(input.take_first().command == "fifth");
    CHECK(json::to_text(input.take_first()) == R"({"open":null,"command":null})");
}
