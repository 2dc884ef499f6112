#include "desktop/shim.h"

#include "base/file.h"
#include "base/process.h"

#include <doctest/doctest.h>

#include <cstdlib>

using namespace desktop;
namespace fs = std::filesystem;

namespace {

struct Home {
    base::PrivateFolder folder{fs::temp_directory_path()};
    const std::string before = std::getenv("HOME");
    const fs::path script = folder.path() / ".local/bin/Vornick";

    Home() { ::setenv("HOME", folder.path().c_str(), 1); }
    ~Home() { ::setenv("HOME", before.c_str(), 1); }
};

}  // namespace

TEST_CASE_FIXTURE(Home, "the command hands every word to the launcher, wherever that lies") {
    CHECK(!shim_status().installed);
    CHECK_THROWS_WITH(remove_shim(), "the Vornick command isn't installed");

    const fs::path launcher = folder.path() / "it's $HOME `a` \"b\"";
    base::replace_file(launcher, "#!/bin/sh\nprintf '<%s>' \"$@\"\n", 0777);
    for (int times = 0; times < 2; ++times) CHECK(install_shim(launcher).starts_with(script.string() + " - "));
    CHECK(shim_status().path == script);
    CHECK(base::run({{script.string(), "world", "My  Base", "*"}}).out == "<world><My  Base><*>");

    CHECK(remove_shim() == script);
    CHECK(!fs::exists(script));
}

TEST_CASE_FIXTURE(Home, "what is not the launcher's own stays") {
    fs::create_directories(script.parent_path());
    const fs::path other = folder.path() / "other";
    base::replace_file(other, "mine");
    const auto refuses = [&] {
        CHECK(!shim_status().installed);
        CHECK_THROWS_WITH(install_shim("/launcher"),
                          (script.string() + " is not the launcher's own, and stays as it is").c_str());
        CHECK_THROWS(remove_shim());
        return base::read_file(other) == "mine" && fs::exists(fs::symlink_status(script));
    };
    fs::create_symlink(other, script);
    CHECK(refuses());
    fs::remove(script);
    fs::create_symlink("/nowhere", script);
    CHECK(refuses());
    fs::remove(script);
    base::replace_file(script, "#!/bin/sh\necho mine\n");
    CHECK(refuses());
    fs::remove(script);
    fs::create_directory(script);
    CHECK(refuses());
}
