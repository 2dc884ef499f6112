// CurseForge's replies, as far as they are read.
#pragma once

#include "packwiz/providers/records.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace packwiz::curseforge {

template <class T>
struct DataWrap {
    T data;
    static json::Fields json_fields() {
        static constexpr json::Field fields[] = {json::required<&DataWrap::data>("data")};
        return {"DataWrap", fields};
    }
};

struct ApiHash {
    std::string value;
    std::uint32_t algo = 0;  // 1: SHA-1
    static json::Fields json_fields();
};
struct ApiDep {
    std::int64_t mod_id = 0;
    std::uint32_t relation_type = 0;  // 2: optional, 3: required
    static json::Fields json_fields();
};
struct ApiFile {
    std::int64_t id = 0, mod_id = 0;
    std::string display_name, file_name;
    std::optional<std::string> download_url;
    std::vector<std::string> game_versions;  // and loaders
    std::vector<ApiHash> hashes;
    std::vector<ApiDep> dependencies;
    bool is_server_pack = false;  // a modpack's files for a server, which are no version for players

    ResolvedVersion resolve() &&;

    static json::Fields json_fields();
};

struct ApiAuthor {
    std::string name;
    static json::Fields json_fields();
};
struct ApiCategoryRef {
    std::string name;
    static json::Fields json_fields();
};
struct ApiPicture {  // a logo or screenshot
    std::optional<std::string> url, title;
    static json::Fields json_fields();
};
struct ApiLinks {
    std::optional<std::string> website_url;
    static json::Fields json_fields();
};

// A project of any type as it is remembered.
struct CurseforgeProject {
    std::string id, title, description;
    std::optional<std::string> body;  // none: not asked for yet
    std::optional<std::string> icon_url;
    std::string slug;
    std::optional<std::string> url;
    std::uint64_t downloads = 0;
    std::string author;
    std::vector<Picture> gallery;
    std::string project_type = "mod";

    Project detail() &&;

    static json::Fields json_fields();
};

struct ApiMod {
    std::int64_t id = 0;
    std::string name, slug, summary;
    std::optional<ApiPicture> logo;
    double download_count = 0;
    std::vector<ApiAuthor> authors;
    std::optional<ApiLinks> links;
    std::vector<ApiCategoryRef> categories;
    std::optional<std::string> date_modified;
    std::uint64_t thumbs_up_count = 0;
    std::vector<ApiPicture> screenshots;
    std::optional<int> class_id;

    SearchHit into_hit(const std::string& project_type) &&;
    CurseforgeProject project() &&;  // without its body

    static json::Fields json_fields();
};

// Which of a project's files is the newest for a game version and loader.
struct ApiLatestFile {
    std::int64_t file_id = 0;
    std::string game_version;
    std::optional<int> mod_loader;
    static json::Fields json_fields();
};
struct ApiLatestFiles {
    std::int64_t id = 0;
    std::vector<ApiLatestFile> files;
    static json::Fields json_fields();
};

struct ApiCategory {
    std::int64_t id = 0;
    std::string name;
    std::optional<std::string> icon_url;
    static json::Fields json_fields();
};
struct ApiMcVersion {
    std::string version_string;
    static json::Fields json_fields();
};

// The service's own numbers.
std::optional<int> loader_type(std::string_view loader);  // in any letter case
int class_id(std::string_view project_type);              // 6, that of mods, for an unknown one

}  // namespace packwiz::curseforge
