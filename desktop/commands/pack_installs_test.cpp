#include "base/services.h"
#include "desktop/test_page.h"
#include "testing/content_services.h"

#include <doctest/doctest.h>

using namespace desktop;

namespace {

// The page, hearing events until a certain one.
struct Installs : TestPage {
    testing::StandIn server;
    testing::ContentServices content{server};
    std::string pack, version, mod;

    Installs() {
        base::use_services(server.services());
        state.launcher.paths.ensure_base();
        const auto lamps = content.publish("modrinth", {.title = "Lamps", .files = {{.name = "lamps.jar"}}});
        const testing::PackArchive archive{.provider = "modrinth", .name = "Valley", .files = lamps.files};
        const auto project = content.publish(
            "modrinth",
            {.title = "Valley", .type = "modpack", .files = {{.name = "valley.mrpack", .bytes = archive.bytes()}}});
        mod = lamps.id;
        pack = project.id;
        version = project.files.front().version_id;
    }

    std::string hear_until(const std::string& event, const std::function<void()>& action) {
        std::promise<void> heard;
        std::string events;
        state.events.on_added([&] {
            const bool before = events.find(event) != std::string::npos;
            events += state.events.take();
            if (!before && events.find(event) != std::string::npos) heard.set_value();
        });
        action();
        heard.get_future().wait();
        state.events.on_added({});
        return events;
    }
    std::string arguments() const {
        return R"({"source":"modrinth","projectId":")" + pack + R"(","versionId":")" + version + R"(","name":""})";
    }
};

}  // namespace

TEST_CASE_FIXTURE(Installs, "the page hears of a pack's installation, and once of its end") {
    std::string events = hear_until(
        R"("done")", [&] { CHECK(call("preflight_modpack", arguments()) == R"({"optional":[],"blocked":[]})"); });
    CHECK(events.find("optional") < events.find(R"("blocked")"));
    events = hear_until("pack://done", [&] { CHECK(call("install_modpack", arguments()) == "null"); });
    CHECK(events.find("pack://started") < events.find("Modpack up to date"));
    CHECK(events.find(R"("error":null,"cancelled":false}])") != std::string::npos);
    CHECK(state.launcher.instances.get("valley").minecraft_version == "1.20.1");

    hear_until("modpack://done", [&] { CHECK(call("update_modpack", R"({"instanceId":"valley"})") == "null"); });
}

TEST_CASE_FIXTURE(Installs, "a cancelled installation leaves no instance, and frees the way for the next") {
    server.serve("/content/modrinth-files/*", {.hang = true});
    const std::string events = hear_until("pack://done", [&] {
        call("install_modpack", arguments());
        CHECK(call("install_modpack", arguments()).find("another modpack is being installed") != std::string::npos);
        call("cancel_op", R"({"instanceId":"__install__"})");
    });
    CHECK(events.find(R"("instance":null,"error":null,"cancelled":true})") != std::string::npos);
    CHECK(state.launcher.instances.list().instances.empty());
    CHECK_FALSE(state.operations.under_way("__install__"));
}

TEST_CASE_FIXTURE(Installs, "an installation is told of under the name of its instance, and cancelled by it") {
    server.serve("/content/modrinth-files/" + mod + "/*", {.hang = true});
    std::string events = hear_until(R"("instance_id":"valley")", [&] { call("install_modpack", arguments()); });
    events += hear_until("pack://done", [&] { call("cancel_op", R"({"instanceId":"valley"})"); });
    CHECK(events.find(R"("instance_id":"valley","instance":null,"error":null,"cancelled":true})") != std::string::npos);
    CHECK(state.launcher.instances.list().instances.empty());
}

TEST_CASE_FIXTURE(TestPage, "a file that the page holds gets a plain name of its own folder") {
    const struct {
        const char *name, *stored;
    } cases[] = {{"a/b\\\\My Pack.zip", "/My Pack.zip"}, {"..", "/pack.zip"}, {" ", "/pack.zip"}};
    for (const auto& c : cases) {
        const std::string path =
            call("write_temp_pack", std::string(R"({"filename":")") + c.name + R"(","bytes":"AAE="})");
        CHECK(path.ends_with(c.stored + std::string("\"")));
        CHECK(base::read_file(path.substr(1, path.size() - 2)) == std::string("\0\1", 2));
    }
}
