/*
 * Turns Modrinth's JSON into the program's own records. Each json_fields() ties JSON keys to
 * members and marks those that a reply has to contain; the members so filled are then moved by
 * ApiVersion::resolve() into a ResolvedVersion and by ModrinthProject::detail() into a Project.
 * Both empty the object they are called on, so whatever they move has to be read before the call.
 */
#include "packwiz/providers/modrinth/api.h"

#include "base/services.h"

#include <algorithm>
#include <iterator>

namespace packwiz::modrinth {

// Reduces a version to a single file, since a ResolvedVersion has room for one name, address and
// pair of hashes. The changelog and project_id are not carried over and stay in the object.
std::optional<ResolvedVersion> ApiVersion::resolve() && {
    if (files.empty()) return std::nullopt;
    // The first file marked primary wins. When none is marked, the first of the list stands in,
    // which exists because an empty list has returned already.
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
    // A dependency that names neither a project nor a version points at nothing and is dropped.
    // One of the two is enough, so whoever reads the result has to expect either to be absent. The
    // flag is true for the exact type "required" alone; any other text, or an empty one, gives
    // false.
    for (ApiDep& dep : dependencies)
        if (dep.project_id || dep.version_id)
            out.dependencies.push_back(
                {std::move(dep.project_id), std::move(dep.version_id), dep.dependency_type == "required"});
    return out;
}

// Keeps the order of the versions but may return fewer, as those without files are left out.
// Indexes into the argument therefore do not carry over to the result.
std::vector<ResolvedVersion> resolve(std::vector<ApiVersion> versions) {
    std::vector<ResolvedVersion> out;
    for (ApiVersion& version : versions)
        if (auto resolved = std::move(version).resolve()) out.push_back(*std::move(resolved));
    return out;
}

// The author is passed in because the project's own reply has no field for it here.
Project ModrinthProject::detail(std::string author) && {
    // The id is copied, not moved: the initializers run in order, and the address further down
    // needs it again when there is no slug. A project with the slug "lamps" ends in
    // /project/lamps, one without in /project/ and its id.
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
    // Featured pictures go first. The stable form keeps the given order within both groups, which
    // a plain partition would not.
    std::ranges::stable_partition(gallery, &GalleryItem::featured);
    for (GalleryItem& item : gallery)
        out.gallery.push_back({item.raw_url ? *std::move(item.raw_url) : std::move(item.url), std::move(item.title)});
    return out;
}

// Neither hash is required, since a file can still be fetched without a digest. The table is
// static here and in the functions below, so it outlives the call that hands it out.
json::Fields ApiHashes::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&ApiHashes::sha512>("sha512"),
        json::if_readable<&ApiHashes::sha1>("sha1"),
    };
    return {"ApiHashes", fields};
}

// Address and name are required because resolve() has no substitute for them. A missing mark is
// harmless, as the first file is taken then.
json::Fields ApiFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiFile::url>("url"),
        json::required<&ApiFile::filename>("filename"),
        json::if_readable<&ApiFile::primary>("primary"),
        json::if_readable<&ApiFile::hashes>("hashes"),
    };
    return {"ApiFile", fields};
}

// Nothing is required here: resolve() sorts out entries without ids itself.
json::Fields ApiDep::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&ApiDep::project_id>("project_id"),
        json::if_readable<&ApiDep::version_id>("version_id"),
        json::if_readable<&ApiDep::dependency_type>("dependency_type"),
    };
    return {"ApiDep", fields};
}

// Files are not required, and a version that comes without them is skipped by resolve() later on.
json::Fields ApiVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiVersion::id>("id"),
        json::required<&ApiVersion::version_number>("version_number"),
        json::if_readable<&ApiVersion::game_versions>("game_versions"),
        json::if_readable<&ApiVersion::loaders>("loaders"),
        json::if_readable<&ApiVersion::files>("files"),
        json::if_readable<&ApiVersion::dependencies>("dependencies"),
        json::if_readable<&ApiVersion::changelog>("changelog"),
        json::if_readable<&ApiVersion::project_id>("project_id"),
    };
    return {"ApiVersion", fields};
}

// Only url is required, as detail() falls back on it when raw_url is absent.
json::Fields GalleryItem::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&GalleryItem::url>("url"),
        json::if_readable<&GalleryItem::raw_url>("raw_url"),
        json::if_readable<&GalleryItem::title>("title"),
        json::if_readable<&GalleryItem::featured>("featured"),
    };
    return {"GalleryItem", fields};
}

// The id alone is required, being the fallback for the slug in the project's address.
json::Fields ModrinthProject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModrinthProject::id>("id"),
        json::if_readable<&ModrinthProject::slug>("slug"),
        json::if_readable<&ModrinthProject::title>("title"),
        json::if_readable<&ModrinthProject::description>("description"),
        json::if_readable<&ModrinthProject::body>("body"),
        json::if_readable<&ModrinthProject::icon_url>("icon_url"),
        json::if_readable<&ModrinthProject::downloads>("downloads"),
        json::if_readable<&ModrinthProject::gallery>("gallery"),
        json::if_readable<&ModrinthProject::project_type>("project_type"),
        json::if_readable<&ModrinthProject::organization>("organization"),
    };
    return {"ModrinthProject", fields};
}

json::Fields TeamUser::json_fields() {
    static constexpr json::Field fields[] = {json::if_readable<&TeamUser::username>("username")};
    return {"TeamUser", fields};
}

// A member without a user is of no use, while the user's name and the role may be missing.
json::Fields TeamMember::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&TeamMember::role>("role"),
        json::required<&TeamMember::user>("user"),
    };
    return {"TeamMember", fields};
}

json::Fields Organization::json_fields() {
    static constexpr json::Field fields[] = {json::required<&Organization::name>("name")};
    return {"Organization", fields};
}

// The hit has no key of its own: its fields are merged with the two gallery keys, which stand
// beside them in the same object. The name given to the table is "SearchHit", not that of the
// struct.
json::Fields ApiHit::json_fields() {
    static constexpr json::Field fields[] = {
        json::merged<&ApiHit::hit>(),
        json::if_readable<&ApiHit::featured_gallery>("featured_gallery"),
        json::if_readable<&ApiHit::gallery>("gallery"),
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
        json::if_readable<&ApiCategoryTag::icon>("icon"),
    };
    return {"ApiCategoryTag", fields};
}

// A tag that lists no project types is still accepted and leaves the list empty.
json::Fields ApiLoaderTag::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiLoaderTag::name>("name"),
        json::if_readable<&ApiLoaderTag::supported_project_types>("supported_project_types"),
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

// Neither id is required, so a caller has to be ready for empty ones.
json::Fields HashVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&HashVersion::id>("id"),
        json::if_readable<&HashVersion::project_id>("project_id"),
    };
    return {"HashVersion", fields};
}

}  // namespace packwiz::modrinth
