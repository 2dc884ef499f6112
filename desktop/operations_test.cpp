/*
 * Checks that a key is refused while taken, that a cancel reaches just the operation with that
 * key, and that a take-over passes the key on.
 */
#include "desktop/operations.h"

#include <doctest/doctest.h>

#include <optional>

using namespace desktop;

TEST_CASE("an operation has its key for itself until it ends") {
    Operations operations;
    {
        const Operation first = operations.begin("a"), other = operations.begin("b");
        CHECK_THROWS_WITH_AS(operations.begin("a"), "this instance is busy", Busy);
        operations.cancel("a");
        operations.cancel("unknown");
        CHECK(first.stop_token().stop_requested());
        CHECK_FALSE(other.stop_token().stop_requested());
        CHECK(operations.under_way("a"));
    }
    CHECK_FALSE(operations.under_way("a"));
    // The new operation has a stop state of its own, so the earlier cancel doesn't stick to the
    // key.
    CHECK_FALSE(operations.begin("a").stop_token().stop_requested());
}

TEST_CASE("an operation that was taken over is cancelled, and leaves the key to the newer one") {
    Operations operations;
    std::optional<Operation> older, newer;
    // emplace() converts this, and the result is built right inside the optional.
    struct In {  // an operation cannot be moved
        Operations& operations;
        operator Operation() const { return operations.take_over("a"); }
    };
    older.emplace(In{operations});
    newer.emplace(In{operations});
    CHECK(older->stop_token().stop_requested());
    // Runs end(), which finds the newer one's stop source in the entry and leaves it.
    older.reset();
    CHECK(operations.under_way("a"));
    operations.cancel("a");
    CHECK(newer->stop_token().stop_requested());
}
