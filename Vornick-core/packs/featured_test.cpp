#include "Vornick-core/packs/featured.h"

#include "base/file.h"
#include "base/services.h"

#include <doctest/doctest.h>

using namespace Vornick_core;

namespace {

// The list of services.json for as long as the object lives.
struct FeaturedList {
    std::string before = base::services_document();
    explicit FeaturedList(const std::string& list) { base::use_services(R"({"featured":)" + list + "}"); }
    ~FeaturedList() { base::use_services(before); }
};

const char* one_pack = R"([{"id":"guild","name":"Guild","pack_url":"https://x/pack.toml","icon":"https://x/i.png",
    "news_url":"","mc_version":"1.21.11","loader":"fabric"}])";

}  // namespace

TEST_CASE("featured packs come from services.json") {
    CHECK(featured_packs().empty());
    {
        const FeaturedList list(one_pack);
        CHECK(
            json::to_text(featured_packs()) ==
            R"([{"id":"guild","name":"Guild","pack_url":"https://x/pack.toml","icon":"https://x/i.png","banner":null,)"
            R"("logo":null,"server":null,"modrinth_server_id":null,"news_url":"","playercount_url":null,)"
            R"("locked_default":true,"mc_version":"1.21.11","loader":"fabric","loader_version":"","unsup":false,)"
            R"("unsup_public_key":null,"modrinth_ids":[],"curseforge_ids":[]}])");
    }
    const FeaturedList list(R"([{"id":"guild"}])");
    CHECK(featured_packs().empty());
}

TEST_CASE("every featured pack has its instance") {
    const base::PrivateFolder folder(fs::temp_directory_path());
    const Paths paths(folder.path());
    InstanceManager instances(paths);
    const FeaturedList list(one_pack);
    std::vector<FeaturedPack> packs = featured_packs();

    FeaturedPack damaged = packs[0];
    damaged.id = "damaged";
    packs.insert(packs.begin(), damaged);
    base::create_folders(paths.instance_dir("damaged"));
    base::replace_file(paths.instance_config("damaged"), "{");

    seed_featured(instances, packs);
    const Instance created = instances.get("guild");
    CHECK(created.featured);
    CHECK(created.pack == PackSource(PackwizPack{"https://x/pack.toml", false}));
    CHECK(created.modpack_locked);
    CHECK(created.show_news);
    CHECK_FALSE(created.show_playercount);
    CHECK(created.pinned_settings == std::vector<std::string>{"open_settings"});

    instances.change("guild", [](Instance& i) {
        i.name = "Mine";
        i.icon = "mine";
        i.pack = PackwizPack{"https://mine/pack.toml", true};
    });
    seed_featured(instances, packs);
    Instance expected = created;
    expected.name = "Mine";
    expected.pack = PackwizPack{"https://mine/pack.toml", false};
    CHECK(instances.get("guild") == expected);

    const auto written = fs::last_write_time(paths.instance_config("guild"));
    seed_featured(instances, packs);
    CHECK(fs::last_write_time(paths.instance_config("guild")) == written);

    seed_featured(instances, {});
    expected.featured = false;
    CHECK(instances.get("guild") == expected);
    CHECK(base::read_file(paths.instance_config("damaged")) == "{");
}
