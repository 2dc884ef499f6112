#include "base/services.h"

#include <doctest/doctest.h>

#include <stdexcept>

TEST_CASE("services by name") {
    CHECK(base::service("mojang-meta").starts_with("https://"));
    CHECK(base::service("curseforge-key").empty());
    CHECK_THROWS_WITH_AS(base::service("no-such"), "services.json has no text under 'no-such'", std::logic_error);

    const std::string built_in = base::services_document();
    base::use_services(R"({"mojang-meta":"http://127.0.0.1:1"})");
    CHECK(base::service("mojang-meta") == "http://127.0.0.1:1");
    CHECK_THROWS(base::use_services("{"));
    base::use_services(built_in);
    CHECK(base::service("fabric").starts_with("https://"));
}
