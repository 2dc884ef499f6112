#include "java/installations.h"

#include "base/file.h"
#include "testing/fake_java.h"

#include <doctest/doctest.h>

#include <cstdlib>

namespace fs = std::filesystem;
using testing::make_java;

TEST_CASE("installations are listed, newest first") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    make_java(folder.path() / "a", "17.0.1");
    make_java(folder.path() / "b" / "1" / "2" / "3" / "4", "21.0.2");
    make_java(folder.path() / "c", std::nullopt);
    make_java(folder.path() / "too deep" / "1" / "2" / "3" / "4" / "5", "25");
    make_java(folder.path() / "d", "1.8.0_392");
    base::create_folders(folder.path() / "empty");
    base::replace_file(folder.path() / "file", "");

    std::vector<std::string> labels;
    const auto installs = java::list_runtimes(folder.path());
    for (const auto& install : installs) labels.push_back(install.label);
    CHECK(labels == std::vector<std::string>{"Bundled Java 21", "Bundled Java 17", "Bundled Java 8", "Bundled Java"});
    CHECK(json::to_text(installs[1]) ==
          R"({"path":")" + (folder.path() / "a/bin/java").string() +
              R"(","major":17,"version":"17.0.1","kind":"bundled","label":"Bundled Java 17"})");
    CHECK(json::to_text(installs[3]).find(R"("major":null,"version":null)") != std::string::npos);
    CHECK(java::list_runtimes(folder.path() / "none").empty());
}

TEST_CASE("the system's Java is one that runs the game") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const auto bin = [&](const char* name) { return (folder.path() / name / "bin").string(); };
    make_java(folder.path() / "home", "98.0.1");
    make_java(folder.path() / "silent", std::nullopt);
    make_java(folder.path() / "old", "1.7.0_80");
    make_java(folder.path() / "newer", "99.0.1");
    base::create_folders(folder.path() / "first" / "bin" / "java");  // a folder of that name does not count
    const std::string path = std::getenv("PATH");
    ::setenv("JAVA_HOME", (folder.path() / "home").c_str(), 1);
    ::setenv("PATH",
             (":" + bin("first") + ":" + bin("silent") + ":" + bin("old") + ":" + bin("newer") + ":" + path).c_str(),
             1);
    const struct {
        std::optional<std::uint32_t> wanted;
        const char* label;
    } cases[] = {{{}, "System Java 98"},  // any
                 {98, "System Java 98"}, {99, "System Java 99"}, {97, "System Java 98"},
                 {7, "System Java 7"},   {6, nullptr},  // old versions of the game run with exactly theirs
                 {100, nullptr}};
    for (const auto& c : cases) {
        CAPTURE(c.wanted.value_or(0));
        const auto found = java::find_system_java(c.wanted);
        REQUIRE(found.has_value() == (c.label != nullptr));
        if (found) CHECK(found->label == c.label);
    }
    ::setenv("JAVA_HOME", (folder.path() / "first").c_str(), 1);
    CHECK(java::find_system_java({}).value().label == "System Java 7");
    ::unsetenv("JAVA_HOME");
    ::setenv("PATH", path.c_str(), 1);
}
