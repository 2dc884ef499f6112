#include "tillvane/moj/install_fixture.h"

#include "base/cancelled.h"
#include "testing/zip.h"
#include "tillvane/libraries.h"

#include <set>

using namespace tillvane;
using testing::StandIn;

TEST_CASE_FIXTURE(InstallFixture, "a version of each generation starts, and again without network") {
    // "libraries" counts the class path without the game's jar; "natives" lists the file names in
    // sorted order.
    const struct {
        const char* id;
        std::size_t libraries;
        std::vector<std::string> natives;
        std::vector<std::string> arguments;  // some of them, in a row; "@" is the folder of this test
    } cases[] = {
        {"b1.7.3",
         1,
         {"liblwjgl64.so"},
         {"${auth_uuid}", "-", "--gameDir", "@/game folder", "--assetsDir", "@/game folder/resources"}},
        {"1.6.4", 1, {"liblwjgl64.so"}, {"--assetsDir", "@/shared/assets/virtual/legacy"}},
        {"1.7.10",
         2,
         {"liblwjgl64.so"},
         {"--userProperties", "{}", "--userType", "legacy", "--width", "800", "--height", "600"}},
        {"1.12.2", 1, {"liblwjgl64.so"}, {"--versionType", "release", "--width", "800"}},
        {"1.16.5",
         2,
         {"libglfw.so", "liblwjgl.so"},
         {"--accessToken", "0", "--clientId", "", "--xuid", "", "--userType"}},
        {"1.20.1", 2, {}, {"--uuid", "b50ad385829d3141a2167e7d7539ba7f"}},
        {"26.2", 2, {}, {"--assetIndex", "31", "--uuid"}},
    };
    for (const auto& c : cases) {
        CAPTURE(c.id);
        moj::Installer wanted = installer(c.id);
        wanted.window = {800, 600};
        install(wanted);
        // Drops the requests of the first installation, so the check below sees those of the
        // second alone.
        server.forget_requests();
        const Game game = install(wanted);
        CHECK(server.requests().empty());

        auto printed = start(game);
        CHECK(printed["folder"] == std::vector{(folder.path() / "game folder").string()});
        CHECK(printed["library"].size() == c.libraries);
        // One more than the libraries, for the game's own jar: 1.7.10 has 2 libraries and 3
        // entries.
        CHECK(printed["class path"].size() == c.libraries + 1);
        const fs::path versions = folder.path() / "shared/versions";
        CHECK(printed["class path"].back() == (versions / c.id / (std::string(c.id) + ".jar")).string());

        std::vector<std::string> expected = c.arguments;
        // "@/game folder" becomes the test folder's path followed by "/game folder".
        for (std::string& argument : expected)
            if (argument.starts_with('@')) argument.replace(0, 1, folder.path().string());
        const auto& arguments = printed["argument"];
        // Looks for the expected arguments as one unbroken run, so a flag that is parted from its
        // value fails.
        CHECK_MESSAGE(!std::ranges::search(arguments, expected).empty(), doctest::toString(arguments.size()));
        CHECK(contains(printed["property"], "minecraft.launcher.brand=Launcher"));

        std::vector<std::string> natives;
        // Throws if the folder does not exist, so even a version without natives, as 1.20.1, must
        // have an empty one.
        for (const auto& file : fs::directory_iterator(folder.path() / "shared/bin" / c.id))
            natives.push_back(file.path().filename());
        // A directory is listed in no fixed order.
        std::ranges::sort(natives);
        CHECK(natives == c.natives);
    }
    // Laid out by name for the versions that look for them there.
    CHECK(fs::file_size(folder.path() / "game folder/resources/minecraft/sounds/1.ogg") > 0);
    CHECK(fs::file_size(folder.path() / "shared/assets/virtual/legacy/minecraft/sounds/1.ogg") > 0);
}

