// Packs in Modrinth's format: "modrinth.index.json".

#include "Vornick-core/error.h"
#include "Vornick-core/packs/archives/archive.h"
#include "Vornick-core/packs/packwiz/pack.h"
#include "base/json.h"
#include "packwiz/format/address.h"

#include <map>
#include <utility>

namespace Vornick_core {
namespace {

struct Hashes {
    std::optional<std::string> sha512;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::optional<&Hashes::sha512>("sha512")};
        return {"Hashes", fields};
    }
};

struct Env {
    std::string client, server;  // "required", "optional" or "unsupported"

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Env::client>("client"),
            json::optional<&Env::server>("server"),
        };
        return {"Env", fields};
    }
};

struct IndexFile {
    std::string path;
    Hashes hashes;
    std::optional<Env> env;
    std::vector<std::string> downloads;

    bool is_optional() const { return env && (env->client == "optional" || env->server == "optional"); }
    // What only servers may leave out belongs to the game.
    bool is_suggested() const { return is_optional() && env->client != "optional"; }
    bool is_for_players() const { return !env || env->client != "unsupported"; }

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::required<&IndexFile::path>("path"),
            json::optional<&IndexFile::hashes>("hashes"),
            json::optional<&IndexFile::env>("env"),
            json::optional<&IndexFile::downloads>("downloads"),
        };
        return {"IndexFile", fields};
    }
};

struct Index {
    std::string name;
    std::vector<IndexFile> files;
    std::map<std::string, std::string> dependencies;

    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {
            json::optional<&Index::name>("name"),
            json::optional<&Index::files>("files"),
            json::optional<&Index::dependencies>("dependencies"),
        };
        return {"Index", fields};
    }
};

constexpr std::pair<const char*, LoaderKind> loaders[] = {
    {"neoforge", LoaderKind::neo_forge},
    {"forge", LoaderKind::forge},
    {"fabric-loader", LoaderKind::fabric},
    {"quilt-loader", LoaderKind::quilt},
};

Index read_index(const PackArchive& archive) {
    const std::string text = archive.read("modrinth.index.json");
    try {
        auto index = json::from_text<Index>(text);
        check_number_of_files(index.files.size());
        return index;
    } catch (const json::Error& error) {
        throw ModpackError("parse modrinth.index.json: " + std::string(error.what()));
    }
}

packwiz::model::Versions versions_of(const Index& index) {
    const auto version = [&](const char* name) -> std::optional<std::string> {
        const auto found = index.dependencies.find(name);
        return found == index.dependencies.end() ? std::nullopt : std::optional(found->second);
    };
    const std::string minecraft = version("minecraft").value_or("");
    for (const auto& [name, kind] : loaders)
        if (const auto loader = version(name)) return pack_versions(minecraft, kind, loader);
    return pack_versions(minecraft, LoaderKind::vanilla, {});
}

std::string side_of(const Env& env) {
    const bool client = env.client != "unsupported", server = env.server != "unsupported";
    if (client == server) return "both";
    return client ? "client" : "server";
}

// Files that Modrinth does not know are still installed.
std::map<std::string, packwiz::VersionRef> identify(const std::vector<IndexFile>& files, packwiz::Provider& provider) {
    std::vector<std::string> digests;
    for (const IndexFile& file : files)
        if (file.hashes.sha512) digests.push_back(*file.hashes.sha512);
    try {
        if (!digests.empty()) return provider.find_files(digests);
    } catch (const packwiz::Error&) {}
    return {};
}

WantedFile wanted(IndexFile file, const packwiz::VersionRef* version) {
    std::optional<packwiz::ManagedMod> content = packwiz::content_at(file.path);
    if (content) {
        content->side = "client";
        content->source = version ? "modrinth" : "local";
        if (version) {
            content->modrinth_id = version->project_id;
            content->modrinth_version = version->version_id;
        }
    }
    WantedFile out{{.path = std::move(file.path),
                    .hash = file.hashes.sha512.value_or(""),
                    .hash_format = "sha512",
                    .content = std::move(content)}};
    if (file.downloads.empty()) return out;
    out.planned.url = file.downloads.front();
    out.other_urls.assign(file.downloads.begin() + 1, file.downloads.end());
    return out;
}

}  // namespace

packwiz::model::Versions modrinth_pack_versions(const PackArchive& archive) { return versions_of(read_index(archive)); }

PackContents read_modrinth_pack(const PackArchive& archive, packwiz::Provider& provider,
                                const packwiz::PartChoice& choice, const OnWanted& on_wanted) {
    Index index = read_index(archive);
    PackContents pack{.name = std::move(index.name),
                      .versions = versions_of(index),
                      .overrides = {archive.folder() + "overrides", archive.folder() + "client-overrides"}};

    for (const IndexFile& file : index.files)
        if (file.is_for_players() && !file.is_optional()) on_wanted(wanted(file, nullptr));
    const auto versions = identify(index.files, provider);
    const auto version_of = [&](const IndexFile& file) {
        const auto known = versions.find(file.hashes.sha512.value_or(""));
        return known == versions.end() ? nullptr : &known->second;
    };
    std::erase_if(index.files, [](const IndexFile& file) { return !file.is_for_players(); });
    std::vector<WantedFile> files;
    std::vector<packwiz::Part> parts;
    for (const IndexFile& file : index.files) {
        files.push_back(wanted(file, version_of(file)));
        const auto content = files.back().planned.content.value_or(packwiz::ManagedMod{.path = file.path});
        parts.push_back({file.path, packwiz::signs_of(content), file.is_optional(), file.is_suggested()});
    }
    packwiz::ChosenParts chosen = choice.among(parts);
    pack.choices = std::move(chosen.answers);
    for (std::size_t i = 0; i < files.size(); ++i) {
        if (!chosen.wanted[i]) continue;
        if (parts[i].optional) pack.optional.push_back(parts[i].id);
        pack.files.push_back(std::move(files[i]));
    }
    return pack;
}

Preflight inspect_modrinth_pack(const PackArchive& archive) {
    Preflight out;
    for (const IndexFile& file : read_index(archive).files) {
        if (!file.is_optional()) continue;
        const std::string_view folder = packwiz::top_dir(file.path);
        out.optional.push_back({.id = file.path,
                                .name = prettify_name(file.path),
                                .chosen = file.is_suggested(),
                                .side = side_of(*file.env),
                                .category = folder.empty() ? file.path : std::string(folder)});
    }
    return out;
}

}  // namespace Vornick_core
