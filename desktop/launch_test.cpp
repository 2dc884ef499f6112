#include "desktop/launch.h"

#include "Vornick-core/launch/launch.h"
#include "Vornick-core/launch/play.h"
#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/content_services.h"
#include "testing/loader_services.h"
#include "testing/packwiz_pack.h"
#include "testing/sign_in_services.h"
#include "testing/wait.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <fstream>
#include <future>
#include <sstream>

#include <signal.h>

using namespace desktop;
using namespace Vornick_core;
using namespace std::literals;

namespace {

// Instances of a small real game, and what the page hears of them.
struct Games : TestPage {
    testing::StandIn server;
    testing::GameServices services{server};

    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::string> heard;  // events as "NAME PAYLOAD"; of progress only the message

    Games() {
        ::setenv("XDG_CACHE_HOME", (folder.path() / "cache").c_str(), 1);
        base::use_services(server.services());
        ::setenv("VORNICK_SERVICES", "", 1);
        state.events.on_added([this] { hear(); });
        state.launcher.accounts.add_offline("Somebody with a long name");
    }
    ~Games() {
        state.events.on_added({});
        ::unsetenv("VORNICK_SERVICES");
    }

    void hear() {
        const std::lock_guard lock(mutex);
        for (const auto& event : nlohmann::ordered_json::parse(state.events.take())) {
            const std::string name = event[0];
            heard.push_back(name == "launch://progress" ? event[1]["message"].get<std::string>()
                                                        : name.substr(9) + ' ' + event[1].dump());
        }
        changed.notify_all();
    }
    // Waits for an event that begins so, and forgets it with all before it.
    std::vector<std::string> hear_until(const std::string& beginning) {
        std::unique_lock lock(mutex);
        auto found = heard.end();
        const bool came = changed.wait_for(lock, 60s, [&] {
            found = std::ranges::find_if(heard, [&](const auto& event) { return event.starts_with(beginning); });
            return found != heard.end();
        });
        REQUIRE_MESSAGE(came, beginning);
        const std::vector<std::string> out(heard.begin(), found + 1);
        heard.erase(heard.begin(), found + 1);
        return out;
    }
    std::string hear_end(const std::string& id) { return hear_until(R"(exited {"instance_id":")" + id + '"').back(); }

    Instance add(const std::string& id, std::vector<std::string> jvm_arguments = {}) {
        Instance instance;
        instance.id = instance.name = id;
        instance.minecraft_version = "1.20.1";
        instance.java_policy = "system";
        instance.extra_jvm_args = std::move(jvm_arguments);
        return state.launcher.instances.create(instance);
    }
    void edit(const std::string& id, const std::function<void(Instance&)>& change) {
        state.launcher.instances.change(id, change);
    }
    std::string with_id(const std::string& command, const std::string& id) {
        return call(command, R"({"instanceId":")" + id + "\"}");
    }

    std::filesystem::path log_of(const std::string& id) const {
        return state.launcher.paths.instance_game_dir(id) / "logs/game_output.log";
    }
    std::vector<std::string> printed(const std::string& id) const {
        std::istringstream log(base::read_file(log_of(id)));
        std::vector<std::string> lines;
        for (std::string line; std::getline(log, line);) lines.push_back(line);
        return lines;
    }
    void wait_for_line(const std::string& id, const std::string& line) const {
        testing::wait_until([&] { return std::ranges::count(printed(id), line) > 0; });
    }
};

std::string end(const std::string& id, const std::string& code, const std::string& error = "null",
                const std::string& needs_relogin = "false", const std::string& cancelled = "false") {
    return R"(exited {"instance_id":")" + id + R"(","code":)" + code + R"(,"error":)" + error + R"(,"needs_relogin":)" +
           needs_relogin + R"(,"cancelled":)" + cancelled + "}";
}

}  // namespace

