// How a shared packwiz pack travels: as a small file, or as the query of an install link.
#pragma once

#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vornick_core {

struct PackwizShare {
    std::string pack_url;  // of its pack.toml
    std::optional<std::string> name, description;
    bool unsup = false;
    std::optional<std::string> shared_by;
    std::optional<std::string> icon, banner;  // web addresses
    std::optional<std::string> signing_key;   // the public one
    std::optional<std::string> news_url, playercount_url;
    std::optional<std::uint32_t> min_memory_mb, max_memory_mb;
    std::optional<std::vector<std::string>> jvm_args;

    static json::Fields json_fields();
    bool operator==(const PackwizShare&) const = default;
};

// `input` is a "vornick://" link or the path of a share file. Throws CoreError.
PackwizShare resolve_share(const std::string& input);
// Nothing, unless it is an image of the web or a built-in one. Anybody can write a link, and an exported pack carries
// its icon along: no link may name a file of this machine, nor bring along what the page would have to draw.
std::optional<std::string> image_of_link(const std::optional<std::string>&);
// Only the link's query matters, and nothing has to be there.
PackwizShare share_in_link(std::string_view);

// What the page passes on of a share when it creates the instance.
struct PackInstallMeta {
    std::optional<std::string> icon, banner, description, news_url, playercount_url;
    std::optional<std::uint32_t> min_memory_mb, max_memory_mb;
    std::optional<std::vector<std::string>> jvm_args;
    std::optional<std::string> shared_by;

    static json::Fields json_fields();
};

}  // namespace Vornick_core
