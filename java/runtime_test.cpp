#include "java/runtime.h"

#include "base/cancelled.h"
#include "base/digest.h"
#include "base/file.h"
#include "base/process.h"
#include "base/services.h"
#include "java/installations.h"
#include "testing/fake_java.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

#include <future>

namespace fs = std::filesystem;
using testing::make_java;
using testing::StandIn;

namespace {

// Adoptium with one release of Java 21, and a folder for the runtimes.
struct Fixture {
    Fixture() {
        make_java(folder.path() / "made" / "jdk-21.0.4+7-jre", "21.0.4");
        fs::create_symlink("../bin/java", folder.path() / "made" / "jdk-21.0.4+7-jre" / "bin" / "link");
        serve(base::run({{"tar", "cz", "jdk-21.0.4+7-jre"}, folder.path() / "made"}).out);
        base::use_services(R"({"adoptium":")" + server.url() + R"("})");
    }
    ~Fixture() { base::use_services(services); }

    void serve(const std::string& archive) {
        checksum = base::hex_digest(base::DigestKind::sha256, archive);
        server.serve(binary, testing::redirect("/file.tar.gz", 307));
        server.serve("/file.tar.gz", {.body = archive});
        serve_checksum(checksum);
    }
    void serve_checksum(const std::string& sha256) {
        server.serve("/v3/assets/latest/21/hotspot",
                     {.body = R"([{"binary":{"os":"linux","package":{"checksum":")" + sha256 + R"("}}}])"});
    }
    std::vector<std::string> left() const {  // beside the runtimes
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder.path() / "shared"))
            names.push_back(entry.path().filename());
        return names;
    }

    const std::string services = base::services_document();
    const std::string binary = "/v3/binary/latest/21/ga/linux/x64/jre/hotspot/normal/eclipse";
    StandIn server;
    std::string checksum;
    const base::PrivateFolder folder{fs::temp_directory_path()};
    const fs::path runtimes = folder.path() / "shared" / "jvm";
};

}  // namespace

TEST_CASE("a runtime is downloaded once and then found") {
    Fixture f;
    make_java(f.runtimes / "temurin-21", std::nullopt);  // broken: to be replaced
    std::vector<std::future<fs::path>> callers;
    for (int i = 0; i < 3; ++i)
        callers.push_back(std::async(std::launch::async, [&] { return java::ensure_runtime(f.runtimes, 21); }));
    for (auto& caller : callers) CHECK(caller.get() == f.runtimes / "temurin-21/jdk-21.0.4+7-jre/bin/java");
    CHECK(java::find_version(f.runtimes / "temurin-21/jdk-21.0.4+7-jre/bin/link").value().text == "21.0.4");
    CHECK(f.server.requests(f.binary).size() == 1);
    CHECK(f.server.requests(f.binary)[0].header("User-Agent") == "VornickLauncher");
    CHECK(f.left() == std::vector<std::string>{"jvm"});
}

TEST_CASE("Java 16 is served by 17") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    make_java(folder.path() / "sixteen", "16.0.2");
    make_java(folder.path() / "java-runtime-gamma", "17.0.8");
    CHECK(java::ensure_runtime(folder.path(), 16) == folder.path() / "java-runtime-gamma/bin/java");
}

TEST_CASE("a runtime that was downloaded is not started to see what it is") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    make_java(folder.path() / "temurin-21/jdk", std::nullopt);  // says nothing when it is started
    base::replace_file(folder.path() / "temurin-21/jdk/release", "IMPLEMENTOR=\"X 1\"\nJAVA_VERSION=\"21.0.4\"\n");
    CHECK(java::ensure_runtime(folder.path(), 21) == folder.path() / "temurin-21/jdk/bin/java");
}

TEST_CASE("a failed download leaves nothing behind") {
    Fixture f;
    const auto failure = [&]() -> std::string {
        try {
            java::ensure_runtime(f.runtimes, 21);
            return "none";
        } catch (const java::RuntimeError& error) {
            CHECK(java::list_runtimes(f.runtimes).empty());
            CHECK(f.left().empty());
            return error.what();
        }
    };
    f.serve_checksum(std::string(64, '0'));
    CHECK(failure() == "the download of Java 21 is damaged: its checksum is not the one that Adoptium names");
    f.serve("no archive");
    CHECK(failure() == "Unrecognized archive format");
    f.serve(base::run({{"tar", "cz", "bin/link"}, f.folder.path() / "made" / "jdk-21.0.4+7-jre"}).out);
    CHECK(failure() == "java executable not found after extraction");
    f.server.serve(f.binary, {.status = 404});
    CHECK(failure() == "Adoptium " + f.server.url(f.binary) + " -> 404 Not Found");

    std::stop_source stop;
    f.server.answer(f.binary, [&](const testing::Request&) {
        stop.request_stop();
        return testing::Reply{.hang = true};
    });
    CHECK_THROWS_AS(java::ensure_runtime(f.runtimes, 21, stop.get_token()), base::Cancelled);
    CHECK(f.left().empty());
}

TEST_CASE("a runtime is deleted whole, by any path inside it") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const fs::path runtimes = folder.path() / "jvm";
    make_java(runtimes / "a/jdk", "21");
    make_java(runtimes / "b", "17");
    for (const fs::path& path : {runtimes, runtimes / "", runtimes / ".", runtimes / "./", runtimes.parent_path(),
                                 fs::path(), fs::path("a"), runtimes / "../x", runtimes / "a/../b"}) {
        CAPTURE(path);
        CHECK_THROWS_WITH_AS(java::delete_runtime(runtimes, path), "not a managed runtime", java::RuntimeError);
    }
    java::delete_runtime(runtimes / "", runtimes / "a/jdk/bin/java");
    CHECK(!fs::exists(runtimes / "a"));
    CHECK(fs::exists(runtimes / "b/bin/java"));
    CHECK(std::distance(fs::directory_iterator(folder.path()), {}) == 1);
    CHECK_THROWS_WITH_AS(java::delete_runtime(runtimes, runtimes / "a"), "No such file or directory",
                         java::RuntimeError);

    fs::copy_file("/bin/sleep", runtimes / "b/bin/sleep");
    base::Process game({{runtimes / "b/bin/sleep", "60"}});
    CHECK_THROWS_WITH_AS(java::delete_runtime(runtimes, runtimes / "b"), "a game is running with this Java",
                         java::RuntimeError);
    game.kill();
}
