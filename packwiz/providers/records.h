// What the providers of content know, in one form for all of them. The page gets the same records.
#pragma once

#include "base/json.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace packwiz {

// Another project that a version works with; at least one of the two ids is there.
struct VersionDep {
    std::optional<std::string> project_id, version_id;
    bool required = false;

    static json::Fields json_fields();
    bool operator==(const VersionDep&) const = default;
};

// A version of a project, reduced to the one file to fetch.
struct ResolvedVersion {
    std::string version_id;      // at CurseForge the file's id
    std::string version_number;  // as people read it
    std::string filename, url;
    std::optional<std::string> sha512, sha1;
    std::vector<std::string> game_versions, loaders;
    std::vector<VersionDep> dependencies;
    bool manual_only = false;  // its author forbids to fetch it from here: the user has to

    static json::Fields json_fields();
    bool operator==(const ResolvedVersion&) const = default;
};

// A version as the page offers it.
struct ContentVersion {
    std::string version_id, version_number;
    std::vector<std::string> game_versions, loaders;

    ContentVersion() = default;
    explicit ContentVersion(ResolvedVersion version)
        : version_id(std::move(version.version_id)), version_number(std::move(version.version_number)),
          game_versions(std::move(version.game_versions)), loaders(std::move(version.loaders)) {}

    static json::Fields json_fields();
};

// What the user narrows a search down to.
struct SearchFilters {
    std::vector<std::string> categories;     // a project must be in all of them
    std::optional<std::string> sort;         // one of the provider's own; none: by relevance
    std::vector<std::string> game_versions;  // any of them
    std::vector<std::string> loaders;        // any of them
    std::optional<std::string> environment;  // "client" or "server"
    bool open_source = false;
    std::optional<std::string> license;
    std::optional<std::int64_t> updated_after, created_after;  // Unix time in seconds
    bool allow_any_version = false;  // without game_versions: not those of the instance either
    bool allow_any_loader = false;

    static json::Fields json_fields();
};

struct SearchHit {
    std::string project_id, slug, title, description;
    std::optional<std::string> icon_url;
    std::uint64_t downloads = 0;
    std::string author, project_type;
    std::vector<std::string> versions;
    std::string source = "modrinth";
    std::vector<std::string> categories;
    std::optional<std::string> date_modified;
    std::optional<std::uint64_t> follows;
    std::optional<std::string> banner_url;  // a large picture

    static json::Fields json_fields();
};

struct FilterCategory {
    std::string id;  // for SearchFilters
    std::string name;
    std::optional<std::string> icon;  // an address, or SVG text: not to be trusted

    static json::Fields json_fields();
    bool operator==(const FilterCategory&) const = default;
};

// What a provider lets one search for.
struct FilterOptions {
    std::vector<FilterCategory> categories;
    std::vector<std::string> game_versions, loaders;
    std::vector<FilterCategory> licenses;
    std::vector<std::string> sorts;
    bool supports_environment = false, supports_advanced_facets = false;

    static json::Fields json_fields();
    bool operator==(const FilterOptions&) const = default;
};

struct Picture {
    std::string url;
    std::optional<std::string> title;

    static json::Fields json_fields();
    bool operator==(const Picture&) const = default;
};

struct Project {
    std::string id, title;
    std::string description;  // one line
    std::string body;         // Markdown or HTML: not to be trusted
    std::optional<std::string> icon_url;
    std::optional<std::string> url;  // its page for people
    std::uint64_t downloads = 0;
    std::string author;
    std::vector<Picture> gallery;
    std::string project_type = "mod";  // as in a search; not for the page

    static json::Fields json_fields();
    bool operator==(const Project&) const = default;
};

}  // namespace packwiz
