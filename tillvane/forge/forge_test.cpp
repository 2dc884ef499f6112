/*
 * Installs Forge and NeoForge from end to end against a test server, then judges the outcome by
 * the files on disk, the requests the server saw, the recorded events or the thrown error.
 * ForgeFixture adds the loaders to what the game fixture serves, and its install() clears the
 * recorded events first, so counts and reasons() speak of the latest installation alone. Tests
 * change the outside world by serving a path again, by removing installed files or by going
 * offline, and often install a loader beforehand to see what a second installation makes of that.
 */
#include "tillvane/forge/forge.h"

#include "base/cancelled.h"
#include "base/http.h"
#include "base/zip.h"
#include "testing/loader_services.h"
#include "testing/zip.h"
#include "tillvane/loader_error.h"
#include "tillvane/moj/install_fixture.h"

#include <nlohmann/json.hpp>

#include <thread>

using namespace tillvane;
using event::InstallReason;
using forge::Version;
using Kind = forge::Version::Kind;
using Json = testing::GameServices::Json;

namespace {

struct ForgeFixture : InstallFixture {
    // Only the folder is taken from this installer; the version it is made with plays no part.
    const fs::path libraries = installer("").libraries;

    ForgeFixture() { testing::serve_loaders(server, services); }

    // Builds a new Installer for each call, so nothing carries over from one call to the next but
    // the files on disk and the handler's `then` hook.
    Game install(const Version& version, bool neoforge = false, std::stop_token stop = {}) {
        handler.events.clear();
        return forge::Installer{version, installer(""), neoforge}.install_dyn(handler, stop);
    }
    // Turns a LoaderError into its text for comparison. An exception of another type passes
    // through and fails the test.
    std::string error(const std::string& name) {
        try {
            install({Kind::name, name});
        } catch (const LoaderError& error) { return error.what(); }
        return "no error";
    }
    // Why the installer jar was run, each time.
    std::vector<InstallReason> reasons() const {
        // A run of the installer jar sends Installing once, as its first event. An empty result
        // therefore means that the installation on disk was used as it is.
        std::vector<InstallReason> found;
        for (const Event& event : handler.events)
            if (const auto* installing = std::get_if<event::Installing>(&event)) found.push_back(installing->reason);
        return found;
    }
    // Changes a served installer jar.
    void edit(const std::string& version, const std::function<void(Json& profile)>& change) {
        // Works on the jar as it is served at the moment, so edits pile up unless the original is
        // served again in between. Entries other than install_profile.json are copied byte for
        // byte.
        const std::string path = testing::installer_path(version);
        const fs::path file = folder.path() / "edited.jar";
        base::replace_file(file, http::send({.url = server.url(path)}).body);
        const base::ZipFile jar(file);
        std::vector<std::pair<std::string, std::string>> files;
        for (const auto& entry : jar.entries()) {
            std::string bytes = jar.read(entry.name).value();
            if (entry.name == "install_profile.json") {
                Json profile = Json::parse(bytes);
                change(profile);
                bytes = profile.dump();
            }
            files.emplace_back(entry.name, bytes);
        }
        server.serve(path, {.body = testing::make_zip(files)});
    }
};

}  // namespace

