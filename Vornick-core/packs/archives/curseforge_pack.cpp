// Packs in CurseForge's format: "manifest.json", which names projects and files by their numbers.

#include "Vornick-core/content/places.h"
#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/json.h"
#include "base/names.h"
#include "base/text.h"

#include <algorithm>
#include <future>
#include <span>
#include <utility>

#include <fmt/format.h>

namespace Vornick_core {
namespace {

struct CfLoader {
    std::string id;  // "forge-47.2.0"
    bool primary = false;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&CfLoader::id>("id"),
            json::optional<&CfLoader::primary>("primary"),
        };
        return {"CfLoader", fields};
    }
};

struct CfMinecraft {
    std::string version;
    std::vector<CfLoader> mod_loaders;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&CfMinecraft::version>("version"),
            json::optional<&CfMinecraft::mod_loaders>("modLoaders"),
        };
        return {"CfMinecraft", fields};
    }
};

struct CfFile {
    std::int64_t project_id = 0, file_id = 0;
    bool required = true;

    std::string id() const { return fmt::format("{}:{}", project_id, file_id); }

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&CfFile::project_id>("projectID"),
            json::required<&CfFile::file_id>("fileID"),
            json::optional<&CfFile::required>("required"),
        };
        return {"CfFile", fields};
    }
};

struct CfManifest {
    std::string name;
    CfMinecraft minecraft;
    std::vector<CfFile> files;
    std::optional<std::string> overrides;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&CfManifest::name>("name"),
            json::required<&CfManifest::minecraft>("minecraft"),
            json::optional<&CfManifest::files>("files"),
            json::optional<&CfManifest::overrides>("overrides"),
        };
        return {"CfManifest", fields};
    }
};

CfManifest read_manifest(const PackArchive& archive) {
    const std::string text = archive.read("manifest.json");
    try {
        auto manifest = json::from_text<CfManifest>(text);
        check_number_of_files(manifest.files.size());
        return manifest;
    } catch (const json::Error& error) { throw ModpackError("parse manifest.json: " + std::string(error.what())); }
}

packwiz::model::Versions versions_of(const CfMinecraft& minecraft) {
    const std::vector<CfLoader>& loaders = minecraft.mod_loaders;
    if (loaders.empty()) return pack_versions(minecraft.version, LoaderKind::vanilla, {});
    const auto primary = std::ranges::find(loaders, true, &CfLoader::primary);
    const std::string& id = (primary == loaders.end() ? loaders.front() : *primary).id;
    const std::size_t dash = id.find('-');
    const auto version = dash == id.npos ? std::nullopt : std::optional(id.substr(dash + 1));
    return pack_versions(minecraft.version, parse_loader_kind(id.substr(0, dash)), version);
}

// What CurseForge knows of files, each with its project.
struct Known {
    std::vector<std::optional<packwiz::ResolvedVersion>> versions;
    std::vector<std::optional<packwiz::Project>> projects;
};

Known look_up(const std::vector<CfFile>& files, packwiz::Provider& provider) {
    std::vector<packwiz::VersionRef> versions;
    std::vector<std::string> projects;
    for (const CfFile& file : files) {
        projects.push_back(std::to_string(file.project_id));
        versions.push_back({projects.back(), std::to_string(file.file_id)});
    }
    auto details = std::async(std::launch::async, [&] { return provider.projects(projects); });
    auto known = provider.resolve_versions(versions);
    return {std::move(known), details.get()};
}

// Of projects that cannot be had, the file's name tells.
std::string folder_for(const std::optional<packwiz::Project>& project,
                       const std::optional<packwiz::ResolvedVersion>& version) {
    if (project && !project->project_type.empty()) return Vornick_core::folder_for(project->project_type);
    return Vornick_core::folder_for(version && version->filename.ends_with(".zip") ? "resourcepack" : "mod");
}