TEST_CASE_FIXTURE(Games, "a game is installed, started as the settings say and followed to its end") {
    add("a", {"-Dgame.code=3", "-Dblank= with blanks "});
    edit("a", [&](Instance& a) {
        a.java_policy = std::nullopt;  // automatic
        a.max_memory_mb = 300;
        a.resolution = {1024, 768};
        a.pre_launch_command = " ";
    });
    state.launcher.change_settings([&](LauncherSettings& settings) {
        settings.default_min_memory_mb = 5000;  // more than the instance may have
        settings.pre_launch_command = "echo first >> '" + folder.path().string() + "/commands'";
        settings.post_exit_command = "echo last >> '" + folder.path().string() + "/commands'";
    });

    CHECK(call("launch", R"({"instanceId":"a","quickPlay":{"kind":"world","folder":"My World"}})") == "null");
    std::vector<std::string> events = hear_until("exited");
    const auto downloads = std::ranges::remove_if(events, [](const auto& e) { return e.starts_with("Downloading "); });
    CHECK(downloads.size() > 10);
    events.erase(downloads.begin(), downloads.end());
    CHECK(events == std::vector<std::string>{"Resolving loader version", "Loading 1.20.1", "Fetching 1.20.1",
                                             "Resolving libraries", "Resolving assets", "Preparing Java 17",
                                             "Extracted native binaries", "Starting Minecraft", "Minecraft is running",
                                             R"(started "a")", end("a", "3")});
    CHECK(base::read_file(folder.path() / "commands") == "first\nlast\n");
    CHECK(call("get_running") == "[]");
    CHECK(state.launcher.instances.get("a").last_played);

    const std::vector<std::string> lines = printed("a");
    const auto has = [&](const std::string& line) { return std::ranges::count(lines, line) == 1; };
    CHECK(has("property: blank= with blanks "));
    CHECK(has("property: minecraft.launcher.brand=VornickLauncher"));
    CHECK(has("folder: " + state.launcher.paths.instance_game_dir("a").string()));
    CHECK(!has("variable: VORNICK_SERVICES"));
    CHECK(has("variable: HOME"));
    std::vector<std::string> arguments;
    for (const std::string& line : lines)
        if (line.starts_with("argument: ")) arguments.push_back(line.substr(10));
    const auto after = [&](const std::string& name) { return *std::next(std::ranges::find(arguments, name)); };
    CHECK(after("--username") == "Somebody with a ");
    CHECK(after("--uuid") == "f43e0d7c353239c98bb11009047505d1");
    CHECK(after("--clientId") == "");  // an empty argument is one, too
    CHECK(after("--width") == "1024");
    CHECK(after("--quickPlaySingleplayer") == "My World");
    CHECK(arguments.back() == "My World");
}

TEST_CASE_FIXTURE(Games, "who plays an installed game waits a few seconds for servers that are silent") {
    add("a");
    with_id("launch", "a");
    hear_end("a");
    const std::string player = "853c80ef-3c37-49fd-aa49-938b674adae6";
    const auto valid_until = static_cast<std::uint64_t>(std::time(nullptr)) + 7200;
    state.launcher.accounts.add_microsoft({"stand-in", "refresh", "token", player, "PlayerOne", "", valid_until});
    server.disturb("*", {.hang = true});
    const auto begun = std::chrono::steady_clock::now();
    with_id("launch", "a");
    CHECK(hear_end("a") == end("a", "0"));
    CHECK(std::ranges::count(printed("a"), "argument: PlayerOne") == 1);
    CHECK(std::chrono::steady_clock::now() - begun < 20s);
}

TEST_CASE_FIXTURE(Games, "each game is told in its own words which server to join") {
    testing::serve_loaders(server, services);
    server.serve("/dns-over-https/*", {.body = R"({"Answer":[{"type":33,"data":"0 5 25570 mc1.example.org."}]})"});
    const struct {
        const char* version;
        LoaderKind loader;
        const char* address;
        std::vector<std::string> arguments;
    } cases[] = {
        {"1.20.1", LoaderKind::fabric, "[::1]:25570", {"--quickPlayMultiplayer", "[::1]:25570"}},
        {"1.16.5", LoaderKind::fabric, "mc.example.org:25569", {"--server", "mc.example.org", "--port", "25569"}},
        {"1.12.2", LoaderKind::vanilla, "mc.example.org", {"--server", "mc1.example.org", "--port", "25570"}},
        {"1.7.10", LoaderKind::vanilla, "[::1]", {"--server", "::1", "--port", "25565"}},
    };
    add("a");
    for (const auto& c : cases) {
        CAPTURE(c.version);
        edit("a", [&](Instance& a) {
            a.java_policy = std::nullopt;  // automatic: the older ones want another Java
            a.minecraft_version = c.version;
            a.loader = c.loader;
        });
        call("launch", R"({"instanceId":"a","quickPlay":{"kind":"server","ip":")" + std::string(c.address) + "\"}}");
        CHECK(hear_end("a") == end("a", "0"));
        std::vector<std::string> arguments;
        for (const std::string& line : printed("a"))
            if (line.starts_with("argument: ")) arguments.push_back(line.substr(10));
        REQUIRE(arguments.size() > c.arguments.size());
        CHECK(std::equal(c.arguments.rbegin(), c.arguments.rend(), arguments.rbegin()));
    }
}