TEST_CASE_FIXTURE(ForgeFixture, "Forge and NeoForge of every generation start the game, and again without network") {
    // `id` names the version folder, and `jar` is what the started game reports as its loader. A
    // version given by name may leave out the game version: "47.1.0" is found as 1.20.1-47.1.0.
    const struct {
        bool neoforge;
        Version version;
        const char *id, *jar;
    } cases[] = {
        {false, {Kind::stable, "1.7.10"}, "forge-1.7.10-10.13.4.1614-1.7.10", "forge-1.7.10-10.13.4.1614-1.7.10.jar"},
        {false, {Kind::name, "14.23.5.2847"}, "forge-1.12.2-14.23.5.2847", "forge-1.12.2-14.23.5.2847.jar"},
        {false, {Kind::unstable, "1.12.2"}, "forge-1.12.2-14.23.5.2860", "forge-1.12.2-14.23.5.2860.jar"},
        {false, {Kind::stable, "1.16.5"}, "forge-1.16.5-36.2.39", "loader-1.16.5-36.2.39.jar"},
        {false, {Kind::stable, "1.20.1"}, "forge-1.20.1-47.2.0", "loader-1.20.1-47.2.0.jar"},
        {false, {Kind::name, "47.1.0"}, "forge-1.20.1-47.1.0", "loader-1.20.1-47.1.0.jar"},
        {true, {Kind::name, "47.1.106"}, "neoforge-1.20.1-47.1.106", "loader-1.20.1-47.1.106.jar"},
        {true, {Kind::stable, "26.2"}, "neoforge-26.2.0.4", "loader-26.2.0.4.jar"},
        {true, {Kind::unstable, "26.2"}, "neoforge-26.2.0.5-beta", "loader-26.2.0.5-beta.jar"},
    };
    for (const auto& c : cases) {
        CAPTURE(c.id);
        auto printed = start(install(c.version, c.neoforge));
        CHECK(printed["loader"] == std::vector<std::string>{c.jar});
        // The jar named after the loader's version id has to come last on the class path.
        CHECK(fs::path(printed["class path"].back()).filename() == std::string(c.id) + ".jar");
        CHECK(reasons() == std::vector{InstallReason::version_missing});
    }
    go_offline();
    for (const auto& c : cases) {
        CAPTURE(c.id);
        CHECK(start(install(c.version, c.neoforge))["loader"] == std::vector<std::string>{c.jar});
        CHECK(handler.count<event::RunProcessor>() == 0);
    }
}

TEST_CASE_FIXTURE(ForgeFixture, "without network, a newer version that was only heard of does not stand in the way") {
    install({Kind::name, "47.1.0"});
    // Asks for the list while it can still be had, so that a copy is kept. The REQUIRE below
    // proves that this copy answers once the server does not.
    forge::Repo::request(false);
    const std::string list = "/forge-maven/net/minecraftforge/forge/maven-metadata.xml";
    // Status 0 stands for a failed connection; fetch_installer() turns it into
    // InstallerUnreachable, unlike a 404, which means that there is no such version.
    server.serve(list, {.status = 0});
    for (const char* version : {"1.20.1-47.2.0", "1.16.5-36.2.39"})
        server.serve(testing::installer_path(version), {.status = 0});
    REQUIRE(forge::Repo::request(false).versions.back() == "1.20.1-47.2.0");
    // The kept list offers 47.2.0, whose installer cannot be reached, so the installed 47.1.0 has
    // to serve. For 1.16.5 no loader is installed to fall back on, and the error comes through.
    CHECK(start(install({Kind::stable, "1.20.1"}))["loader"] == std::vector<std::string>{"loader-1.20.1-47.1.0.jar"});
    CHECK_THROWS_AS(install({Kind::stable, "1.16.5"}), LoaderError);

    // An answer that arrives but is no list must lead to the same fallback as no answer.
    server.serve(list, {.body = "<html>Sign in to this network</html>"});
    CHECK(start(install({Kind::stable, "1.20.1"}))["loader"] == std::vector<std::string>{"loader-1.20.1-47.1.0.jar"});
}

TEST_CASE_FIXTURE(ForgeFixture, "a sign-in page is no list of versions, and is not kept as one") {
    const std::string list = "/forge-maven/net/minecraftforge/forge/maven-metadata.xml";
    // Taken before the path is served with something else, to be put back at the end.
    const std::string real = http::send({.url = server.url(list)}).body;
    server.serve(list, {.body = "<html>Sign in to this network</html>"});
    std::string_view code;
    try {
        forge::Repo::request(false);
    } catch (const LoaderError& error) { code = error.code(); }
    CHECK(code == "web-page");
    CHECK(error("47.1.0").find("no version is listed") != std::string::npos);
    // Had the page been kept as a list, this request could be answered from the copy. It has to
    // fail, and the next one has to recover once the real list is back.
    server.serve(list, {.status = 0});
    CHECK_THROWS_AS(forge::Repo::request(false), LoaderError);
    server.serve(list, {.body = real});
    CHECK_FALSE(forge::Repo::request(false).versions.empty());
}

