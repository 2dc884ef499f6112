#include "Vornick-core/launch/loader.h"

#include "base/text.h"
#include "tillvane/forge/versions.h"

#include <algorithm>

namespace Vornick_core {
std::span<const std::string_view> json_names(LoaderKind) {
    static constexpr std::string_view names[] = {"vanilla", "neo_forge", "forge", "fabric", "quilt"};
    return names;
}

std::string_view display_name(LoaderKind kind) {
    static constexpr std::string_view names[] = {"Vanilla", "NeoForge", "Forge", "Fabric", "Quilt"};
    return names[static_cast<std::size_t>(kind)];
}

LoaderKind parse_loader_kind(std::string_view text) {
    const std::string name = base::ascii_lower(text);
    if (name == "neoforge") return LoaderKind::neo_forge;
    const auto names = json_names(LoaderKind{});
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? LoaderKind::vanilla : static_cast<LoaderKind>(found - names.begin());
}

json::Fields StableLoader::json_fields() { return {"LoaderVersion::Stable", {}}; }

json::Fields UnstableLoader::json_fields() { return {"LoaderVersion::Unstable", {}}; }

json::Fields ExactLoader::json_fields() {
    static constexpr json::Field fields[] = {json::required<&ExactLoader::value>("value")};
    return {"LoaderVersion::Exact", fields};
}

ExactLoader exact_loader(std::string_view name, std::string_view game_version) {
    return {tillvane::forge::short_name(base::trim(name), game_version)};
}

LoaderVersion parse_loader_version(std::string_view text) {
    std::string choice = base::ascii_lower(base::trim(text));
    if (choice.empty() || choice == "stable" || choice == "latest" || choice == "recommended") return StableLoader{};
    if (choice == "unstable" || choice == "snapshot" || choice == "latest-unstable") return UnstableLoader{};
    return ExactLoader{std::move(choice)};
}

}  // namespace Vornick_core