std::string name_for(const CfFile& file, const std::optional<packwiz::Project>& project,
                     const std::optional<packwiz::ResolvedVersion>& version) {
    if (project && !base::trim(project->title).empty()) return project->title;
    return version ? prettify_name(version->filename) : fmt::format("Mod {}", file.project_id);
}

packwiz::ManagedMod content_of(const CfFile& file, const std::string& folder, const std::string& filename) {
    return {.name = filename,
            .filename = filename,
            .path = folder + "/" + filename,
            .side = "client",
            .category = folder,
            .source = "curseforge",
            .curseforge_id = file.project_id,
            .curseforge_file = file.file_id};
}

}  // namespace

packwiz::model::Versions curseforge_pack_versions(const PackArchive& archive) {
    return versions_of(read_manifest(archive).minecraft);
}

PackContents read_curseforge_pack(const PackArchive& archive, packwiz::Provider& provider,
                                  const packwiz::PartChoice& choice, const OnWanted& on_wanted) {
    CfManifest manifest = read_manifest(archive);
    PackContents pack{.name = std::move(manifest.name),
                      .versions = versions_of(manifest.minecraft),
                      .overrides = {archive.folder() + manifest.overrides.value_or("overrides")}};

    std::vector<packwiz::Part> parts;
    for (const CfFile& file : manifest.files)
        parts.push_back(
            {file.id(), packwiz::signs_of(packwiz::ManagedMod{.curseforge_id = file.project_id}), !file.required});
    packwiz::ChosenParts chosen = choice.among(parts);
    pack.choices = std::move(chosen.answers);
    std::vector<CfFile> files;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (!chosen.wanted[i]) continue;
        if (parts[i].optional) pack.optional.push_back(parts[i].id);
        files.push_back(manifest.files[i]);
    }
    const Known known = look_up(files, provider);
    for (std::size_t i = 0; i < files.size(); ++i) {
        const auto& version = known.versions[i];
        const std::string folder = folder_for(known.projects[i], version);
        if (!version || !base::is_plain_name(version->filename)) {
            packwiz::ManagedMod mod = content_of(files[i], folder, "");
            mod.name = name_for(files[i], known.projects[i], version);
            mod.path = fmt::format("curseforge:{}:{}", files[i].project_id, files[i].file_id);
            pack.unavailable.push_back(std::move(mod));
            continue;
        }
        pack.guesses_folders |= !known.projects[i] && !version->filename.ends_with(".jar");
        packwiz::ManagedMod content = content_of(files[i], folder, version->filename);
        pack.files.push_back({.planned = {.path = content.path,
                                          .url = version->url,
                                          .hash = version->sha1.value_or(""),
                                          .hash_format = "sha1",
                                          .content = std::move(content)},
                              .manual_only = version->manual_only});
        on_wanted(pack.files.back());
    }
    return pack;
}

Preflight inspect_curseforge_pack(const PackArchive& archive, packwiz::Provider& provider) {
    const std::vector<CfFile> files = read_manifest(archive).files;
    const Known known = look_up(files, provider);
    Preflight out;
    for (std::size_t i = 0; i < files.size(); ++i) {
        const CfFile& file = files[i];
        const auto& version = known.versions[i];
        const std::string name = name_for(file, known.projects[i], version);
        if (!file.required)
            out.optional.push_back(
                {.id = file.id(), .name = name, .side = "both", .category = folder_for(known.projects[i], version)});
        if (version && version->manual_only)
            out.blocked.push_back({.id = file.id(),
                                   .project_id = std::to_string(file.project_id),
                                   .file_id = std::to_string(file.file_id),
                                   .filename = version->filename,
                                   .name = name,
                                   .url = download_page({std::to_string(file.project_id), std::to_string(file.file_id)},
                                                        known.projects[i]),
                                   .required = file.required,
                                   .sha1 = version->sha1});
    }
    return out;
}

}  // namespace Vornick_core
