/*
 * Completes the description of a pack with what its instance knows. Given values win over the
 * instance's, and the loader is settled after the game version, because the search for a loader
 * version depends on both. An instance without a fixed loader version gets the newest one
 * installed, and the network is asked only when none of the wanted kind is at hand.
 */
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
    // Forge and NeoForge are searched by loader only, and versions_for_game() then picks those for
    // this game.
    if (loader == LoaderKind::forge || loader == LoaderKind::neo_forge) {
        const bool neoforge = loader == LoaderKind::neo_forge;
        const tillvane::forge::Repo installed{
            neoforge, tillvane::installed_versions(versions, neoforge ? "neoforge-" : "forge-")};
        for (auto& [version, stable] : versions_for_game(installed, game)) out.push_back({std::move(version), stable});
        return out;
    }
    // For the other loaders the game version is part of the prefix, such as "fabric-1.20.1-", so
    // no further choice by game is needed.
    const std::string prefix = base::ascii_lower(display_name(loader)) + '-' + game + '-';
    for (std::string& version : tillvane::installed_versions(versions, prefix)) {
        const bool stable = tillvane::fabric::schema::is_stable(version);
        out.push_back({std::move(version), stable});
    }
    return out;
}

// Tries in turn an exact choice, a fitting installed version, the published list, and at last an
// installed preview. Each step is taken only if those before it gave nothing.
std::string played_version(const Launcher& launcher, const LoaderVersion& wanted, LoaderKind loader,
                           const std::string& game, const std::stop_token& stop) {
    // An exact version that is blank counts as no choice, and goes on as a wish for a stable one.
    if (const auto* exact = std::get_if<ExactLoader>(&wanted); exact && !base::trim(exact->value).empty())
        return exact->value;
    const bool stable = !std::holds_alternative<UnstableLoader>(wanted);
    const auto installed = installed_loaders(launcher.paths.shared_dir() / "versions", loader, game);
    const auto* const at_hand = latest_loader(installed, stable);
    // Asked for a stable version, latest_loader() may still answer with a preview. That is not
    // enough yet: the published list may know a stable one.
    if (at_hand && (at_hand->stable || !stable)) return at_hand->version;
    const std::string unknown = "it is not known which " + std::string(display_name(loader)) +
                                " version this instance needs. Play it once, or choose a version in its settings";
    try {
        const auto listed = loader_versions(loader, game, stop);
        if (const auto* latest = latest_loader(listed, stable)) return latest->version;
    } catch (const RemoteError&) {
        // A failed lookup is bearable while a preview is installed, which is then used below. Only
        // RemoteError is caught, so a cancellation passes through.
        if (!at_hand) throw ModpackError(unknown);
    }
    if (at_hand) return at_hand->version;  // a preview, as far as is known the only kind there is
    // The list could be read but held nothing for this loader and game, and nothing is installed.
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
    // Has to come before the loader version, which is looked up for this game version and not
    // always for the instance's.
    if (meta.mc_version.empty()) meta.mc_version = instance.minecraft_version;
    const LoaderKind loader =
        base::trim(meta.loader).empty() ? instance.loader : parse_loader_kind(base::trim(meta.loader));
    // Written back in one spelling, since the archive builders compare it with lower-case names
    // such as "fabric".
    meta.loader = base::ascii_lower(display_name(loader));
    // The plain game has no loader, so even a version that was given is dropped.
    if (loader == LoaderKind::vanilla) meta.loader_version.reset();
    else if (!meta.loader_version) {
        // The instance's version means something only for its own loader. If a Fabric instance is
        // exported for Quilt, "0.16.9" would be wrong, so the latest stable Quilt is sought.
        const LoaderVersion wanted = loader == instance.loader ? instance.loader_version : StableLoader{};
        meta.loader_version = played_version(launcher, wanted, loader, meta.mc_version, stop);
    }
    return meta;
}

}  // namespace Vornick_core