TEST_CASE_FIXTURE(Games, "the mod loader is installed in the version that the instance asks for") {
    testing::serve_loaders(server, services);
    const struct {
        LoaderKind loader;
        LoaderVersion version;
        const char* jar;  // on the class path
        const char* report;
    } cases[] = {
        {LoaderKind::fabric, StableLoader(), "fabric-loader-0.16.9.jar", "Fetching loader 0.16.9 for 1.20.1"},
        {LoaderKind::fabric, UnstableLoader(), "fabric-loader-0.17.0-beta.1.jar",
         "Fetching loader 0.17.0-beta.1 for 1.20.1"},
        {LoaderKind::quilt, ExactLoader{" "}, "quilt-loader-0.26.3.jar", "Fetching loader 0.26.3 for 1.20.1"},
        {LoaderKind::forge, ExactLoader{"47.1.0"}, "1.20.1-47.1.0", "Fetching NeoForge installer 1.20.1-47.1.0"},
        {LoaderKind::neo_forge, StableLoader(), "1.20.1-47.1.106", "Fetching NeoForge installer 1.20.1-47.1.106"},
    };
    add("a");
    for (const auto& c : cases) {
        CAPTURE(c.jar);
        edit("a", [&](Instance& a) {
            a.loader = c.loader;
            a.loader_version = c.version;
        });
        with_id("launch", "a");
        const std::vector<std::string> events = hear_until("exited");
        CHECK(events.back() == end("a", "0"));
        CHECK(std::ranges::count(events, c.report) == 1);
        CHECK(std::ranges::any_of(printed("a"), [&](const std::string& line) {
            return line.starts_with("class path: ") && line.find(c.jar) != line.npos;
        }));
    }
}

TEST_CASE_FIXTURE(Games, "a game starts with its pack brought up to date, and with the pack's loader") {
    testing::serve_loaders(server, services);
    testing::PackwizPack pack(server);
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.publish("1");
    add("a");
    edit("a", [&](Instance& a) { a.pack = Vornick_core::PackwizPack{.url = pack.url()}; });
    with_id("launch", "a");
    const std::vector<std::string> events = hear_until("exited");
    CHECK(events.front() == "Checking for modpack updates");
    CHECK(std::ranges::count(events, "Fetching loader 0.16.9 for 1.20.1") == 1);
    CHECK(events.back() == end("a", "0"));
    CHECK(base::read_file(state.launcher.paths.instance_game_dir("a") / "mods/lamps.jar") == "lamps");
}

TEST_CASE_FIXTURE(Games, "games run side by side, each once, until they end or are stopped") {
    add("a", {"-Dgame.stays=true"});
    add("b", {"-Dgame.stays=true"});
    {
        const Operation update = state.operations.begin("a");
        CHECK(with_id("launch", "a") == "error: this instance is busy");
        CHECK(call("get_running") == "[]");
    }
    CHECK(with_id("launch", "a") == "null");
    CHECK(with_id("launch", "a") == "error: 'a' is already running");
    hear_until("started");
    CHECK(with_id("launch", "b") == "null");
    hear_until("started");
    CHECK(call("get_running") == R"(["a","b"])");
    CHECK(with_id("delete_instance", "b").starts_with("error: instance 'b' is in use"));

    wait_for_line("a", "ready");
    edit("a", [](Instance& a) { a.notes = "written during the game"; });
    CHECK(with_id("cancel_op", "a") == "null");  // too late
    CHECK(with_id("stop", "a") == "null");
    CHECK(hear_end("a") == end("a", "1"));
    CHECK(printed("a").back() == "saved");
    CHECK(state.launcher.instances.get("a").notes == "written during the game");
    CHECK(call("get_running") == R"(["b"])");
    CHECK(with_id("stop", "a") == "null");

    wait_for_line("b", "ready");
    with_id("stop", "b");
    CHECK(hear_end("b") == end("b", "1"));
}