TEST_CASE_FIXTURE(InstallFixture, "the steps are reported in order, with each finished file") {
    install("1.20.1");
    // Runs of one kind are folded into a single entry, as the number of progress events depends on
    // the number of files.
    std::vector<std::size_t> order;
    for (const Event& event : handler.events)
        if (order.empty() || order.back() != event.index()) order.push_back(event.index());
    // These carry no values because only the kind of event is compared, by its index in the
    // variant.
    const Event expected[] = {event::LoadHierarchy{},    event::FetchVersion{},     event::NeedVersion{},
                              event::LoadLibraries{},    event::LoadAssets{},       event::LoadJvm{},
                              event::DownloadProgress{}, event::ExtractedBinaries{}};
    CHECK(std::ranges::equal(order, expected, {}, {}, &Event::index));
    // Searched from the end: the last progress must show all files and bytes as done, and its
    // count must equal the number of such events, one for each finished file.
    const auto last = std::ranges::find_if(handler.events.rbegin(), handler.events.rend(), [](const Event& event) {
        return std::holds_alternative<event::DownloadProgress>(event);
    });
    const auto& progress = std::get<event::DownloadProgress>(*last);
    CHECK(progress.count == handler.count<event::DownloadProgress>());
    CHECK(progress.count == progress.total_count);
    CHECK(progress.size == progress.total_size);
}

TEST_CASE_FIXTURE(InstallFixture, "only what is missing or has another size is fetched again") {
    const Game game = install("1.20.1");
    const fs::path libraries = folder.path() / "shared/libraries/org/lwjgl/lwjgl/3.3.1";
    const fs::path library = libraries / "lwjgl-3.3.1.jar";
    const std::string bytes = base::read_file(library);
    // Installs again and gives the number of requests that this one run made.
    const auto requests = [&](const moj::Installer& wanted) {
        server.forget_requests();
        install(wanted);
        return server.requests().size();
    };
    moj::Installer wanted = installer("1.20.1");

    fs::remove(library);
    CHECK(requests(wanted) == 1);
    // One byte short, so the size alone gives it away.
    base::replace_file(library, bytes.substr(1));
    CHECK(requests(wanted) == 1);
    CHECK(base::read_file(library) == bytes);

    // The right size with wrong content passes the normal check and costs no request. With
    // strict_libraries the hash is compared as well, and the library is fetched again.
    base::replace_file(library, std::string(bytes.size(), 'x'));
    CHECK(requests(wanted) == 0);
    wanted.strict_libraries = true;
    CHECK(requests(wanted) == 1);
    CHECK(base::read_file(library) == bytes);

    // One request, for the file itself: the runtime's manifest is still on disk. Starting the game
    // then shows that the restored file can be executed.
    fs::remove(folder.path() / "shared/jvm/java-runtime-gamma/bin/java");
    CHECK(requests(wanted) == 1);
    start(game);

    const fs::path shared = folder.path() / "shared";
    // Both documents are damaged in three ways: emptied, cut in half, and overwritten with zeros
    // at full length. The last keeps the right size, so it has to be noticed by the content.
    for (const fs::path& document :
         {shared / "versions/1.20.1/1.20.1.json", shared / "jvm/java-runtime-gamma/.manifest.json"}) {
        const std::string whole = base::read_file(document);
        for (const std::string& damaged :
             {std::string(), whole.substr(0, whole.size() / 2), std::string(whole.size(), '\0')}) {
            CAPTURE(document);
            base::replace_file(document, damaged);
            CHECK(requests(wanted) == 2);  // with the list that names its address
            CHECK(base::read_file(document) == whole);
        }
    }
}

