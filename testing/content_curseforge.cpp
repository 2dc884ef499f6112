// CurseForge's side of the content services.
#include "testing/content_store.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <set>

namespace testing {
namespace {

struct Class {
    const char* type;
    int id;
};
// class_id has no fallback, so a type needs a row here before a project of that type is rendered
// or searched; "modpack" gives 4471.
constexpr Class classes[] = {{"mod", 6}, {"resourcepack", 12}, {"modpack", 4471}, {"shader", 6552}, {"datapack", 6945}};

int class_id(const std::string& type) {
    return std::ranges::find(classes, type, [](const Class& c) { return std::string(c.type); })->id;
}

// The position in this list makes the id, so a new name belongs at the end; further up it would
// shift the ids behind it.
constexpr std::array categories = {"Adventure", "Decoration", "Performance", "Technology"};

// Adds the position in categories to 420 and ignores case: "performance" sits at position 2 and
// gives 422. A name not in the list ends one past the last position, so unknown names share 424.
int category_id(const std::string& name) {
    return 420 + static_cast<int>(std::ranges::find(categories, base::lower(name),
                                                    [](const char* known) { return base::lower(known); }) -
                                  categories.begin());
}

// Raises the first letter, "fabric" to "Fabric"; "neoforge" is spelled out for its second capital.
// The name must not be empty, since substr(1) would throw.
std::string loader_name(const std::string& name) {
    return name == "neoforge" ? "NeoForge" : static_cast<char>(std::toupper(name[0])) + name.substr(1);
}

// Turns a query's modLoaderType back into the store's loader name, the reverse of loader_number.
// Anything but 1, 4 and 5 comes out as "neoforge".
std::string loader_of_type(const std::string& number) {
    return number == "1" ? "forge" : number == "4" ? "fabric" : number == "5" ? "quilt" : "neoforge";
}

// Ids are text in the store but numbers in this reply, so they and the dependencies must start
// with digits or std::stoll throws. A manual_only file gets a null downloadUrl but keeps its hash
// and length.
Json file_document(const StoredProject& project, const StoredFile& stored) {
    const ContentFile& file = stored.file;
    Json versions = file.game_versions, dependencies = Json::array();
    // Loaders share one list with the game versions: 1.20.1 and 26.2 with fabric and quilt give
    // 1.20.1, 26.2, Fabric, Quilt, Client.
    for (const std::string& loader : file.loaders) versions.push_back(loader_name(loader));
    versions.push_back("Client");
    for (const std::string& id : file.dependencies)
        dependencies.push_back({{"modId", std::stoll(id)}, {"relationType", 3}});
    return {{"id", std::stoll(stored.published.version_id)},
            {"gameId", 432},
            {"modId", std::stoll(project.project.id)},
            {"isAvailable", true},
            {"displayName", project.project.title + " " + file.version},
            {"fileName", file.name},
            {"releaseType", 1},
            {"fileStatus", 4},
            {"hashes", Json::array({{{"value", stored.published.sha1}, {"algo", 1}}})},
            {"fileDate", stored.date},
            {"fileLength", stored.published.size},
            {"downloadCount", 10},
            {"downloadUrl", file.manual_only ? Json() : Json(stored.published.url)},
            {"gameVersions", std::move(versions)},
            {"sortableGameVersions", Json::array()},
            {"dependencies", std::move(dependencies)},
            {"alternateFileId", 0},
            {"isServerPack", file.server_pack},
            {"fileFingerprint", 123456789},
            {"modules", Json::array()}};
}

// Names other than the three tested, such as "iris" or "minecraft", fall to 6 along with
// "neoforge".
int loader_number(const std::string& name) {
    return name == "forge" ? 1 : name == "fabric" ? 4 : name == "quilt" ? 5 : 6;
}

// Lists each pair of game version and loader once, with the first file in the project's order that
// offers it. One file for two versions and two loaders gives four entries; a later file with the
// same pairs adds none.
Json latest_files(const StoredProject& project) {
    std::set<std::pair<std::string, std::string>> seen;
    Json out = Json::array();
    for (const StoredFile& stored : project.files)
        for (const std::string& version : stored.file.game_versions) {
            const auto add = [&](const std::string& loader) {
                if (!seen.emplace(version, loader).second) return;
                out.push_back({{"gameVersion", version},
                               {"fileId", std::stoll(stored.published.version_id)},
                               {"filename", stored.file.name},
                               {"releaseType", 1},
                               {"gameVersionTypeId", 75125},
                               {"modLoader", loader.empty() ? Json() : Json(loader_number(loader))}});
            };
            for (const std::string& loader : stored.file.loaders) add(loader);
            // Without this a file that names no loader would be missing from the index; the empty
            // name marks it in seen and becomes a null modLoader.
            if (stored.file.loaders.empty()) add("");
        }
    return out;
}

Json mod_document(const StoredProject& stored, const std::string& icon, const std::string& banner) {
    const ContentProject& project = stored.project;
    Json in = Json::array();
    for (const std::string& name : project.categories)
        in.push_back({{"id", category_id(name)}, {"gameId", 432}, {"name", name}, {"classId", class_id(project.type)}});
    return {
        {"id", std::stoll(project.id)},
        {"gameId", 432},
        {"name", project.title},
        {"slug", stored.slug},
        {"links",
         {{"websiteUrl", "https://www.curseforge.com/minecraft/mc-mods/" + stored.slug},
          {"wikiUrl", ""},
          {"issuesUrl", nullptr},
          {"sourceUrl", nullptr}}},
        {"summary", project.description},
        {"status", 4},
        {"downloadCount", static_cast<double>(project.downloads)},
        {"isFeatured", false},
        {"categories", std::move(in)},
        {"classId", class_id(project.type)},
        {"authors", Json::array({{{"id", 1}, {"name", project.author}, {"url", "https://www.curseforge.com/"}}})},
        {"logo", {{"id", 1}, {"title", "icon"}, {"thumbnailUrl", icon}, {"url", icon}}},
        {"screenshots", Json::array({{{"id", 2}, {"title", "Evening"}, {"thumbnailUrl", banner}, {"url", banner}}})},
        {"latestFiles", Json::array()},
        {"latestFilesIndexes", latest_files(stored)},
        {"dateCreated", stored.date},
        {"dateModified", stored.date},
        {"dateReleased", stored.date},
        {"allowModDistribution", true},
        {"isAvailable", true},
        {"thumbsUpCount", 3}};
}

// Cuts one page out of found, a list of pointers, and renders just that part. With 24 entries,
// index 20 and pageSize 20 it sends entries 20 to 23, resultCount 4 and totalCount 24. An index
// past the end gives empty data.
template <class Items, class Document>
Reply page(const Items& found, std::map<std::string, std::string> query, const Document& document) {
    // The leading zero turns a missing index into 0, where std::stoul would throw on empty text;
    // "020" still reads as 20.
    const std::size_t index = std::stoul("0" + query["index"]);
    const std::size_t size = query["pageSize"].empty() ? 50 : std::stoul(query["pageSize"]);
    if (size > 50) return {.status = 400};
    Json data = Json::array();
    for (std::size_t i = index; i < std::min(found.size(), index + size); ++i) data.push_back(document(*found[i]));
    // Has to be built before the reply, which moves data away and with it the size read here.
    const Json pagination = {
        {"index", index}, {"pageSize", size}, {"resultCount", data.size()}, {"totalCount", found.size()}};
    return {.body = Json{{"data", std::move(data)}, {"pagination", pagination}}.dump()};
}

Reply answer(const Json& value) { return {.body = Json{{"data", value}}.dump()}; }

// Filters first, then sorts. The result points into projects, so it holds only while that vector
// stays unchanged. query is a copy because operator[] adds missing keys.
std::vector<const StoredProject*> search(const std::vector<StoredProject>& projects,
                                         std::map<std::string, std::string> query) {
    std::vector<const StoredProject*> found;
    // categoryIds is JSON text such as [422,423], with numbers because they are compared with
    // category_id. When absent it becomes an empty list, which switches the filter off; otherwise
    // one matching category is enough.
    const Json wanted = Json::parse(query["categoryIds"].empty() ? "[]" : query["categoryIds"]);
    const std::string text = base::lower(query["searchFilter"]), version = query["gameVersion"];
    for (const StoredProject& p : projects) {
        const auto in_category = [&](const Json& id) {
            return std::ranges::any_of(p.project.categories, [&](const auto& name) { return category_id(name) == id; });
        };
        // classId has no such default: when it is missing, the empty text equals no class number
        // and nothing is found.
        if (std::to_string(class_id(p.project.type)) == query["classId"] &&
            p.title_in_lower_case().find(text) != std::string::npos &&
            (version.empty() || p.fits_game_version(version)) &&
            // The loader counts only together with a game version.
            (version.empty() || query["modLoaderType"].empty() ||
             p.fits_loader(loader_of_type(query["modLoaderType"]))) &&
            (wanted.empty() || std::ranges::any_of(wanted, in_category)))
            found.push_back(&p);
    }
    // Field 3 gives the store's order backwards. Other values sort by downloads, most first, and
    // equal counts stay in store order.
    if (query["sortField"] == "3") std::ranges::reverse(found);
    else std::ranges::stable_sort(found, std::greater(), [](const auto* p) { return p->project.downloads; });
    return found;
}

// Keeps the order of the project's files. Unlike in search, the loader counts here even without a
// game version.
std::vector<const StoredFile*> files_of(const StoredProject& project, std::map<std::string, std::string> query) {
    std::vector<const StoredFile*> found;
    const std::string version = query["gameVersion"], loader = query["modLoaderType"];
    for (const StoredFile& file : project.files)
        if ((version.empty() || std::ranges::count(file.file.game_versions, version)) &&
            (loader.empty() || std::ranges::count(file.file.loaders, loader_of_type(loader))))
            found.push_back(&file);
    return found;
}

}  // namespace

// Requests without a key are turned away before the limiter and so use up none of its allowance.
// Fixed routes are tried first; what is left, such as mods/12/files, is read as a path below one
// project.
Reply ContentServices::Store::answer_curseforge(const Request& request) {
    const std::vector<std::string> path = path_of(request);
    const auto query = query_of(request);
    if (request.header("x-api-key").empty()) return {.status = 403};
    if (limited && !curseforge.take()) return {.status = 429, .headers = {{"Retry-After", "1"}}};

    const std::vector<StoredProject>& all = projects.at("curseforge");
    const auto mod = [&](const StoredProject& p) { return mod_document(p, picture(p, false), picture(p, true)); };
    const Json wanted = request.body.empty() ? Json() : Json::parse(request.body);
    const std::string route = path.at(0) + (path.size() > 1 ? "/" + path[1] : "");
    Json out = Json::array();
    if (route == "mods/search") return page(search(all, query), query, mod);
    if (route == "minecraft/version") {
        for (const char* version : {"26.2", "1.20.1", "1.16.5"})
            out.push_back({{"id", 1}, {"gameVersionId", 9990}, {"versionString", version}, {"approved", true}});
    } else if (path[0] == "categories") {
        for (const char* name : categories)
            out.push_back({{"id", category_id(name)}, {"gameId", 432}, {"name", name}, {"iconUrl", nullptr}});
    } else if (request.method == "POST" && route == "mods") {
        // dump() writes the number 12 as "12", the text form used for the lookup. Unknown ids are
        // left out, so the reply can be shorter than the request.
        for (const Json& id : wanted["modIds"])
            if (const auto* found = find_project("curseforge", id.dump())) out.push_back(mod(*found));
    } else if (request.method == "POST" && route == "mods/files") {
        for (const Json& id : wanted["fileIds"])
            if (const auto [project, file] = find_file("curseforge", id.dump()); file)
                out.push_back(file_document(*project, *file));
    } else {
        const StoredProject* project = path.size() > 1 ? find_project("curseforge", path[1]) : nullptr;
        if (!project) return {.status = 404};
        if (path.size() == 2) return answer(mod(*project));
        if (path[2] == "description") return answer("<p>" + project->project.description + "</p>");
        if (path.size() == 3)
            return page(files_of(*project, query), query,
                        [&](const auto& file) { return file_document(*project, file); });
        // The lookup takes no project, so it can return a file of another mod; comparing the owner
        // turns that into a 404.
        const auto [owner, file] = find_file("curseforge", path[3]);
        if (owner != project) return {.status = 404};
        if (path.size() == 5) return answer(file->file.changelog);
        return answer(file_document(*project, *file));
    }
    return answer(out);
}

}  // namespace testing
