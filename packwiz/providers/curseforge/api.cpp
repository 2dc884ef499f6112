/*
 * Reads the replies of the CurseForge service and turns them into the program's own types. The
 * json_fields tables say which key fills which member; then resolve(), into_hit() or project()
 * makes the result, and detail() turns a CurseforgeProject into a Project. These four move the
 * strings out of their object, so each object is good for one conversion. The table of classes
 * serves both directions, from type to number in class_id() and back in project().
 */
#include "packwiz/providers/curseforge/api.h"

#include "base/json_rows.h"
#include "base/text.h"
#include "packwiz/request.h"

#include <algorithm>
#include <array>
#include <limits>

namespace packwiz::curseforge {
namespace {

struct Class {
    std::string_view type;
    int id;
};
// Looked up by either column, so a type or number that stood here twice would only be found at its
// first place.
constexpr Class classes[] = {{"mod", 6}, {"resourcepack", 12}, {"modpack", 4471}, {"shader", 6552}, {"datapack", 6945}};

std::uint64_t whole(double count) {
    constexpr auto most = std::numeric_limits<std::uint64_t>::max();
    // Written as "not greater" so that NaN ends here too, along with zero and negative numbers.
    if (!(count > 0)) return 0;
    // As a double, `most` rounds up to 2^64, which no longer fits, hence ">=". Converting such a
    // value would be undefined. Below it the fraction is cut: 12.7 gives 12.
    return count >= static_cast<double>(most) ? most : static_cast<std::uint64_t>(count);
}

// Takes the name out of the list, so it can be asked for only once.
std::string first_name(std::vector<ApiAuthor>& authors) {
    return authors.empty() ? std::string() : std::move(authors.front().name);
}

}  // namespace

// A file without a download address is marked manual_only and gets an address made from its id and
// name instead. The file name is copied, not moved, because it is needed again for that address.
ResolvedVersion ApiFile::resolve() && {
    constexpr std::array known_loaders = {"forge", "quilt", "fabric", "neoforge", "liteloader"};
    ResolvedVersion out{
        .version_id = std::to_string(id),
        .version_number = display_name.empty() ? file_name : std::move(display_name),
        .filename = file_name,
        .manual_only = !download_url || download_url->empty(),
    };
    // manual_only was settled above, before the address is moved away, and is false only when
    // there is one to move.
    out.url = out.manual_only ? curseforge_cdn_url(id, file_name) : *std::move(download_url);
    // Of the hashes only the first with algo 1 is used; without one, sha1 stays as it was.
    const auto sha1 = std::ranges::find(hashes, 1u, &ApiHash::algo);
    if (sha1 != hashes.end()) out.sha1 = std::move(sha1->value);
    // The service mixes loaders and game versions in one list. {"1.20.1", "NeoForge"} gives the
    // game version "1.20.1" and the loader "neoforge". A tag that is no known loader counts as a
    // game version and keeps its case.
    for (std::string& tag : game_versions) {
        std::string loader = base::ascii_lower(tag);
        if (std::ranges::count(known_loaders, loader)) out.loaders.push_back(std::move(loader));
        else out.game_versions.push_back(std::move(tag));
    }
    // Only relations 2 and 3 become dependencies, and the last value tells them apart: true for 3.
    // No version is named, just the project.
    for (const ApiDep& dep : dependencies)
        if (dep.mod_id != 0 && (dep.relation_type == 2 || dep.relation_type == 3))
            out.dependencies.push_back({std::to_string(dep.mod_id), std::nullopt, dep.relation_type == 3});
    return out;
}

// The type is what the caller says, not what class_id in the reply would give. Logo, author,
// pictures and category names may be missing and leave their places empty.
SearchHit ApiMod::into_hit(const std::string& project_type) && {
    SearchHit out{
        .project_id = std::to_string(id),
        .slug = std::move(slug),
        .title = std::move(name),
        .description = std::move(summary),
        .icon_url = logo ? std::move(logo->url) : std::nullopt,
        .downloads = whole(download_count),
        .author = first_name(authors),
        .project_type = project_type,
        .source = "curseforge",
        .date_modified = std::move(date_modified),
        .follows = thumbs_up_count,
        .banner_url = screenshots.empty() ? std::nullopt : std::move(screenshots.front().url),
    };
    for (ApiCategoryRef& category : categories)
        if (!category.name.empty()) out.categories.push_back(std::move(category.name));
    return out;
}

// Leaves `body` unset, as nothing in ApiMod fills it; detail() makes an empty text of that.
CurseforgeProject ApiMod::project() && {
    CurseforgeProject out{
        .id = std::to_string(id),
        .title = std::move(name),
        .description = std::move(summary),
        .icon_url = logo ? std::move(logo->url) : std::nullopt,
        .slug = std::move(slug),
        .url = links ? std::move(links->website_url) : std::nullopt,
        .downloads = whole(download_count),
        .author = first_name(authors),
    };
    // Without a class the project counts as a mod. A class that is not in the table leaves
    // project_type as it was.
    const auto type = std::ranges::find(classes, class_id.value_or(6), &Class::id);
    if (type != std::end(classes)) out.project_type = type->type;
    // An empty address becomes none, so that whoever uses it has one case to check.
    if (out.url && out.url->empty()) out.url.reset();
    // A picture without an address is left out, since there would be nothing to show.
    for (ApiPicture& picture : screenshots)
        if (picture.url) out.gallery.push_back({*std::move(picture.url), std::move(picture.title)});
    return out;
}

Project CurseforgeProject::detail() && {
    // Matched by position to the members of Project. Two texts that swap places would still
    // compile, so a change there must be followed here.
    return {std::move(id),
            std::move(title),
            std::move(description),
            std::move(body).value_or(""),
            std::move(icon_url),
            std::move(url),
            downloads,
            std::move(author),
            std::move(gallery),
            std::move(project_type)};
}

// Takes any case, "NeoForge" as well as "neoforge". Nothing for other names, "liteloader" among
// them, though resolve() knows it as a loader.
std::optional<int> loader_type(std::string_view loader) {
    const std::string name = base::ascii_lower(loader);
    if (name == "forge") return 1;
    if (name == "fabric") return 4;
    if (name == "quilt") return 5;
    if (name == "neoforge") return 6;
    return std::nullopt;
}

int class_id(std::string_view project_type) {
    const auto found = std::ranges::find(classes, project_type, &Class::type);
    // An unknown type is treated as a mod, as project() does with a missing class.
    return found == std::end(classes) ? 6 : found->id;
}

json::Fields ApiHash::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&ApiHash::value>("value"),
        json::if_readable<&ApiHash::algo>("algo"),
    };
    return {"ApiHash", fields};
}

