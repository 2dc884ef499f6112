// The packs that the deployment shows first. Each has an instance of its own.
#pragma once

#include "Vornick-core/instance_manager.h"

#include <optional>
#include <string>
#include <vector>

namespace Vornick_core {

struct FeaturedServer {
    std::string name, ip;

    static json::Fields json_fields();
};

struct FeaturedPack {
    std::string id;  // also of the instance
    std::string name;
    std::string pack_url;  // of its pack.toml
    std::optional<std::string> icon, banner, logo;
    std::optional<FeaturedServer> server;
    std::optional<std::string> modrinth_server_id;
    std::optional<std::string> news_url, playercount_url;
    bool locked_default = true;
    std::string mc_version, loader, loader_version;
    bool unsup = false;
    std::optional<std::string> unsup_public_key;
    std::vector<std::string> modrinth_ids, curseforge_ids;  // under which the page recognises the pack

    static json::Fields json_fields();
};

// From services.json; empty when its list cannot be understood.
std::vector<FeaturedPack> featured_packs();

// Gives every pack its instance, refreshes those that exist and clears the mark of those that left the list.
// An instance that cannot be read or written is passed over.
void seed_featured(InstanceManager&, const std::vector<FeaturedPack>&);

}  // namespace Vornick_core
