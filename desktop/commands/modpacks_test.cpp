#include "desktop/test_page.h"
#include "testing/packwiz_pack.h"

#include <doctest/doctest.h>

using namespace desktop;

TEST_CASE_FIXTURE(TestPage, "the page hears how a modpack's installation ends") {
    testing::StandIn server;
    testing::PackwizPack pack(server);
    pack.add_mod("Lamps", "lamps.jar", "lamps");
    pack.publish("1");
    std::promise<void> ended;
    std::string events;
    state.events.on_added([&] {
        events += state.events.take();
        if (events.find("modpack://done") != std::string::npos) ended.set_value();
    });

    Vornick_core::Instance instance{.id = "a"};
    instance.pack = Vornick_core::PackwizPack{.url = pack.url()};
    state.launcher.instances.create(instance);
    const std::string id = R"({"instanceId":"a"})";
    CHECK(call("modpack_status", id).find(R"("update_available":true,"complete":false)") != std::string::npos);
    CHECK(call("sync_modpack", id) == "null");
    ended.get_future().wait();
    state.events.on_added({});
    CHECK(events.find(R"(["modpack://done",{"instance_id":"a","error":null,"cancelled":false}])") != std::string::npos);
    CHECK(call("modpack_status", id).find(R"("update_available":false,"complete":true)") != std::string::npos);
    CHECK(call("reinstall_loader", id) == "null");

    const Operation game = state.operations.begin("a");
    CHECK(call("switch_packwiz_branch", R"({"id":"a","url":")" + pack.url("next.toml") + "\"}").find("busy") !=
          std::string::npos);
}