json::Fields ApiDep::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&ApiDep::mod_id>("modId"),
        json::if_readable<&ApiDep::relation_type>("relationType"),
    };
    return {"ApiDep", fields};
}

// `id` and `fileName` are required because resolve() has no substitute for them. It has one for
// others: the file name stands in for a missing display name, and an address built from both for a
// missing download address.
json::Fields ApiFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiFile::id>("id"),
        json::if_readable<&ApiFile::mod_id>("modId"),
        json::if_readable<&ApiFile::display_name>("displayName"),
        json::required<&ApiFile::file_name>("fileName"),
        json::if_readable<&ApiFile::download_url>("downloadUrl"),
        json::if_readable<&ApiFile::game_versions>("gameVersions"),
        json::if_readable<&ApiFile::hashes>("hashes"),
        json::if_readable<&ApiFile::dependencies>("dependencies"),
        json::if_readable<&ApiFile::is_server_pack>("isServerPack"),
    };
    return {"ApiFile", fields};
}

json::Fields ApiAuthor::json_fields() {
    static constexpr json::Field fields[] = {json::if_readable<&ApiAuthor::name>("name")};
    return {"ApiAuthor", fields};
}

json::Fields ApiCategoryRef::json_fields() {
    static constexpr json::Field fields[] = {json::if_readable<&ApiCategoryRef::name>("name")};
    return {"ApiCategoryRef", fields};
}

json::Fields ApiPicture::json_fields() {
    static constexpr json::Field fields[] = {
        json::if_readable<&ApiPicture::url>("url"),
        json::if_readable<&ApiPicture::title>("title"),
    };
    return {"ApiPicture", fields};
}

json::Fields ApiLinks::json_fields() {
    static constexpr json::Field fields[] = {json::if_readable<&ApiLinks::website_url>("websiteUrl")};
    return {"ApiLinks", fields};
}

// Only `id` and `name` must be there. into_hit() and project() cope without a logo, links,
// authors, pictures or a class.
json::Fields ApiMod::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiMod::id>("id"),
        json::required<&ApiMod::name>("name"),
        json::if_readable<&ApiMod::slug>("slug"),
        json::if_readable<&ApiMod::summary>("summary"),
        json::if_readable<&ApiMod::logo>("logo"),
        json::if_readable<&ApiMod::download_count>("downloadCount"),
        json::if_readable<&ApiMod::authors>("authors"),
        json::if_readable<&ApiMod::links>("links"),
        json::if_readable<&ApiMod::categories>("categories"),
        json::if_readable<&ApiMod::date_modified>("dateModified"),
        json::if_readable<&ApiMod::thumbs_up_count>("thumbsUpCount"),
        json::if_readable<&ApiMod::screenshots>("screenshots"),
        json::if_readable<&ApiMod::class_id>("classId"),
    };
    return {"ApiMod", fields};
}

// The keys here are the program's own, such as "icon_url" and "project_type", not those of the
// service's mod object, which ApiMod reads.
json::Fields CurseforgeProject::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&CurseforgeProject::id>("id"),
        json::required<&CurseforgeProject::title>("title"),
        json::required<&CurseforgeProject::description>("description"),
        json::optional<&CurseforgeProject::body>("body"),
        json::optional<&CurseforgeProject::icon_url>("icon_url"),
        json::required<&CurseforgeProject::slug>("slug"),
        json::optional<&CurseforgeProject::url>("url"),
        json::required<&CurseforgeProject::downloads>("downloads"),
        json::optional<&CurseforgeProject::author>("author"),
        json::optional<&CurseforgeProject::gallery>("gallery"),
        json::optional<&CurseforgeProject::project_type>("project_type"),
    };
    return {"CurseforgeProject", fields};
}

// An entry needs its file and game version; the loader may be missing.
json::Fields ApiLatestFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiLatestFile::file_id>("fileId"),
        json::required<&ApiLatestFile::game_version>("gameVersion"),
        json::if_readable<&ApiLatestFile::mod_loader>("modLoader"),
    };
    return {"ApiLatestFile", fields};
}

json::Fields ApiLatestFiles::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiLatestFiles::id>("id"),
        json::if_readable<&ApiLatestFiles::files>("latestFilesIndexes"),
    };
    return {"ApiLatestFiles", fields};
}

json::Fields ApiCategory::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ApiCategory::id>("id"),
        json::if_readable<&ApiCategory::name>("name"),
        json::if_readable<&ApiCategory::icon_url>("iconUrl"),
    };
    return {"ApiCategory", fields};
}

json::Fields ApiMcVersion::json_fields() {
    static constexpr json::Field fields[] = {json::if_readable<&ApiMcVersion::version_string>("versionString")};
    return {"ApiMcVersion", fields};
}

}  // namespace packwiz::curseforge