TEST_CASE_FIXTURE(Games, "neither a game nor a last command that hangs holds up the end for ever") {
    add("a", {"-Dgame.stays=true", "-Dgame.hangs=true"});
    add("b");
    edit("b", [](Instance& b) { b.post_exit_command = "exec sleep 30 >/dev/null 2>&1"; });
    with_id("launch", "a");
    hear_until("started");
    wait_for_line("a", "ready");
    with_id("launch", "b");
    hear_until("started");
    CHECK(hear_until("exited").back() == end("b", "0"));

    with_id("stop", "a");
    wait_for_line("a", "saved");
    std::this_thread::sleep_for(1s);
    CHECK(call("get_running") == R"(["a"])");  // it may still be saving
    const auto second_time = std::chrono::steady_clock::now();
    with_id("stop", "a");
    CHECK(hear_until("exited").back() == end("a", "1"));
    CHECK(std::chrono::steady_clock::now() - second_time < 10s);

    std::stop_source stop;
    const Play play{.on_progress = [](const auto&) {},
                    .on_started =
                        [&](const auto&) {
                            wait_for_line("a", "ready");
                            stop.request_stop();
                        },
                    .on_ended = [] {},
                    .stop = stop.get_token(),
                    .time_to_save = 1s};
    CHECK(Vornick_core::play(state.launcher, "a", {}, play) == 1);
}

TEST_CASE_FIXTURE(Games, "neither other users nor what players post see the session's token") {
    testing::serve_sign_in(server);
    const std::string player = "853c80ef-3c37-49fd-aa49-938b674adae6";
    state.launcher.accounts.add_microsoft({"stand-in", "refresh-0", "", player, "PlayerOne", ""});
    const std::filesystem::path other_java = folder.path() / "lib/server";
    base::create_folders(other_java);
    base::replace_file(other_java / "libjvm.so", "");
    ::setenv("LD_LIBRARY_PATH", other_java.c_str(), 1);
    const struct {
        std::vector<std::string> arguments;
        const char* report;
    } cases[] = {{{}, "hs_err_pid%p.log"}, {{"-XX:ErrorFile=logs/%p of Java", "--disable-@files"}, "logs/%p of Java"}};
    for (const auto& c : cases) {
        const std::string id = "a" + std::to_string(&c - cases);
        add(id, c.arguments);
        edit(id, [](Instance& a) { a.extra_jvm_args.push_back("-Dgame.stays=true"); });
        with_id("launch", id);
        hear_until("started");
        wait_for_line(id, "ready");
        const auto lines = printed(id);
        const std::string token = std::next(std::ranges::find(lines, "argument: --accessToken"))->substr(10);
        REQUIRE(token.size() > 20);

        const std::string game = std::to_string(find_games(state.launcher.paths).at(id));
        CHECK(base::read_file("/proc/" + game + "/cmdline").find(token) == std::string::npos);
        const std::string log = call("tail_log", R"({"instanceId":")" + id + R"(","offset":0})");
        CHECK(log.find("--accessToken") != std::string::npos);
        CHECK(log.find(token) == std::string::npos);
        ::kill(std::stoi(game), SIGSEGV);
        CHECK(hear_end(id) == end(id, "134"));
        const std::string report =
            base::read_file(state.launcher.paths.instance_game_dir(id) /
                            std::string(c.report).replace(std::string(c.report).find("%p"), 2, game));
        CHECK(report.find(token) == std::string::npos);
        CHECK(report.find("--accessToken " + std::string(token.size(), '*') + " --") != std::string::npos);
        CHECK(std::ranges::count(printed(id), "argument: " + std::string(token.size(), '*')) == 1);
    }
    ::unsetenv("LD_LIBRARY_PATH");
}