TEST_CASE_FIXTURE(ForgeFixture, "Forge whose libraries are gone is only started where they are at hand") {
    // Publishes the 1.6.4 document a second time as 1.5.2, so that this game version exists on the
    // server too.
    Json game = services.version("1.6.4");
    game["id"] = "1.5.2";
    services.publish_version(game);
    CHECK(error("7.8.1.738") == R"(LibrariesLost { game_version: "1.5.2" })");
    // The refusal has to come before the installer jar is asked for.
    CHECK(server.requests(testing::installer_path("1.5.2-7.8.1.738")).empty());
    // The presence of a `lib` folder in the game folder is enough to lift the refusal, even with
    // nothing in it.
    base::create_folders(installer("").game_folder / "lib");
    start(install({Kind::name, "7.8.1.738"}));
}

TEST_CASE_FIXTURE(ForgeFixture, "an installer jar's programs run once, and again when one of their files is gone") {
    const Version wanted{Kind::name, "1.20.1-47.1.0"};
    install(wanted);
    // Writes the events down as one line of text, so that a single comparison checks both their
    // order and their number. The parentheses hold a program's task and stay empty for one that
    // names none.
    std::string steps;
    fs::path temporary;
    for (const Event& event : handler.events) {
        if (const auto* installing = std::get_if<event::Installing>(&event)) {
            steps += "installing ";
            temporary = installing->tmp_dir;
        }
        if (const auto* fetch = std::get_if<event::FetchInstaller>(&event)) steps += "fetch:" + fetch->version + " ";
        if (std::holds_alternative<event::FetchedInstaller>(event)) steps += "fetched ";
        if (std::holds_alternative<event::InstallingGame>(event)) steps += "game ";
        if (std::holds_alternative<event::FetchLibraries>(event)) steps += "libraries ";
        if (std::holds_alternative<event::FetchedLibraries>(event)) steps += "fetched ";
        if (const auto* run = std::get_if<event::RunProcessor>(&event))
            steps += run->name + "(" + run->task.value_or("") + ") ";
        if (std::holds_alternative<event::Installed>(event)) steps += "installed";
    }
    CHECK(steps ==
          "installing fetch:1.20.1-47.1.0 fetched game libraries fetched testing:processor:1.0(RENAME) "
          "testing:processor:1.0() testing:processor:1.0() installed");
    // The temporary folder holds the downloaded jar and lives only as long as the run.
    CHECK_FALSE(fs::exists(temporary));

    // Drops the requests of the first installation, so that the check below sees the second alone.
    // With a full version name not even the list of versions may be asked for.
    server.forget_requests();
    install(wanted);
    CHECK(reasons().empty());
    CHECK(server.requests().empty());

    const fs::path client = libraries / "net/minecraft/client/1.20.1-20230612.114412";
    const fs::path forge = libraries / "net/minecraftforge/forge/1.20.1-47.1.0";
    // Each file is paired with the reason its absence must give.
    const std::pair<fs::path, InstallReason> made[] = {
        {client / "client-1.20.1-20230612.114412-srg.jar", InstallReason::srg_client_missing},
        {client / "client-1.20.1-20230612.114412-extra.jar", InstallReason::extra_client_missing},
        {forge / "forge-1.20.1-47.1.0-client.jar", InstallReason::patched_client_missing},
        {forge / "forge-1.20.1-47.1.0-universal.jar", InstallReason::universal_missing},
    };
    for (const auto& [file, reason] : made) {
        CAPTURE(file);
        // Requiring the removal to succeed also proves that the file was there, both after the
        // first installation and after each repair.
        REQUIRE(fs::remove(file));
        start(install(wanted));
        CHECK(reasons() == std::vector{reason});
        CHECK(fs::exists(file));
        install(wanted);
        CHECK(reasons().empty());
    }
    // A version document that cannot be parsed has to count as a missing version and be made
    // again, not end in an error.
    for (const char* damaged : {"", R"({"id": "forge)"}) {
        base::replace_file(installer("").versions / "forge-1.20.1-47.1.0/forge-1.20.1-47.1.0.json", damaged);
        start(install(wanted));
        CHECK(reasons() == std::vector{InstallReason::version_missing});
    }

    // NeoForge 26.2 keeps its patched client in a folder of its own, and Forge 1.12.2 is
    // recognised by the loader's own jar, so both need a check apart from the loop above.
    install({Kind::name, "26.2.0.4"}, true);
    const fs::path patched = libraries / "net/neoforged/minecraft-client-patched/26.2.0.4";
    REQUIRE(fs::remove(patched / "minecraft-client-patched-26.2.0.4.jar"));
    install({Kind::name, "26.2.0.4"}, true);
    CHECK(reasons() == std::vector{InstallReason::patched_client_missing});

    install({Kind::name, "14.23.5.2860"});
    REQUIRE(fs::remove(libraries / "net/minecraftforge/forge/1.12.2-14.23.5.2860/forge-1.12.2-14.23.5.2860.jar"));
    start(install({Kind::name, "14.23.5.2860"}));
    CHECK(reasons() == std::vector{InstallReason::loader_library_missing});
}

