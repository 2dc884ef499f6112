#include "Vornick-core/sharing/share_files.h"

#include "Vornick-core/sharing/readme.h"
#include "base/services.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

TEST_CASE("a link and a front page say the same of a pack, with a web site and without") {
    const std::string before = base::services_document();
    const PackwizShare share{.pack_url = "https://host/o/r/main/pack.toml",
                             .name = "Fish & <Chips>",
                             .description = "",
                             .unsup = true,
                             .shared_by = "Ann|@b",
                             .signing_key = "signify RWQ+/=",
                             .min_memory_mb = 512,
                             .jvm_args = {{"-Xmx2G", "-XX:+UseG1GC"}}};
    const Instance instance{
        .name = *share.name, .minecraft_version = "1.20.1", .share = PackShare{.repo_url = "https://host/o/r"}};

    base::use_services(R"({"website": "", "project-page": ""})");
    std::string link = install_link(share), page = share_readme(instance, share, link);
    CHECK(link.starts_with("vornick://install?pack_url=https%3A%2F%2Fhost"));
    CHECK(resolve_share(link) == share);
    CHECK(page.starts_with("<h1 align=\"center\">Fish &#38; &#60;Chips&#62;</h1>\n"));
    CHECK(page.find("| Shared by | Ann&#124;@b |") != std::string::npos);
    CHECK(page.find("vornick://") == std::string::npos);
    CHECK(page.find("]()") == std::string::npos);

    base::use_services(R"({"website": "https://site", "project-page": "https://site/code"})");
    link = install_link(share);
    page = share_readme(instance, share, link);
    CHECK(link.starts_with("https://site/install?pack_url="));
    CHECK(resolve_share("vornick://install" + link.substr(link.find('?'))) == share);
    CHECK(page.find("[this install link](" + link + ")") != std::string::npos);
    base::use_services(before);
}
