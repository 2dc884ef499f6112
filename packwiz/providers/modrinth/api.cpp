#include "packwiz/providers/modrinth/api.h"

#include "base/services.h"

#include <algorithm>
#include <iterator>

namespace packwiz::modrinth {

std::optional<ResolvedVersion> ApiVersion::resolve() && {
    if (files.empty()) return std::nullopt;
    auto file = std::ranges::find_if(files, &ApiFile::primary);
    if (file == files.end()) file = files.begin();
    ResolvedVersion out{
        .version_id = std::move(id),
        .version_number = std::move(version_number),
        .filename = std::move(file->filename),
        .url = std::move(file->url),
        .sha512 = std::move(file->hashes.sha512),
        .sha1 = std::move(file->hashes.sha1),
        .game_versions = std::move(game_versions),
        .loaders = std::move(loaders),
    };
    for (ApiDep& dep : dependencies)
        if (dep.project_id || dep.version_id)
            out.dependencies.push_back(
                {std::move(dep.project_id), std::move(dep.version_id), dep.dependency_type == "required"});
    return out;
}

std::vector<ResolvedVersion> resolve(std::vector<ApiVersion> versions) {
    std::vector<ResolvedVersion> out;
    for (ApiVersion& version : versions)
        if (auto resolved = std::move(version).resolve()) out.push_back(*std::move(resolved));
    return out;
}

Project ModrinthProject::detail(std::string author) && {
    Project out{
        .id = id,
        .title = std::move(title),
        .description = std::move(description),
        .body = std::move(body),
        .icon_url = std::move(icon_url),
        .url = base::service("modrinth-web") + "/project/" + (slug.empty() ? id : slug),
        .downloads = downloads,
        .author = std::move(author),
    };
    out.project_type = std::move(project_type);
    std::ranges::stable_partition(gallery, &GalleryItem::featured);
    for (GalleryItem& item : gallery)
        out.gallery.push_back({item.raw_url ? *std::move(item.raw_url) : std::move(item.url), std::move(item.title)});
    return out;
}

json::Fields ApiHashes::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&ApiHashes::sha512>("sha512"),
        json::optional<&ApiHashes::sha1>("sha1"),
    };
    return {"ApiHashes", fields};
}

json::Fields ApiFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiFile::url>("url"),
        json::required<&ApiFile::filename>("filename"),
        json::optional<&ApiFile::primary>("primary"),
        json::optional<&ApiFile::hashes>("hashes"),
    };
    return {"ApiFile", fields};
}

json::Fields ApiDep::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&ApiDep::project_id>("project_id"),
        json::optional<&ApiDep::version_id>("version_id"),
        json::optional<&ApiDep::dependency_type>("dependency_type"),
    };
    return {"ApiDep", fields};
}

json::Fields ApiVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiVersion::id>("id"),
        json::required<&ApiVersion::version_number>("version_number"),
        json::optional<&ApiVersion::game_versions>("game_versions"),
        json::optional<&ApiVersion::loaders>("loaders"),
        json::optional<&ApiVersion::files>("files"),
        json::optional<&ApiVersion::dependencies>("dependencies"),
        json::optional<&ApiVersion::changelog>("changelog"),
        json::optional<&ApiVersion::project_id>("project_id"),
    };
    return {"ApiVersion", fields};
}

json::Fields GalleryItem::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&GalleryItem::url>("url"),
        json::optional<&GalleryItem::raw_url>("raw_url"),
        json::optional<&GalleryItem::title>("title"),
        json::optional<&GalleryItem::featured>("featured"),
    };
    return {"GalleryItem", fields};
}

json::Fields ModrinthProject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModrinthProject::id>("id"),
        json::optional<&ModrinthProject::slug>("slug"),
        json::optional<&ModrinthProject::title>("title"),
        json::optional<&ModrinthProject::description>("description"),
        json::optional<&ModrinthProject::body>("body"),
        json::optional<&ModrinthProject::icon_url>("icon_url"),
        json::optional<&ModrinthProject::downloads>("downloads"),
        json::optional<&ModrinthProject::gallery>("gallery"),
        json::optional<&ModrinthProject::project_type>("project_type"),
        json::optional<&ModrinthProject::organization>("organization"),
    };
    return {"ModrinthProject", fields};
}

json::Fields TeamUser::json_fields() {
    static constexpr json::Field fields[] = {json::optional<&TeamUser::username>("username")};
    return {"TeamUser", fields};
}

json::Fields TeamMember::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&TeamMember::role>("role"),
        json::required<&TeamMember::user>("user"),
    };
    return {"TeamMember", fields};
}

json::Fields Organization::json_fields() {
    static constexpr json::Field fields[] = {json::required<&Organization::name>("name")};
    return {"Organization", fields};
}

json::Fields ApiHit::json_fields() {
    static constexpr json::Field fields[] = {
        json::merged<&ApiHit::hit>(),
        json::optional<&ApiHit::featured_gallery>("featured_gallery"),
        json::optional<&ApiHit::gallery>("gallery"),
    };
    return {"SearchHit", fields};
}

json::Fields SearchResponse::json_fields() {
    static constexpr json::Field fields[] = {json::required<&SearchResponse::hits>("hits")};
    return {"SearchResponse", fields};
}

json::Fields ApiCategoryTag::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiCategoryTag::name>("name"),
        json::required<&ApiCategoryTag::project_type>("project_type"),
        json::optional<&ApiCategoryTag::icon>("icon"),
    };
    return {"ApiCategoryTag", fields};
}

json::Fields ApiLoaderTag::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiLoaderTag::name>("name"),
        json::optional<&ApiLoaderTag::supported_project_types>("supported_project_types"),
    };
    return {"ApiLoaderTag", fields};
}

json::Fields ApiGameVersionTag::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiGameVersionTag::version>("version"),
        json::required<&ApiGameVersionTag::version_type>("version_type"),
    };
    return {"ApiGameVersionTag", fields};
}

json::Fields HashVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&HashVersion::id>("id"),
        json::optional<&HashVersion::project_id>("project_id"),
    };
    return {"HashVersion", fields};
}

}  // namespace packwiz::modrinth
