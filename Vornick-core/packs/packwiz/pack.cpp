#include "Vornick-core/packs/packwiz/pack.h"

#include "Vornick-core/error.h"
#include "base/text.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/fetch.h"
#include "packwiz/sync/parts.h"
#include "tillvane/forge/versions.h"

#include <map>
#include <set>

namespace Vornick_core {

json::Fields OptionalComponent::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&OptionalComponent::id>("id"),
        json::required<&OptionalComponent::name>("name"),
        json::optional<&OptionalComponent::description>("description"),
        json::required<&OptionalComponent::chosen>("default"),
        json::required<&OptionalComponent::side>("side"),
        json::required<&OptionalComponent::category>("category"),
    };
    return {"OptionalComponent", fields};
}

namespace {

struct Metafiles {
    std::vector<std::string> paths;
    std::vector<packwiz::model::MetaFile> files;  // of these paths
};

Metafiles read_metafiles(const packwiz::Installer& installer, const std::string& folder,
                         const packwiz::model::Pack& pack, const std::stop_token& stop) {
    const std::string index = installer.get(packwiz::join_url(folder, pack.index.file), stop);
    std::vector<std::string> listed;
    for (const packwiz::model::IndexFile& entry : packwiz::model::read_index(index).files)
        if (entry.metafile) listed.push_back(entry.file);
    auto files = installer.fetch_metafiles(folder, listed, stop);
    Metafiles found;
    for (std::size_t i = 0; i < listed.size(); ++i) {
        if (!files[i]) continue;
        found.paths.push_back(std::move(listed[i]));
        found.files.push_back(*std::move(files[i]));
    }
    return found;
}

bool is_for_players(const packwiz::model::MetaFile& file) {
    return file.side.empty() || file.side == "client" || file.side == "both";
}

}  // namespace

std::vector<OptionalComponent> optional_components(const packwiz::Installer& installer, const std::string& url,
                                                   const std::stop_token& stop) {
    if (base::trim(url).empty()) return {};
    const auto [paths, files] = with_modpack_errors(
        [&] { return read_metafiles(installer, packwiz::base_url(url), installer.fetch_pack(url, stop), stop); });
    std::vector<OptionalComponent> components;
    for (std::size_t i = 0; i < files.size(); ++i) {
        const auto& [name, filename, side, download, update, option] = files[i];
        if (!option || !option->optional || !is_for_players(files[i])) continue;
        const std::string target = packwiz::sibling_path(paths[i], filename);
        components.push_back(
            {paths[i], name, option->description, option->chosen, side, std::string(packwiz::top_dir(target))});
        if (base::trim(option->description.value_or("")).empty()) components.back().description.reset();
    }
    return components;
}

namespace {

struct Flavors {
    packwiz::unsup::Resolution resolution;
    std::map<std::string, packwiz::ManagedMod> files;  // that players get, by metafile
};

Flavors read_flavors(const packwiz::Installer& installer, const std::string& url, const std::stop_token& stop) {
    return with_modpack_errors([&] {
        const std::string folder = packwiz::base_url(url);
        const packwiz::model::Pack pack = installer.fetch_pack(url, stop);
        const auto text = packwiz::fetch_text_if_present(folder + "unsup.toml", {.attempts = 3}, stop);
        const auto document = text ? packwiz::unsup::read_unsup_toml(*text) : packwiz::unsup::UnsupToml();
        const auto [paths, files] = read_metafiles(installer, folder, pack, stop);
        std::vector<packwiz::unsup::MetafileRef> references;
        Flavors flavors;
        for (std::size_t i = 0; i < files.size(); ++i) {
            references.emplace_back(paths[i], files[i]);
            if (is_for_players(files[i])) flavors.files.emplace(paths[i], packwiz::content_of(files[i], paths[i]));
        }
        flavors.resolution = packwiz::unsup::resolve(document, references);
        return flavors;
    });
}

}  // namespace

std::vector<packwiz::unsup::FlavorGroup> flavor_groups(const packwiz::Installer& installer, const std::string& url,
                                                       const std::stop_token& stop) {
    if (base::trim(url).empty()) return {};
    return read_flavors(installer, url, stop).resolution.groups;
}

std::vector<packwiz::unsup::FlavorGroup> flavor_groups(const packwiz::Installer& installer,
                                                       const packwiz::SyncOptions& options,
                                                       const std::stop_token& stop) {
    auto [resolution, files] = read_flavors(installer, options.pack_url, stop);
    const packwiz::Manifest last = with_modpack_errors([&] { return packwiz::Manifest::load(options.manifest_path); });
    const std::set<std::string> ids =
        packwiz::choose_flavors(resolution, files, options.flavors, {last, options.game_dir}).ids;
    for (packwiz::unsup::FlavorGroup& group : resolution.groups)
        for (packwiz::unsup::FlavorChoice& choice : group.choices) choice.chosen = ids.contains(choice.id);
    return std::move(resolution.groups);
}

std::string minecraft_of(const packwiz::model::Versions& versions) { return versions.minecraft.value_or("1.21.1"); }

std::pair<LoaderKind, LoaderVersion> loader_from_pack(const packwiz::model::Versions& versions) {
    const std::pair<LoaderKind, const std::optional<std::string>&> loaders[] = {
        {LoaderKind::neo_forge, versions.neoforge},
        {LoaderKind::forge, versions.forge},
        {LoaderKind::fabric, versions.fabric},
        {LoaderKind::quilt, versions.quilt},
    };
    for (const auto& [kind, version] : loaders) {
        if (!version) continue;
        if (base::trim(*version).empty()) return {kind, StableLoader()};
        return {kind, exact_loader(*version, minecraft_of(versions))};
    }
    return {LoaderKind::vanilla, StableLoader()};
}

void check_loader_starts(const packwiz::model::Versions& versions, const std::function<bool()>& has_libraries) {
    const std::string minecraft = minecraft_of(versions);
    if (loader_from_pack(versions).first == LoaderKind::forge && tillvane::forge::has_lost_libraries(minecraft) &&
        !has_libraries())
        throw ModpackError("Forge no longer starts with Minecraft " + minecraft, "loader-ended");
}

packwiz::model::Versions pack_versions(const std::string& minecraft, LoaderKind loader,
                                       const std::optional<std::string>& loader_version) {
    packwiz::model::Versions versions;
    if (!minecraft.empty()) versions.minecraft = minecraft;
    const std::string exact = loader_version.value_or("");
    switch (loader) {
        case LoaderKind::vanilla: break;
        case LoaderKind::neo_forge: versions.neoforge = exact; break;
        case LoaderKind::forge: versions.forge = exact; break;
        case LoaderKind::fabric: versions.fabric = exact; break;
        case LoaderKind::quilt: versions.quilt = exact; break;
    }
    return versions;
}

}  // namespace Vornick_core