TEST_CASE_FIXTURE(ForgeFixture, "a file that a running game has open is not written over") {
    install({Kind::name, "47.1.0"});
    const fs::path open = folder.path() / "open";
    // Both files are shared by the two 1.20.1 loaders: the first belongs to the libraries, the
    // second is made by the programs.
    for (const char* shared : {"testing/tools/1.0/tools-1.0.jar",
                               "net/minecraft/client/1.20.1-20230612.114412/client-1.20.1-20230612.114412-srg.jar"}) {
        CAPTURE(shared);
        fs::remove(open);
        // The hard link plays the part of the game's open file. Writing in place would change both
        // names at once and leave the link count at 2; putting a new file in its place leaves the
        // old one alone with a count of 1.
        fs::create_hard_link(libraries / shared, open);
        // In the second round 47.2.0 is already installed and would be used as it is, so its
        // version folder has to go first.
        fs::remove_all(installer("").versions / "forge-1.20.1-47.2.0");
        install({Kind::name, "47.2.0"});
        CHECK(fs::hard_link_count(open) == 1);
        CHECK(base::read_file(libraries / shared) == base::read_file(open));
    }
}

TEST_CASE_FIXTURE(ForgeFixture, "a failed installation leaves other versions their files") {
    install({Kind::name, "47.1.0"});
    edit("1.20.1-47.2.0", [](Json& profile) { profile["processors"][2]["args"] = {"{UNKNOWN}"}; });
    CHECK_THROWS_AS(install({Kind::name, "47.2.0"}), LoaderError);
    // The event is sent before a program starts, so the two include the one that fails. One of the
    // two processors listed ahead of it is not meant for the client and sends none.
    CHECK(handler.count<event::RunProcessor>() == 2);
    CHECK_FALSE(fs::exists(libraries / ".installing"));
    // Offline, 47.1.0 can only start if the failed run left every file it shares with 47.2.0 in
    // place.
    go_offline();
    start(install({Kind::name, "47.1.0"}));
    CHECK(reasons().empty());
}

TEST_CASE_FIXTURE(ForgeFixture, "two launches at once install a loader once") {
    // Each thread gets a recorder of its own, since both record events at the same time.
    Recorder other;
    std::jthread second([&] {
        forge::Installer{{Kind::name, "1.20.1-47.1.0"}, installer(""), false}.install_dyn(other, {});
    });
    const Game game = install({Kind::name, "1.20.1-47.1.0"});
    // The other recorder may be written to until its thread ends, so the join comes before the
    // count. Either thread may be the one that installs; the later one has to find the finished
    // installation.
    second.join();
    CHECK(handler.count<event::Installing>() + other.count<event::Installing>() == 1);
    start(game);
}