TEST_CASE_FIXTURE(InstallFixture, "an archive of native code is read once, and can be given up") {
    std::vector<std::pair<std::string, std::string>> files;
    // So many entries that going through the whole archive again for each of them would be very
    // slow.
    for (int i = 0; i < 20'000; ++i) files.emplace_back(std::to_string(i) + ".so", "x");
    const fs::path archive = folder.path() / "natives.jar", natives = folder.path() / "natives";
    base::replace_file(archive, testing::make_zip(files));
    unpack_natives({archive}, natives, {});
    CHECK(std::distance(fs::directory_iterator(natives), {}) == 20'000);
    std::stop_source stop;
    // Requested before the call, so unpacking must notice it by itself instead of running to the
    // end.
    stop.request_stop();
    CHECK_THROWS_AS(unpack_natives({archive}, natives, stop.get_token()), base::Cancelled);
}

TEST_CASE_FIXTURE(InstallFixture, "a version of a mod loader adds to the game's") {
    using Json = testing::GameServices::Json;
    const std::string id = "loader-1.16.5-1";
    // Names no client download, so the jar has to come from 1.16.5, the version it inherits from.
    const Json document = {
        {"id", id},
        {"inheritsFrom", "1.16.5"},
        {"mainClass", "net.minecraft.client.main.Main"},
        {"libraries",
         {{{"name", "org.loader:loader:1"}, {"url", server.url("/maven")}},
          services.publish_library("org.lwjgl:lwjgl:3.2.3")}},  // takes the place of the game's
        {"arguments",
         {{"game", {"--loader", "yes"}}, {"jvm", {"-Dloader= with blanks", "-DignoreList=${version_name}.jar"}}}}};
    server.serve("/maven/org/loader/loader/1/loader-1.jar", {.body = "PK"});

    // Plays the part of a program that supplies the loader's document: it writes the file and asks
    // for another read. The event for 1.16.5 is left alone, as that version is fetched from the
    // manifest.
    handler.then = [&](Event& event) {
        if (auto* need = std::get_if<event::NeedVersion>(&event); need && need->version == id) {
            // Still false, because the id is in fetch_exclusions and so was not looked up.
            CHECK(!need->retry);
            base::create_folders(need->file.parent_path());
            base::replace_file(need->file, document.dump());
            need->retry = true;
        }
    };
    moj::Installer wanted = installer(id);
    wanted.fetch_exclusions = {id};
    const Game game = install(wanted);
    // One download serves both names; the jar under the loader's name is a copy.
    CHECK(server.requests("/mojang-data/client.jar").size() == 1);

    auto printed = start(game);
    const fs::path shared = folder.path() / "shared";
    // The loader's libraries come first, its lwjgl 3.2.3 stands in for the game's, the game's
    // lwjgl-glfw is inherited, and the jar is last.
    CHECK(printed["class path"] ==
          std::vector<std::string>{shared / "libraries/org/loader/loader/1/loader-1.jar",
                                   shared / "libraries/org/lwjgl/lwjgl/3.2.3/lwjgl-3.2.3.jar",
                                   shared / "libraries/org/lwjgl/lwjgl-glfw/3.2.2/lwjgl-glfw-3.2.2.jar",
                                   shared / "versions" / id / (id + ".jar")});
    // The value begins with a blank and contains another, so it must have stayed one argument.
    CHECK(contains(printed["property"], "loader= with blanks"));
    // ${version_name} stands for the version that is started, not for the one it inherits from.
    CHECK(contains(printed["property"], "ignoreList=" + id + ".jar"));
    // The loader's game arguments follow those of the game.
    CHECK(printed["argument"].back() == "yes");
    CHECK(fs::exists(shared / "bin" / id / "liblwjgl.so"));

    // Without an address of its own the library can only be missing.
    Json without = document;
    without["libraries"][0].erase("url");
    // The changed document is readable, so it is used from disk without asking the handler.
    base::replace_file(shared / "versions" / id / (id + ".json"), without.dump());
    // The copy from the first installation has to go, or the library would be found and no address
    // needed.
    fs::remove_all(shared / "libraries/org/loader");
    CHECK(error(id) == "Base(LibraryNotFound { name: Gav(\"org.loader:loader:1\") })");
}

TEST_CASE_FIXTURE(InstallFixture, "failures name what is missing or wrong") {
    // The manifest does not list this version and the handler supplies nothing.
    CHECK(error("1.99") == "Base(VersionNotFound { version: \"1.99\" })");
    // Refused while the path is put together, before anything is read or requested.
    CHECK(error("../1.20.1") ==
          "Base(Internal { error: \"path is not relative or contains unsafe components\", origin: "
          "\"../1.20.1/../1.20.1.json\" })");

    const std::string client = server.url("/mojang-data/client.jar");
    server.serve("/mojang-data/client.jar", {.status = 403});
    CHECK(error("1.20.1") ==
          "Base(Download { batch: [\"1.20.1.jar from " + client + ": the server answered 403 Forbidden\"] })");
    // A refused download must leave no file behind that a later run could take for the jar.
    CHECK(!fs::exists(folder.path() / "shared/versions/1.20.1/1.20.1.jar"));

    // What arrived before is not fetched twice.
    const auto assets = server.requests("/mojang-assets/*").size();
    server.serve("/mojang-data/client.jar", {.body = base::read_file(GAME_JAR)});
    CHECK(error("1.20.1") == "no error");
    // The requests were not cleared in between, so 8 is the sum of both installations.
    CHECK(server.requests("/mojang-assets/*").size() == 8);
    CHECK(assets <= 8);

    const std::string list = "/mojang-meta/mc/game/version_manifest_v2.json";
    server.serve(list, {.body = "<html>Accept our terms to go online"});
    // 1.16.5 is not on disk yet, so the list must be read. The error names the list's address,
    // which tells where the unexpected page came from.
    CHECK(error("1.16.5") ==
          "Base(Internal { error: \"expected value at line 1 column 1\", origin: \"" + server.url(list) + "\" })");
}

TEST_CASE_FIXTURE(InstallFixture, "a cancelled installation goes on where it ended") {
    const std::string client = "/mojang-data/client.jar";
    // The first request for the jar gets no end, the second gets the file.
    server.serve_in_turn(client, {{.hang = true}, {.body = base::read_file(GAME_JAR)}});
    std::stop_source source;
    handler.then = [&](Event& event) {
        const auto* progress = std::get_if<event::DownloadProgress>(&event);
        // Stops when one file is left, which is the hanging jar; all others are complete by then.
        if (progress && progress->count == progress->total_count - 1) source.request_stop();
    };
    moj::Installer wanted = installer("1.20.1");
    CHECK_THROWS_AS(wanted.install_dyn(handler, source.get_token()), base::Cancelled);

    server.forget_requests();
    install(wanted);
    // Just the jar: what had arrived before the stop was kept and not requested again.
    REQUIRE(server.requests().size() == 1);
    CHECK(server.requests()[0].path() == client);
}

TEST_CASE_FIXTURE(InstallFixture, "without a runtime of the game's makers an installed Java that fits is taken") {
    // Covers the runtimes' list but not the list of versions, which lies under another path, so
    // the version itself can still be installed.
    server.serve("/mojang-meta/v1/*", {.status = 404});
    // Needs a Java on the testing machine that fits this version.
    CHECK(start(install("1.20.1"))["folder"].size() == 1);
    auto document = services.version("1.20.1");
    document["javaVersion"]["majorVersion"] = 99;
    services.publish_version(document);
    // Without this the old document would be read from disk and the new major never seen.
    fs::remove_all(folder.path() / "shared/versions");
    CHECK(error("1.20.1") == "Base(JavaNotFound { major: 99 })");
    // Gives the code of a JavaNotFound, or an empty text if the installation succeeds; other
    // errors go on to the test.
    const auto code = [&](moj::Installer wanted) {
        try {
            install(wanted);
        } catch (const JavaNotFound& error) { return error.code(); }
        return std::string_view();
    };
    server.serve("/mojang-meta/v1/*", {.status = 0});
    // The reason why the runtime could not be had reaches the final error, in place of the general
    // "no-java".
    CHECK(code(installer("1.20.1")) == "unreachable");

    moj::Installer wanted = installer("1.20.1");
    wanted.java = moj::SystemJava();
    // The list still does not answer, but with SystemJava it is not asked for, so the code stays
    // "no-java".
    CHECK(code(wanted) == "no-java");
    wanted.java = fs::path("/my/java");
    // The path is passed on without a look at whether it exists.
    CHECK(install(wanted).java == "/my/java");
    wanted.java = [](std::uint32_t major) { return fs::path("/java/" + std::to_string(major)); };
    // The function is asked with the major from the document, 99, and its answer is used
    // unchanged.
    CHECK(install(wanted).java == "/java/99");
}
