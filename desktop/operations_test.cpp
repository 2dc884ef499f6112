#include "desktop/operations.h"

#include <doctest/doctest.h>

#include <optional>

using namespace desktop;

TEST_CASE("a key cancels the newest operation under it, also when an older one ends") {
    Operations operations;
    std::optional<Operation> older(operations.begin("a")), newer(operations.begin("a"));
    Operation other = operations.begin("b");
    older.reset();
    const std::stop_token stop = newer->stop_token();
    operations.cancel("a");
    operations.cancel("unknown");
    CHECK(stop.stop_requested());
    CHECK_FALSE(other.cancelled());

    CHECK(operations.under_way("a"));
    newer.reset();
    CHECK_FALSE(operations.under_way("a"));
    operations.cancel("a");  // nobody is left
    CHECK_FALSE(operations.begin("a").cancelled());
}
