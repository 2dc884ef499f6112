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

TEST_CASE("the system's Java comes from JAVA_HOME, else from PATH") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    make_java(folder.path() / "home", "11.0.1");
    make_java(folder.path() / "path", "17.0.1");
    base::create_folders(folder.path() / "first" / "java");  // a folder of that name does not count
    const std::string path = std::getenv("PATH");
    ::setenv(
        "PATH",
        (":" + (folder.path() / "first").string() + ":" + (folder.path() / "path/bin").string() + ":" + path).c_str(),
        1);
    ::setenv("JAVA_HOME", (folder.path() / "home").c_str(), 1);
    CHECK(java::find_system_java().value().label == "System Java 11");
    ::setenv("JAVA_HOME", (folder.path() / "first").c_str(), 1);
    CHECK(java::find_system_java().value().label == "System Java 17");
    ::unsetenv("JAVA_HOME");
    ::setenv("PATH", "", 1);
    CHECK(!java::find_system_java());
    ::setenv("PATH", path.c_str(), 1);
}