TEST_CASE_FIXTURE(Games, "a stopped game leaves alone what was opened from it") {
    const std::filesystem::path java = folder.path() / "java", browser = folder.path() / "browser";
    base::replace_file(
        java, "#!/bin/sh\nsleep 60 >/dev/null 2>&1 &\necho $! > '" + browser.string() + "'\njava \"$@\"\n", 0755);
    add("a", {"-Dgame.stays=true"});
    edit("a", [&](Instance& a) {
        a.java_policy = "custom";
        a.java_path = java;
    });
    with_id("launch", "a");
    hear_until("started");
    wait_for_line("a", "ready");
    with_id("stop", "a");
    CHECK(hear_end("a") == end("a", "1"));
    CHECK(printed("a").back() == "saved");
    CHECK(::kill(std::stoi(base::read_file(browser)), SIGKILL) == 0);
}

TEST_CASE_FIXTURE(Games, "a game waits for what is being added to it") {
    testing::ContentServices content(server);
    add("a");
    edit("a", [](Instance& a) { a.loader = LoaderKind::fabric; });
    testing::serve_loaders(server, services);
    const std::filesystem::path game = state.launcher.paths.instance_game_dir("a");
    base::create_folders(game / "saves/World");
    base::replace_file(game / "saves/World/level.dat", "");
    const std::string of = R"({"instanceId":"a","source":"modrinth")";
    const struct {
        const char *type, *file, *command;
        std::string arguments;
    } cases[] = {
        {"mod", "mods/1.jar", "install_content", of + R"(,"projectType":"mod","projectId":"mod"})"},
        {"mod", "mods/2.jar", "update_all_content", of + "}"},
        {"datapack", "saves/World/datapacks/d.zip", "install_datapack",
         of + R"(,"world":"World","projectId":"datapack"})"},
    };
    std::future<std::string> adding;
    std::atomic<bool> arrives = false;
    const auto begin = [&](const auto& c, testing::Reply reply) {
        const std::string name = std::filesystem::path(c.file).filename();
        const auto loader = std::string(c.type) == "mod" ? "fabric" : "datapack";
        const auto project = content.publish("modrinth", {.title = c.type,
                                                          .type = c.type,
                                                          .files = {{.name = name, .bytes = name, .loaders = {loader}}},
                                                          .id = c.type});
        const std::string address = project.files.back().url.substr(server.url().size());
        arrives = false;
        if (reply.status == 200) reply.body = name;
        server.answer(address, [&arrives, reply](const testing::Request&) {
            testing::wait_until([&] { return arrives.load(); });
            return reply;
        });
        server.forget_requests();
        adding = std::async(std::launch::async, [&] { return call(c.command, c.arguments); });
        testing::wait_until([&] { return !server.requests(address).empty(); });
        with_id("launch", "a");
        CHECK(hear_until("Waiting for content").size() == 1);
    };
    for (const auto& c : cases) {
        CAPTURE(c.file);
        begin(c, {});
        arrives = true;
        hear_until("Resolving loader version");
        CHECK(std::filesystem::exists(game / c.file));
        CHECK(hear_end("a") == end("a", "0"));
        adding.get();
    }
    begin(cases[0], {.status = 404});
    with_id("cancel_op", "a");
    CHECK(hear_end("a") == end("a", "null", "null", "false", "true"));
    with_id("launch", "a");
    hear_until("Waiting for content");
    arrives = true;
    CHECK(hear_end("a") == end("a", "0"));
    CHECK(adding.get().starts_with("error: "));
}

TEST_CASE_FIXTURE(Games, "a launch can be cancelled in every step before the game runs") {
    const std::string cancelled = end("a", "null", "null", "false", "true");
    add("a");
    edit("a", [&](Instance& a) { a.pre_launch_command = "touch '" + folder.path().string() + "/begun'; sleep 60"; });
    with_id("launch", "a");
    testing::wait_until([&] { return std::filesystem::exists(folder.path() / "begun"); });
    with_id("cancel_op", "a");
    CHECK(hear_until("exited") == std::vector{cancelled});

    edit("a", [](Instance& a) { a.pre_launch_command = a.java_policy = std::nullopt; });
    for (const char* download : {"/adoptium/v3/binary/*", "/mojang-data/client.jar"}) {
        server.serve(download, {.hang = true});
        with_id("launch", "a");
        testing::wait_until([&] { return !server.requests(download).empty(); });
        with_id("cancel_op", "a");
        CHECK(hear_until("exited").back() == cancelled);
        server.serve(download, {.status = 404});
    }
    CHECK(heard.empty());
    CHECK(!std::filesystem::exists(log_of("a")));
}

