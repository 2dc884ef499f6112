#include "Vornick-core/export/export_meta.h"

#include "Vornick-core/error.h"
#include "Vornick-core/launch/versions.h"
#include "base/text.h"
#include "tillvane/fabric/meta.h"
#include "tillvane/forge/versions.h"
#include "tillvane/installed_versions.h"

#include <algorithm>
#include <utility>

namespace Vornick_core {
namespace {

// The newest first.
std::vector<LoaderVersionInfo> installed_loaders(const fs::path& versions, LoaderKind loader, const std::string& game) {
    std::vector<LoaderVersionInfo> out;
    if (loader == LoaderKind::forge || loader == LoaderKind::neo_forge) {
        const bool neoforge = loader == LoaderKind::neo_forge;
        const tillvane::forge::Repo installed{
            neoforge, tillvane::installed_versions(versions, neoforge ? "neoforge-" : "forge-")};
        for (auto& [version, stable] : versions_for_game(installed, game)) out.push_back({std::move(version), stable});
        return out;
    }
    const std::string prefix = base::ascii_lower(display_name(loader)) + '-' + game + '-';
    for (std::string& version : tillvane::installed_versions(versions, prefix)) {
        const bool stable = tillvane::fabric::schema::is_stable(version);
        out.push_back({std::move(version), stable});
    }
    return out;
}

std::optional<std::string> newest(std::vector<LoaderVersionInfo> versions, bool stable) {
    const auto found =
        std::ranges::find_if(versions, [&](const LoaderVersionInfo& info) { return info.stable || !stable; });
    return found == versions.end() ? std::nullopt : std::optional(std::move(found->version));
}

std::string played_version(const Launcher& launcher, const LoaderVersion& wanted, LoaderKind loader,
                           const std::string& game, const std::stop_token& stop) {
    if (const auto* exact = std::get_if<ExactLoader>(&wanted); exact && !base::trim(exact->value).empty()) {
        // Forge's may be written with the game version.
        const bool is_long = loader == LoaderKind::forge && exact->value.starts_with(game + '-');
        return is_long ? exact->value.substr(game.size() + 1) : exact->value;
    }
    const bool stable = !std::holds_alternative<UnstableLoader>(wanted);
    if (auto version = newest(installed_loaders(launcher.paths.shared_dir() / "versions", loader, game), stable))
        return *std::move(version);
    const std::string unknown = "it is not known which " + std::string(display_name(loader)) +
                                " version this instance needs. Play it once, or choose a version in its settings";
    try {
        if (auto version = newest(loader_versions(loader, game, stop), stable)) return *std::move(version);
    } catch (const RemoteError& error) { throw ModpackError(unknown + " (" + error.what() + ")"); }
    throw ModpackError(unknown);
}

}  // namespace

json::Fields ExportMeta::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ExportMeta::name>("name"),       json::optional<&ExportMeta::author>("author"),
        json::required<&ExportMeta::version>("version"), json::required<&ExportMeta::mc_version>("mc_version"),
        json::required<&ExportMeta::loader>("loader"),   json::optional<&ExportMeta::loader_version>("loader_version"),
    };
    return {"ExportMeta", fields};
}

ExportMeta complete_meta(const Launcher& launcher, const Instance& instance, std::optional<ExportMeta> given,
                         const std::stop_token& stop) {
    ExportMeta meta = std::move(given).value_or(ExportMeta());
    if (meta.name.empty()) meta.name = instance.name;
    if (meta.version.empty()) meta.version = "1.0.0";
    if (meta.mc_version.empty()) meta.mc_version = instance.minecraft_version;
    const LoaderKind loader =
        base::trim(meta.loader).empty() ? instance.loader : parse_loader_kind(base::trim(meta.loader));
    meta.loader = base::ascii_lower(display_name(loader));
    if (loader == LoaderKind::vanilla) meta.loader_version.reset();
    else if (!meta.loader_version) {
        const LoaderVersion wanted = loader == instance.loader ? instance.loader_version : StableLoader{};
        meta.loader_version = played_version(launcher, wanted, loader, meta.mc_version, stop);
    }
    return meta;
}

}  // namespace Vornick_core
