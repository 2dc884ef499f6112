// Modrinth's replies, as far as they are read.
#pragma once

#include "base/json_rows.h"
#include "packwiz/providers/records.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace packwiz::modrinth {

// Digests of one file. Either may be absent, and fetching prefers the SHA-512.
struct ApiHashes {
    std::optional<std::string> sha512, sha1;
    static json::Fields json_fields();
};

struct ApiFile {
    std::string url, filename;
    // Stays false when the reply does not say; resolve() then falls back on the first file.
    bool primary = false;
    ApiHashes hashes;
    static json::Fields json_fields();
};

// Names a project, a version or both; an entry with neither is dropped by resolve().
struct ApiDep {
    std::optional<std::string> project_id, version_id;
    // Compared with "required" only, so an empty text means not required.
    std::string dependency_type;
    static json::Fields json_fields();
};

struct ApiVersion {
    std::string id, version_number;
    std::vector<std::string> game_versions, loaders;
    std::vector<ApiFile> files;
    std::vector<ApiDep> dependencies;
    // Not part of a ResolvedVersion: whoever needs these reads them from here.
    std::optional<std::string> changelog, project_id;

    std::optional<ResolvedVersion> resolve() &&;  // nothing for a version without files

    static json::Fields json_fields();
};

// Resolves each version in turn and leaves out those without files.
std::vector<ResolvedVersion> resolve(std::vector<ApiVersion>);

// A picture of a project; detail() puts the featured ones first and prefers raw_url to url.
struct GalleryItem {
    std::string url;
    std::optional<std::string> raw_url, title;  // raw: in full size
    bool featured = false;
    static json::Fields json_fields();
};

// Also the form in which a project is remembered.
struct ModrinthProject {
    std::string id, slug, title, description, body;
    std::optional<std::string> icon_url;
    std::uint64_t downloads = 0;
    std::vector<GalleryItem> gallery;
    // A project whose data names no type counts as a mod.
    std::string project_type = "mod";
    std::optional<std::string> organization;  // its id, when no user owns the project

    // Moves the texts and the gallery out, so the object is spent afterwards.
    Project detail(std::string author) &&;

    static json::Fields json_fields();
};

struct TeamUser {
    std::string username;
    static json::Fields json_fields();
};
// Ties a role in a team to the user who holds it.
struct TeamMember {
    std::string role;
    TeamUser user;
    static json::Fields json_fields();
};

struct Organization {
    std::string name;
    static json::Fields json_fields();
};

// A search result with the pictures that SearchHit has no field for in the reply.
struct ApiHit {
    SearchHit hit;
    std::optional<std::string> featured_gallery;
    std::vector<std::string> gallery;
    static json::Fields json_fields();
};
struct SearchResponse {
    json::Rows<ApiHit> hits;
    static json::Fields json_fields();
};

// A category belongs to one project type, so the name alone need not be unique.
struct ApiCategoryTag {
    std::string name, project_type, icon;
    static json::Fields json_fields();
};
// Unlike a category, a loader lists several project types in a single tag.
struct ApiLoaderTag {
    std::string name;
    std::vector<std::string> supported_project_types;
    static json::Fields json_fields();
};
struct ApiGameVersionTag {
    std::string version, version_type;
    static json::Fields json_fields();
};

// The version that holds a file, found by its digest.
struct HashVersion {
    // Both are empty when the reply leaves them out.
    std::string id, project_id;
    static json::Fields json_fields();
};

}  // namespace packwiz::modrinth
