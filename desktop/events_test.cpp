#include "desktop/events.h"

#include <doctest/doctest.h>

using namespace desktop;

namespace {

struct Progress {
    std::string instance_id;
    std::uint32_t current;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&Progress::instance_id>("id"),
            json::required<&Progress::current>("n"),
        };
        return {"Progress", fields};
    }
};

constexpr Event<Progress> progress{"progress", true};
constexpr Event<std::string> started{"started"};

}  // namespace

TEST_CASE("of a flood of progress the page gets the last of each instance, in its place among other events") {
    Events events;
    int added = 0;
    events.on_added([&] { ++added; });
    for (std::uint32_t i = 1; i <= 1000; ++i) {
        events.emit(progress, {"a", i});
        events.emit(progress, {"b", 2 * i});
    }
    events.emit(started, "\"a\"");
    events.emit(progress, {"a", 1});
    events.emit(started, "a");
    events.emit(started, "a");
    CHECK(events.take() == R"([["progress",{"id":"a","n":1000}],["progress",{"id":"b","n":2000}],)"
                           R"(["started","\"a\""],["progress",{"id":"a","n":1}],["started","a"],["started","a"]])");
    CHECK(events.take().empty());
    CHECK(added == 6);
}
