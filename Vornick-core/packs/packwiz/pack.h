// What the user can choose from in a packwiz pack, and what game it is for.
#pragma once

#include "Vornick-core/launch/loader.h"
#include "base/json.h"
#include "packwiz/sync/installer.h"
#include "packwiz/unsup/flavors.h"

#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>
#include <vector>

namespace Vornick_core {

// A part of a pack that the user may leave out.
struct OptionalComponent {
    std::string id;  // what a choice names it by
    std::string name;
    std::optional<std::string> description;
    bool chosen = false;  // unless the user decides: "default" in JSON
    std::string side;
    std::string category;  // the folder of its file, such as "mods"

    static json::Fields json_fields();
    bool operator==(const OptionalComponent&) const = default;
};

// `url` is that of the pack.toml. All throw CoreError and base::Cancelled.
std::vector<OptionalComponent> optional_components(const packwiz::Installer&, const std::string& url,
                                                   const std::stop_token& = {});
// Of a pack with an "unsup.toml", whose optional parts are groups as well.
std::vector<packwiz::unsup::FlavorGroup> flavor_groups(const packwiz::Installer&, const std::string& url,
                                                       const std::stop_token& = {});
// With what the next synchronisation would install as the defaults.
std::vector<packwiz::unsup::FlavorGroup> flavor_groups(const packwiz::Installer&, const packwiz::SyncOptions&,
                                                       const std::stop_token& = {});

std::string minecraft_of(const packwiz::model::Versions&);
std::pair<LoaderKind, LoaderVersion> loader_from_pack(const packwiz::model::Versions&);
// Throws ModpackError for a Forge that no longer starts, since libraries that it fetches are gone from the web. Who has
// them can play it.
void check_loader_starts(const packwiz::model::Versions&, const std::function<bool()>& has_libraries);
// The other way round. Without a version of the loader, its newest is meant.
packwiz::model::Versions pack_versions(const std::string& minecraft, LoaderKind,
                                       const std::optional<std::string>& loader_version);

}  // namespace Vornick_core
