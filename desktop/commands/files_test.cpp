#include "desktop/test_page.h"
#include "testing/wait.h"

#include <doctest/doctest.h>
#include <glib.h>

#include <cstdlib>
#include <thread>

using namespace desktop;
namespace fs = std::filesystem;

namespace {

// A page on a system whose way to open things only notes what it is given.
struct FilesPage : TestPage {
    const fs::path opened = folder.path() / "opened";
    const std::string path = std::getenv("PATH");

    FilesPage() {
        const fs::path opener = folder.path() / "xdg-open";
        base::replace_file(opener,
                           "#!/bin/sh\nprintf '%s' \"$1\" > '" + opened.string() + ".new'\nmv '" + opened.string() +
                               ".new' '" + opened.string() + "'\n",
                           0777);
        ::setenv("PATH", (folder.path().string() + ":" + path).c_str(), 1);
    }
    ~FilesPage() { ::setenv("PATH", path.c_str(), 1); }

    fs::path opens(std::string_view command, const std::string& arguments) {
        REQUIRE(call(command, arguments) == "null");
        testing::wait_until([&] {
            g_main_context_iteration(nullptr, FALSE);  // programs are started on the window's thread
            return fs::exists(opened);
        });
        const std::string what = base::read_file(opened);
        fs::remove(opened);
        return what;
    }
};

}  // namespace

TEST_CASE_FIXTURE(FilesPage, "folders and files open in the system's programs") {
    const fs::path instance = folder.path() / "instances/a", game = instance / "minecraft";
    CHECK(opens("open_instance_dir", R"({"instanceId":"a"})") == instance);
    CHECK(opens("open_dir", R"({"instanceId":"a"})") == game);
    CHECK(opens("open_dir", R"({"instanceId":"a","sub":""})") == game);
    CHECK(opens("open_dir", R"({"instanceId":"a","sub":"saves/My & World/datapacks"})") ==
          game / "saves/My & World/datapacks");
    CHECK(fs::is_directory(game / "saves/My & World/datapacks"));
    CHECK(opens("reveal_path", R"({"path":"/some/pack.zip"})") == "/some");
    CHECK(opens("reveal_path", R"({"path":"/"})") == "/");

    const std::string picture = game / "screenshots/$(a) & b.png";
    CHECK(opens("open_file", R"({"path":")" + picture + "\"}") == picture);

    CHECK(call("open_file", R"({"path":"/usr/bin/true"})").starts_with("error: path is not relative"));
    CHECK(call("open_file", R"({"path":")" + instance.string() + R"(/../../../x"})").starts_with("error: path is not"));
    CHECK(call("open_dir", R"({"instanceId":"a","sub":"../../b"})").starts_with("error: path is not relative"));
    CHECK(call("open_dir", R"({"instanceId":".."})") == "error: instance '..' was not found");
}

TEST_CASE_FIXTURE(FilesPage, "the page reads the game's own log") {
    base::create_folders(folder.path() / "instances/a");
    base::replace_file(
        folder.path() / "instances/a/instance.json",
        R"({"id":"a","name":"A","minecraft_version":"1","loader":"vanilla","created_at":"2026-01-01T00:00:00Z"})");
    CHECK(call("read_log", R"({"instanceId":"a"})") == "\"\"");
    const fs::path logs = folder.path() / "instances/a/minecraft/logs";
    base::create_folders(logs);
    base::replace_file(logs / "latest.log", "caf\xe9\n");
    CHECK(call("read_log", R"({"instanceId":"a"})") == "\"caf\ufffd\\n\"");
    CHECK(call("tail_log", R"({"instanceId":"a","offset":4})") == R"({"content":"\n","offset":5,"reset":false})");
}

TEST_CASE_FIXTURE(TestPage, "images are found again once they are stored") {
    const fs::path image = folder.path() / "a.png";
    base::replace_file(image, "image");
    const std::string name = image.string();
    CHECK(call("cached_image", R"({"value":")" + name + "\"}") == "null");
    CHECK(call("cache_images", R"({"values":[" ",")" + name + "\"]}") == "null");
    const std::string copy = call("cached_image", R"({"value":")" + name + "\"}");
    CHECK(copy.starts_with('"' + (folder.path() / "image-cache/").string()));
}
