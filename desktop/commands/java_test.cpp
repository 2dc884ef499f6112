#include "desktop/test_page.h"
#include "testing/fake_java.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace desktop;

TEST_CASE_FIXTURE(TestPage, "the page sees which Java there is and which one a game needs") {
    const std::filesystem::path home = folder.path() / "system";
    testing::make_java(home, "98.0.1");
    testing::make_java(state.launcher.paths.jvm_dir() / "temurin-21", "21.0.4");
    ::setenv("JAVA_HOME", home.c_str(), 1);
    const std::string runtime = R"({"path":")" + folder.path().string() +
                                R"(/shared/jvm/temurin-21/bin/java","major":21,"version":"21.0.4","kind":"bundled",)"
                                R"("label":"Bundled Java 21"})";
    const auto report = [&](const std::string& major) {
        return R"({"system":{"path":")" + home.string() +
               R"(/bin/java","major":98,"version":"98.0.1","kind":"system","label":"System Java 98"},"runtimes":[)" +
               runtime + R"(],"required_major":)" + major + R"(,"policy":"auto","custom_path":null})";
    };
    CHECK(call("java_info", R"({"instanceId":"none"})") == report("21"));

    Vornick_core::Instance instance;
    instance.id = instance.name = "a";
    instance.minecraft_version = "26.2";
    state.launcher.instances.create(instance);
    const auto info = [&] { return call("java_info", R"({"instanceId":"a"})"); };
    CHECK(info().find(R"("required_major":25)") != std::string::npos);
    const std::filesystem::path version = folder.path() / "shared/versions/26.2";
    base::create_folders(version);
    base::replace_file(version / "26.2.json", R"({"id":"26.2","javaVersion":{"majorVersion":98}})");
    CHECK(info() == report("98"));
    base::replace_file(version / "26.2.json", R"({"id":"26.2","javaVersion":{"majorVersion":99}})");
    CHECK(info().starts_with(R"({"system":null,)"));  // no launch would take it
    ::unsetenv("JAVA_HOME");

    CHECK(call("list_java_runtimes") == "[" + runtime + "]");
    CHECK(call("download_java", R"({"major":21})") == "null");  // there already
    CHECK(call("delete_java_runtime", R"({"path":"/usr/bin/java"})") == "error: modpack error: not a managed runtime");
    CHECK(call("delete_java_runtime", R"({"path":")" + folder.path().string() + R"(/shared/jvm/temurin-21/bin"})") ==
          "null");
    CHECK(call("list_java_runtimes") == "[]");
}