TEST_CASE_FIXTURE(ForgeFixture, "what an installer jar gets wrong is named, and leaves no version behind") {
    const std::string version = "1.20.1-47.1.0";
    const struct {
        std::function<void(Json&)> change;
        const char* error;  // how it begins
    } cases[] = {
        {[](Json& p) { p["minecraft"] = "1.20"; }, "InstallerProfileIncoherent"},
        {[](Json& p) { p["json"] = "other.json"; }, "InstallerVersionMetadataNotFound"},
        {[](Json& p) { p.erase("data"); }, R"(Mojang(Base(Internal { error: "missing field `data` at line 1)"},
        {[](Json& p) { p["path"] = "g:a:1"; }, R"(InstallerFileNotFound { entry: "maven/g/a/1/a-1.jar" })"},
        {[](Json& p) {
             // The expected origin is "../x" without the first slash: the path is judged after
             // that slash is taken off.
             p["data"]["X"] = {{"client", "/../x"}, {"server", ""}};
         },
         R"(Mojang(Base(Internal { error: "path is not relative or contains unsafe components", origin: "../x" })))"},
        {[](Json& p) { p["libraries"][0]["downloads"]["artifact"]["path"] = "/etc/x"; },
         R"(Mojang(Base(Internal { error: "path is not relative or contains unsafe components", origin: "/etc/x" })))"},
        {[](Json& p) { p["libraries"][0]["downloads"]["artifact"]["sha1"] = std::string(40, '0'); },
         "Mojang(Base(Download { batch: "},
        {[](Json& p) { p["processors"][1]["jar"] = "g:a:1"; }, R"(InstallerProcessorNotFound { name: Gav("g:a:1") })"},
        {[](Json& p) { p["processors"][1]["jar"] = "testing:tools:1.0"; },
         R"(InstallerProcessorMainClassNotFound { name: Gav("testing:tools:1.0") })"},
        {[](Json& p) { p["processors"][1]["classpath"] = {"g:a:1"}; },
         R"(InstallerProcessDependencyNotFound { name: Gav("testing:processor:1.0"), dependency: Gav("g:a:1") })"},
        {[](Json& p) {
             // The program prints its task before it fails on the argument, so the error has to
             // carry both output streams.
             p["processors"][1]["args"] = {"--task", "T", "{UNKNOWN}", "x"};
         },
         R"(InstallerProcessorFailed { name: Gav("testing:processor:1.0"), output: Output { status: 1, )"
         R"(stdout: "task: T\n", stderr: "argument: {UNKNOWN}\n" } })"},
        {[](Json& p) { p["data"]["RENAMED_SHA"]["client"] = "'" + std::string(38, '0') + "ff'"; },
         R"(InstallerProcessorCorrupted { name: Gav("testing:processor:1.0"), file: ")"},
    };
    const std::string original = http::send({.url = server.url(testing::installer_path(version))}).body;
    for (const auto& c : cases) {
        CAPTURE(c.error);
        // edit() starts from what is being served, so without this each case would also contain
        // the faults of the cases before it.
        server.serve(testing::installer_path(version), {.body = original});
        edit(version, c.change);
        // Makes each case deliver these libraries anew; a good file left by an earlier case could
        // otherwise be accepted in place of the one under test.
        fs::remove_all(libraries / "testing");
        const std::string told = error(version);
        CHECK_MESSAGE(told.starts_with(c.error), told);
        CHECK_FALSE(fs::exists(installer("").versions / ("forge-" + version)));
        // Programs write to a staging folder, and their files move to the libraries only after the
        // last program has succeeded. A failure therefore leaves no made file here, even when the
        // program had written it.
        CHECK_FALSE(fs::exists(libraries / "net/minecraft/client/1.20.1-20230612.114412"
                                           "/client-1.20.1-20230612.114412-srg.jar"));
    }
    // A readable archive without a profile and a body that is no archive at all are told apart.
    server.serve(testing::installer_path(version), {.body = testing::make_zip({{"a", "b"}})});
    CHECK(error(version) == "InstallerProfileNotFound");
    server.serve(testing::installer_path(version), {.body = "no archive"});
    CHECK(error(version).starts_with("Mojang(Base(Internal { error: "));
    CHECK(error("1.20.1-1.2.3") == R"(InstallerNotFound { version: "1.20.1-1.2.3" })");
    CHECK(error("5.5") == R"(InstallerNotFound { version: "5.5" })");
    CHECK_THROWS_WITH_AS(install({Kind::stable, "1.2.5"}),
                         R"(LatestVersionNotFound { game_version: "1.2.5", stable: true })", LoaderError);
}

TEST_CASE_FIXTURE(ForgeFixture, "cancelling ends a running program") {
    edit("1.20.1-47.1.0", [](Json& profile) { profile["processors"][1]["args"] = {"--sleep", "600000"}; });
    std::stop_source stop;
    // Declared after `stop`, so it is destroyed first and its thread has ended before the stop
    // source goes.
    std::jthread canceller;
    handler.then = [&](Event& event) {
        // The stop has to come from another thread: the event is sent before the program starts,
        // so waiting inside the handler would only delay that start.
        if (std::holds_alternative<event::RunProcessor>(event))
            canceller = std::jthread([&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(300));  // the program is running by then, mostly
                stop.request_stop();
            });
    };
    CHECK_THROWS_AS(install({Kind::name, "1.20.1-47.1.0"}, false, stop.get_token()), base::Cancelled);
}