TEST_CASE_FIXTURE(Games, "the page hears why a game did not start") {
    add("a");
    base::create_folders(log_of("a").parent_path());
    base::replace_file(log_of("a"), "the last game");
    const auto launched = [&] {
        with_id("launch", "a");
        return hear_end("a");
    };

    // A file that may not be written, as is told whatever installs it.
    testing::serve_loaders(server, services);
    const std::filesystem::path jar = state.launcher.paths.shared_dir() / "versions/1.20.1/1.20.1.jar";
    base::create_folders(jar / "in the way");
    for (const LoaderKind loader : {LoaderKind::fabric, LoaderKind::vanilla}) {
        edit("a", [&](Instance& a) { a.loader = loader; });
        CHECK(launched() == end("a", "null", "\"i/o error on " + jar.string() + ": Is a directory\""));
    }
    std::filesystem::remove_all(jar);

    edit("a", [](Instance& a) { a.java_path = "/no/such/java"; });
    CHECK(launched() == end("a", "null",
                            R"("the launcher process failed: failed to spawn game process: No such file or directory",)"
                            R"("error_code":"no-java")"));
    edit("a", [](Instance& a) { a.minecraft_version = "1.99"; });
    CHECK(
        launched() ==
        end("a", "null",
            R"-("the launcher process failed: Base(VersionNotFound { version: \"1.99\" })","error_code":"no-version")-"));
    CHECK(base::read_file(log_of("a")) == "the last game");

    state.launcher.accounts.add_microsoft({.uuid = "b50ad385-829d-3141-a216-7e7d7539ba7f", .username = "Notch"});
    std::filesystem::remove(state.launcher.paths.msa_db_file());
    CHECK(launched() ==
          end("a", "null", R"("Your Microsoft session is no longer saved — please sign in again.")", "true"));

    for (const Account& account : state.launcher.accounts.list().accounts) state.launcher.accounts.remove(account.id);
    CHECK(launched() == end("a", "null", R"("no account is configured; add an account before launching")"));
    CHECK(with_id("launch", "b") == "null");
    CHECK(hear_end("b") == end("b", "null", R"("instance 'b' was not found")"));
    CHECK(!std::filesystem::exists(folder.path() / "instances/b"));
}

TEST_CASE_FIXTURE(Games, "all that a game writes is kept, however much") {
    constexpr int megabytes = 100;
    add("a", {"-Dgame.writes=" + std::to_string(megabytes)});
    with_id("launch", "a");
    CHECK(hear_end("a") == end("a", "0"));

    const std::string log = base::read_file(log_of("a"));
    std::size_t letters[2] = {};
    bool whole = true;
    for (std::size_t at = log.find("flood:\n") + 7; at < log.size(); ++at) {
        const bool error = log[at] < 'a';
        whole = whole && log[at] == static_cast<char>((error ? 'A' : 'a') + letters[error]++ % 26);
    }
    CHECK(whole);
    CHECK(letters[0] == megabytes * 40 * 26'000);
    CHECK(letters[1] == letters[0]);
}

TEST_CASE_FIXTURE(Games, "a game goes on when the launcher quits, and the next launcher takes it over") {
    add("a", {"-Dgame.stays=true"});
    with_id("launch", "a");
    hear_until("started");
    wait_for_line("a", "ready");
    state.background.quit();
    CHECK(hear_end("a") == end("a", "null"));

    AppState next{.launcher = {folder.path()}};
    follow_running_games(next);
    REQUIRE(next.games.lock()->contains("a"));
    CHECK_THROWS_WITH(launch(next, "a", {}), "'a' is already running");
    testing::wait_until([&] { return next.games.lock()->at("a").stop.stop_possible(); });
    next.games.lock()->at("a").stop.request_stop();
    testing::wait_until([&] { return !next.operations.under_way("a"); });
    CHECK(printed("a").back() == "saved");
}
