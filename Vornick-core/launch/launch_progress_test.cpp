#include "Vornick-core/launch/launch_progress.h"

#include <doctest/doctest.h>

using namespace Vornick_core;
namespace event = tillvane::event;

TEST_CASE("events of an installation become reports for the page") {
    const auto report = [](const tillvane::Event& event) { return json::to_text(describe("a", event)); };
    CHECK(report(event::DownloadProgress{12, 250, 1, 2}) ==
          R"({"instance_id":"a","stage":"downloading","message":"Downloading 12/250 files","current":12,"total":250})");
    CHECK(report(event::FetchLoader{"1.21.1", "0.16.5"}) ==
          R"({"instance_id":"a","stage":"installing_loader","message":"Fetching loader 0.16.5 for 1.21.1",)"
          R"("current":0,"total":0})");
    CHECK(report(event::RunProcessor{"net.example:tool:1", "PATCH"}) ==
          R"({"instance_id":"a","stage":"installing_loader","message":"Running processor net.example:tool:1",)"
          R"("current":0,"total":0})");
    CHECK(report(event::FetchedLoader{}) == "null");
    CHECK(report(event::NeedVersion{"1", "1.json"}) == "null");
}
