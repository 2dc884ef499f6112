/*
 * Turns finished pack content into the file lists of the two index-based archive formats. Each
 * builder makes its own JSON index out of the items whose source belongs to its provider, then
 * hands it to the shared archive step. That step sets the index first, adds the icon if there is
 * one, and puts the embedded items below "overrides/". Nothing is written here: the lists go on to
 * whoever makes the zip.
 */
#include "Vornick-core/export/archive_files.h"

#include <nlohmann/json.hpp>

#include <string>
#include <utility>

namespace Vornick_core {
namespace {

using Json = nlohmann::json;  // with its keys in order
using packwiz::PackFile;

// An embedded item at "mods/own.jar" becomes "overrides/mods/own.jar". The prefix also keeps the
// player's files apart from the index and the icon, which lie at the top.
std::vector<PackFile> archive(const char* index_name, const Json& index, const PackContent& content) {
    // The index has to stay the first entry, since the list's order is the order in which the
    // files are handed to the zip.
    std::vector<PackFile> out = {{index_name, index.dump(2)}};
    if (content.icon) out.push_back({"icon.png", *content.icon});
    for (const packwiz::PackItem& item : content.items)
        if (item.is_embedded()) out.push_back({"overrides/" + item.path, item.file, item.size});
    return out;
}

}  // namespace

std::vector<PackFile> modrinth_files(const PackContent& content) {
    const ExportMeta& meta = content.meta;
    Json files = Json::array(), needs = {{"minecraft", meta.mc_version}};
    for (const packwiz::PackItem& item : content.items) {
        const auto* const source = std::get_if<packwiz::ModrinthSource>(&item.source);
        // Items of another source get no download entry; they reach the pack only if they are
        // embedded, by way of archive().
        if (!source) continue;
        // The format has one value for each side. Both get the same one, so an optional item is
        // optional for client and server alike.
        const char* const need = item.option ? "optional" : "required";
        files.push_back({{"path", item.path},
                         {"hashes", {{"sha1", source->sha1}, {"sha512", source->sha512}}},
                         {"env", {{"client", need}, {"server", need}}},
                         {"downloads", {source->url}},
                         {"fileSize", item.size}});
    }
    if (meta.loader_version) {
        const bool is_fabric_like = meta.loader == "fabric" || meta.loader == "quilt";
        // Fabric and Quilt need a suffix: "fabric" with 0.16.9 gives "fabric-loader": "0.16.9",
        // while "forge" and "neoforge" are keys as they stand. Without a loader version the game
        // is the only dependency.
        needs[is_fabric_like ? meta.loader + "-loader" : meta.loader] = *meta.loader_version;
    }
    return archive("modrinth.index.json",
                   {{"formatVersion", 1},
                    {"game", "minecraft"},
                    {"name", meta.name},
                    {"versionId", meta.version},
                    {"dependencies", std::move(needs)},
                    {"files", std::move(files)}},
                   content);
}

std::vector<PackFile> curseforge_files(const PackContent& content) {
    const ExportMeta& meta = content.meta;
    // Both start as arrays, so that a pack without downloads or loader still has empty lists in
    // its manifest and not null.
    Json files = Json::array(), loaders = Json::array();
    for (const packwiz::PackItem& item : content.items)
        if (const auto* const source = std::get_if<packwiz::CurseforgeSource>(&item.source))
            files.push_back(
                {{"projectID", source->project_id}, {"fileID", source->file_id}, {"required", !item.option}});
    if (meta.loader_version) {
        // There the first NeoForge has its game version in its name.
        const bool is_first = meta.loader == "neoforge" && meta.mc_version == "1.20.1";
        // Fabric 0.16.9 gives "fabric-0.16.9". NeoForge 47.1.106 for 1.20.1 gives
        // "neoforge-1.20.1-47.1.106", so the version must arrive here without the game version in
        // front.
        const std::string loader = meta.loader + (is_first ? "-1.20.1-" : "-");
        loaders.push_back({{"id", loader + *meta.loader_version}, {"primary", true}});
    }
    return archive("manifest.json",
                   {{"manifestType", "minecraftModpack"},
                    {"manifestVersion", 1},
                    {"name", meta.name},
                    {"version", meta.version},
                    {"author", meta.author},
                    {"minecraft", {{"version", meta.mc_version}, {"modLoaders", std::move(loaders)}}},
                    {"files", std::move(files)},
                    {"overrides", "overrides"}},
                   content);
}

}  // namespace Vornick_core
