#include "Vornick-core/packs/featured.h"

#include "Vornick-core/error.h"
#include "base/services.h"

#include <algorithm>

namespace Vornick_core {
namespace {

struct Services {
    std::vector<FeaturedPack> featured;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&Services::featured>("featured")};
        return {"Services", fields};
    }
};

void refresh(Instance& instance, const FeaturedPack& pack) {
    instance.featured = true;
    if (auto* source = std::get_if<PackwizPack>(&instance.pack))
        source->unsup = pack.unsup;  // its address may be the user's
    else instance.pack = PackwizPack{pack.pack_url, pack.unsup};
    instance.unsup_public_key = pack.unsup_public_key;
    instance.icon = pack.icon;
    instance.banner = pack.banner;
    instance.logo = pack.logo;
    instance.news_url = pack.news_url;
    instance.playercount_url = pack.playercount_url;
}

Instance new_instance(const FeaturedPack& pack) {
    Instance instance;
    instance.id = pack.id;
    instance.name = pack.name;
    instance.minecraft_version = pack.mc_version;
    instance.loader = parse_loader_kind(pack.loader);
    instance.loader_version = parse_loader_version(pack.loader_version);
    instance.modpack_locked = pack.locked_default;
    instance.show_news = pack.news_url.has_value();
    instance.show_playercount = pack.playercount_url.has_value();
    instance.pinned_settings = {"open_settings"};
    instance.created_at = base::now();
    refresh(instance, pack);
    return instance;
}

template <class Step>
void passing_over_failures(Step step) {
    try {
        step();
    } catch (const CoreError&) {
        // One damaged instance must not keep the launcher from starting; the list of instances tells of it.
    }
}

}  // namespace

json::Fields FeaturedServer::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FeaturedServer::name>("name"),
        json::required<&FeaturedServer::ip>("ip"),
    };
    return {"FeaturedServer", fields};
}

json::Fields FeaturedPack::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FeaturedPack::id>("id"),
        json::required<&FeaturedPack::name>("name"),
        json::required<&FeaturedPack::pack_url>("pack_url"),
        json::optional<&FeaturedPack::icon>("icon"),
        json::optional<&FeaturedPack::banner>("banner"),
        json::optional<&FeaturedPack::logo>("logo"),
        json::optional<&FeaturedPack::server>("server"),
        json::optional<&FeaturedPack::modrinth_server_id>("modrinth_server_id"),
        json::optional<&FeaturedPack::news_url>("news_url"),
        json::optional<&FeaturedPack::playercount_url>("playercount_url"),
        json::optional<&FeaturedPack::locked_default>("locked_default"),
        json::required<&FeaturedPack::mc_version>("mc_version"),
        json::required<&FeaturedPack::loader>("loader"),
        json::optional<&FeaturedPack::loader_version>("loader_version"),
        json::optional<&FeaturedPack::unsup>("unsup"),
        json::optional<&FeaturedPack::unsup_public_key>("unsup_public_key"),
        json::optional<&FeaturedPack::modrinth_ids>("modrinth_ids"),
        json::optional<&FeaturedPack::curseforge_ids>("curseforge_ids"),
    };
    return {"FeaturedPack", fields};
}

std::vector<FeaturedPack> featured_packs() {
    try {
        return json::from_text<Services>(base::services_document()).featured;
    } catch (const json::Error&) { return {}; }
}

void seed_featured(InstanceManager& instances, const std::vector<FeaturedPack>& packs) {
    for (const FeaturedPack& pack : packs) {
        passing_over_failures([&] {
            try {
                instances.change(pack.id, [&](Instance& instance) { refresh(instance, pack); });
            } catch (const InstanceNotFound&) { instances.create(new_instance(pack)); }
        });
    }
    for (const Instance& instance : instances.list().instances) {
        if (!instance.featured || std::ranges::count(packs, instance.id, &FeaturedPack::id) > 0) continue;
        passing_over_failures([&] { instances.change(instance.id, [](Instance& stale) { stale.featured = false; }); });
    }
}

}  // namespace Vornick_core
