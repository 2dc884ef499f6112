#include "Vornick-core/release.h"

#include "Vornick-core/error.h"
#include "base/services.h"
#include "testing/stand_in.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("versions are compared as numbers") {
    const struct {
        const char *candidate, *running;
        bool newer;
    } cases[] = {
        {"0.7.0", "0.7.0", false},  {"0.7.1", "0.7.0", true},      {"0.7", "0.7.0", false},
        {"0.10.0", "0.9.9", true},  {" vv0.8.0\n", "0.7.0", true}, {"V1.0.0", "0.7.0", false},
        {"1.0.0.1", "1.0.0", true}, {"1.0.0.0", "1.0.0", false},   {"0.8.0-rc1", "0.8.0", false},
        {"", "0.7.0", false},       {"1..2", "1.0.1", true},       {"+1", "0.7.0", true},
        {"v", "0", false},          {"-1.5", "0.7.0", false},      {"99999999999999999999", "0.7.0", false},
    };
    for (const auto& c : cases) {
        CAPTURE(c.candidate);
        CHECK(remote::is_newer_version(c.candidate, c.running) == c.newer);
    }
}

namespace {

// Other tests need the addresses again.
struct Services {
    const std::string before = base::services_document();
    ~Services() { base::use_services(before); }
};

}  // namespace

TEST_CASE_FIXTURE(Services, "without a web site nothing is asked for") {
    base::use_services(R"({"website":""})");
    CHECK(remote::no_releases());
    CHECK_THROWS_WITH_AS(remote::latest_version(), remote::no_releases()->c_str(), CoreError);
    CHECK_THROWS_AS(remote::fetch_changelog(), CoreError);
}

TEST_CASE_FIXTURE(Services, "the site's documents are read as they are, and its failures told") {
    testing::StandIn site;
    base::use_services(R"({"website":")" + site.url() + R"("})");
    const std::string address = site.url("/version.json");
    CHECK_THROWS_WITH_AS(remote::latest_version(), ("remote request failed: " + address + " -> 404 Not Found").c_str(),
                         RemoteError);
    site.serve("/version.json", {R"({"version":"v0.8.0","notes":"\n news \n","date":1})"});
    const remote::VersionManifest latest = remote::latest_version();
    CHECK(latest.version == "v0.8.0");
    CHECK(latest.notes == "\n news \n");
    CHECK(latest.url.empty());
    remote::UpdateCheck check = remote::check_for_update("0.7.0");
    CHECK(check.available);
    CHECK(check.version == "v0.8.0");
    CHECK(check.notes == "\n news \n");
    site.serve("/version.json", {R"({"version":"0.6.9","notes":" \n"})"});
    check = remote::check_for_update("0.7.0");
    CHECK(!check.available);
    CHECK(check.version == "0.7.0");
    CHECK(!check.notes);

    for (const char* url : {"", " ", "file:///etc/passwd", "javascript:alert(1)", "-h", "https:"}) {
        CAPTURE(url);
        site.serve("/version.json", {R"({"url":")" + std::string(url) + R"("})"});
        CHECK_THROWS_WITH_AS(remote::download_page(), "No download URL configured for the latest version", CoreError);
    }
    site.serve("/version.json", {R"({"url":"HTTPS://vornick.example/get"})"});
    CHECK(remote::download_page() == "HTTPS://vornick.example/get");

    for (const char* bad : {R"({"version":null})", R"({"version":8})", "{} x", "<html>"}) {
        CAPTURE(bad);
        site.serve("/version.json", {bad});
        CHECK_THROWS_AS(remote::latest_version(), RemoteError);
    }

    site.serve("/changelog.md", {"# 0.8 \x93gr\xfcn\x94", 200, "text/markdown"});
    CHECK(remote::fetch_changelog() == "# 0.8 “grün”");
}
