/*
 * Answers searches, file lists and look-ups by asking CurseForge over HTTP and turning its replies
 * into the records of the Provider interface. Every request goes through ask, which picks the
 * address and unwraps `data`; ask_kindly does the same but turns an Error into nothing.
 * resolve_versions and look_up work through cache_, under keys that start with "f-" and "p-".
 * newest_versions only finds file ids and leaves the files to resolve_versions, while project adds
 * the body to what look_up found and writes it back under the same key.
 */
#include "packwiz/providers/curseforge/curseforge.h"

#include "base/services.h"
#include "base/text.h"
#include "packwiz/providers/game_versions.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace packwiz::curseforge {
namespace {

using namespace std::chrono_literals;

constexpr const char* minecraft = "432";
// Bounds the batches of newest_versions, and goes to read_or_fetch for the other two look-ups by
// id.
constexpr std::size_t most_ids = 500;  // in one request

// The static is made at the first call and shared by all Curseforge objects, so they pass
// packwiz::ask the same Line.
Line& line() {
    static Line line(220ms);
    return line;
}

// Signs, blanks and empty text fail. Eighteen digits fit a std::int64_t whatever they are,
// nineteen might not.
bool is_number(std::string_view text) {
    return !text.empty() && text.size() <= 18 && text.find_first_not_of("0123456789") == text.npos;
}

// The numbers among the texts as a JSON list.
std::string numbers(const std::vector<std::string>& texts) {
    // Other texts are dropped silently: "12", "abc", "7" give [12,7]. With no number at all the
    // result is "[]", which callers compare with to leave out a filter or a request.
    std::string out;
    for (const std::string& text : texts)
        if (is_number(text)) out += (out.empty() ? "" : ",") + text;
    return "[" + out + "]";
}

// Until Minecraft 1.13 hardly any file names its loader, and nearly all are for Forge.
bool names_no_loader(const std::optional<int>& loader, const std::string& game_version) {
    // Forge with 1.7.10 gives true, Forge with 1.20.1 or with no version false, and so does any
    // other loader.
    return loader == loader_type("forge") && !game_version.empty() && is_older(game_version, "1.14");
}

// A loader without a number, such as "datapack", adds nothing. Nor does Forge for an early
// version: asking for it would hide the many files that name no loader, so list_versions sorts out
// the rest afterwards.
void add_loader(std::vector<http::Header>& query, const std::optional<std::string>& loader,
                const std::string& game_version) {
    const std::optional<int> type = loader_type(loader.value_or(""));
    if (type && !names_no_loader(type, game_version)) query.emplace_back("modLoaderType", std::to_string(*type));
}

std::string sort_field(const std::optional<std::string>& sort) {
    if (sort == "newest" || sort == "updated") return "3";
    return sort == "downloads" ? "6" : "2";  // else by popularity
}

}  // namespace

// cache_ reads access_.cache, not the parameter, which has been moved from by then. This needs
// access_ to stay declared before cache_.
Curseforge::Curseforge(Access access) : access_(std::move(access)), cache_(access_.cache, ".v1.json") {}

std::string Curseforge::address() const {
    // A key of blanks alone counts as none.
    if (!base::trim(access_.curseforge_key).empty()) return base::service("curseforge");
    std::string proxy = base::service("curseforge-proxy");
    if (proxy.empty())
        throw Error("Add a CurseForge API key in Settings to browse CurseForge content", "curseforge-key");
    return proxy;
}

// The text with the address and path is what error messages name as the source. DataWrap requires
// `data`, so a reply without it is an Error too.
template <class T>
T Curseforge::ask(const ApiRequest& request) const {
    const std::string base = address();
    return packwiz::ask<DataWrap<T>>(line(), access_, "curseforge " + base + request.path, base, request).data;
}

// Only Error is caught, which includes the one that address() throws without key and proxy. A
// caller who must report that has to call address() itself.
template <class T>
std::optional<T> Curseforge::ask_kindly(const ApiRequest& request) const {
    try {
        return ask<T>(request);
    } catch (const Error&) { return std::nullopt; }
}

std::vector<SearchHit> Curseforge::search(const Search& search) {
    const SearchFilters& filters = search.filters;
    // The filters win over the search's own version and loader, even when any would be allowed.
    // Only the first of several is sent: "1.21" and "1.20" ask for 1.21.
    std::string version = filters.allow_any_version ? "" : search.game_version;
    if (!filters.game_versions.empty()) version = filters.game_versions.front();
    std::optional<std::string> loader = filters.allow_any_loader ? std::nullopt : search.loader;
    if (!filters.loaders.empty()) loader = filters.loaders.front();

    std::vector<http::Header> query = {{"gameId", minecraft},
                                       {"classId", std::to_string(class_id(search.project_type))},
                                       {"searchFilter", search.query},
                                       {"sortField", sort_field(filters.sort)},
                                       {"sortOrder", "desc"},
                                       {"index", std::to_string(search.offset)},
                                       {"pageSize", "20"}};
    if (!version.empty()) query.emplace_back("gameVersion", version);
    add_loader(query, loader, version);
    if (const std::string ids = numbers(filters.categories); ids != "[]") query.emplace_back("categoryIds", ids);

    std::vector<SearchHit> out;
    for (ApiMod& mod : ask<json::Rows<ApiMod>>({"/mods/search", query}))
        out.push_back(std::move(mod).into_hit(search.project_type));
    return out;
}

FilterOptions Curseforge::filter_options(const std::string& project_type, const std::function<void()>& when_old) {
    // Called for its exception alone. Inside the fetch below, ask_kindly would swallow it and
    // leave empty lists.
    address();  // fails without a key: there is nothing to choose from
    return remembered_options(cache_, project_type, when_old, [&] {
        // The two requests fail separately, so one list can still be offered without the other.
        // The flag returned with the options is true only if both came.
        const auto categories = ask_kindly<json::Rows<ApiCategory>>(
            {"/categories", {{"gameId", minecraft}, {"classId", std::to_string(class_id(project_type))}}});
        const auto versions = ask_kindly<json::Rows<ApiMcVersion>>({"/minecraft/version"});

        FilterOptions out{.loaders = {"Forge", "NeoForge", "Fabric", "Quilt", "LiteLoader"},
                          .sorts = {"relevance", "downloads", "updated", "newest"}};
        if (categories)
            for (const ApiCategory& category : *categories)
                out.categories.push_back({std::to_string(category.id), category.name, category.icon_url});
        // Keeps names that begin with a digit, such as 1.20.1. An empty name gives an empty substr
        // and is dropped.
        if (versions)
            for (const ApiMcVersion& version : *versions)
                if (is_number(version.version_string.substr(0, 1))) out.game_versions.push_back(version.version_string);
        sort_mc_versions_desc(out.game_versions);
        return FetchedOptions{std::move(out), categories && versions};
    });
}

std::vector<ResolvedVersion> Curseforge::files(const std::string& project_id, const std::vector<http::Header>& query) {
    auto found = ask<json::Rows<ApiFile>>({"/mods/" + http::percent_encode(project_id) + "/files", query});
    // Ids are compared as numbers, highest first. As text, 999999 would come before 5000000.
    std::ranges::stable_sort(found, std::greater(), &ApiFile::id);
    std::vector<ResolvedVersion> out;
    for (ApiFile& file : found)
        if (!file.is_server_pack) out.push_back(std::move(file).resolve());
    return out;
}

std::vector<ResolvedVersion> Curseforge::list_versions(const std::string& project_id) {
    return files(project_id, {{"pageSize", "50"}});
}

std::vector<ResolvedVersion> Curseforge::list_versions(const std::string& project_id, const std::string& game_version,
                                                       const std::optional<std::string>& loader) {
    std::vector<http::Header> query = {{"gameVersion", game_version}, {"pageSize", "50"}};
    add_loader(query, loader, game_version);
    std::vector<ResolvedVersion> found = files(project_id, query);
    // Drops files that name loaders but not this one, which the query lets in when add_loader left
    // the loader out. Files that name none stay. The name is lowered because resolve() gives
    // loaders in lower case.
    if (loader_type(loader.value_or("")))
        std::erase_if(found, [name = base::ascii_lower(*loader)](const ResolvedVersion& version) {
            return !version.loaders.empty() && !std::ranges::count(version.loaders, name);
        });
    return found;
}

// A project maps to its newest fitting file, or to nullopt when the reply shows that none fits. It
// is left out when that can't be told, so callers must keep an absent project apart from an empty
// one.
std::map<std::string, std::optional<ResolvedVersion>> Curseforge::newest_versions(
    std::span<const VersionRef> installed, const std::string& game_version, const std::optional<std::string>& loader) {
    const std::optional<int> type = loader_type(loader.value_or(""));
    std::map<std::string, std::optional<ResolvedVersion>> out;
    std::vector<VersionRef> newest;
    // Takes 1100 projects as 500, 500 and 100. The step is the size of ids, before numbers() drops
    // any, so the loop moves on even past ids that are no numbers.
    for (std::span<const VersionRef> rest = installed; !rest.empty();) {
        std::vector<std::string> ids;
        for (const VersionRef& version : rest.first(std::min(most_ids, rest.size()))) ids.push_back(version.project_id);
        rest = rest.subspan(ids.size());
        for (const ApiLatestFiles& project : ask<json::Rows<ApiLatestFiles>>(
                 {.path = "/mods", .json = R"({"modIds":)" + numbers(ids) + "}", .important = true})) {
            // Zero means that no file fits yet; the highest file id counts as the newest.
            std::int64_t best = 0;
            // An empty list proves nothing, so the project is then left out instead of reported as
            // having no file.
            bool is_known = !project.files.empty();
            for (const ApiLatestFile& file : project.files) {
                if (file.game_version != game_version) continue;
                // No loader and loader 0 both mean that the file names none. For Forge on 1.7.10
                // such a file fits; for Fabric on 1.20.1 it only makes the answer uncertain.
                const bool names_none = file.mod_loader.value_or(0) == 0;
                if (!type || file.mod_loader == type || (names_none && names_no_loader(type, game_version)))
                    best = std::max(best, file.file_id);
                else if (names_none) is_known = false;  // it may fit all the same
            }
            if (best != 0) newest.push_back({std::to_string(project.id), std::to_string(best)});
            else if (is_known) out[std::to_string(project.id)] = std::nullopt;
        }
    }
    auto versions = resolve_versions(newest);
    // versions runs parallel to newest. A file that could not be resolved leaves its project out,
    // as nullopt would claim that none fits.
    for (std::size_t i = 0; i < newest.size(); ++i)
        if (versions[i]) out[newest[i].project_id] = std::move(versions[i]);
    return out;
}

std::vector<std::optional<ResolvedVersion>> Curseforge::resolve_versions(std::span<const VersionRef> versions) {
    std::vector<std::string> keys;
    // The project is part of the key only; the request below sends file ids alone.
    for (const auto& [project_id, version_id] : versions) keys.push_back("f-" + project_id + "-" + version_id);
    return cache_.read_or_fetch<ResolvedVersion>(keys, most_ids, [&](std::span<const std::size_t> positions) {
        std::vector<std::string> wanted;
        for (const std::size_t i : positions) wanted.push_back(versions[i].version_id);
        std::map<std::string, ResolvedVersion> found;
        if (const std::string ids = numbers(wanted); ids != "[]")
            for (ApiFile& file : ask<json::Rows<ApiFile>>(
                     {.path = "/mods/files", .json = R"({"fileIds":)" + ids + "}", .important = true})) {
                // Taken beforehand, since in a single assignment resolve() would run before the
                // subscript and it consumes the file.
                std::string id = std::to_string(file.id);
                found[std::move(id)] = std::move(file).resolve();
            }
        // The reply is matched by id, so its order doesn't matter and an id it lacks stays empty.
        return in_order(found, positions, [&](std::size_t i) { return versions[i].version_id; });
    });
}

std::vector<std::optional<CurseforgeProject>> Curseforge::look_up(std::span<const std::string> project_ids,
                                                                  std::exception_ptr& failure) {
    std::vector<std::string> keys;
    for (const std::string& id : project_ids) keys.push_back("p-" + id);
    return cache_.read_or_fetch<CurseforgeProject>(keys, most_ids, [&](std::span<const std::size_t> positions) {
        std::vector<std::string> wanted;
        for (const std::size_t i : positions) wanted.push_back(project_ids[i]);
        std::map<std::string, CurseforgeProject> found;
        // Catching here keeps the projects already known when a request fails. The caller decides
        // whether the failure matters.
        try {
            if (const std::string ids = numbers(wanted); ids != "[]")
                for (ApiMod& mod : ask<json::Rows<ApiMod>>({.path = "/mods", .json = R"({"modIds":)" + ids + "}"})) {
                    CurseforgeProject project = std::move(mod).project();
                    // The subscript copies the id before the assignment moves the project out.
                    found[project.id] = std::move(project);
                }
        } catch (const Error&) { failure = std::current_exception(); }
        return in_order(found, positions, [&](std::size_t i) { return project_ids[i]; });
    });
}

std::vector<std::optional<Project>> Curseforge::projects(std::span<const std::string> ids) {
    std::vector<std::optional<Project>> out;
    // A failed request only leaves its projects empty here; project() reports it instead.
    std::exception_ptr ignored;
    for (auto& project : look_up(ids, ignored))
        out.push_back(project ? std::optional(std::move(*project).detail()) : std::nullopt);
    return out;
}

std::optional<Project> Curseforge::project(const std::string& id) {
    std::exception_ptr failure;
    auto project = std::move(look_up({&id, 1}, failure).front());
    // Comes before the test for an empty result, or a network failure would pass for a project
    // that doesn't exist.
    if (failure) std::rethrow_exception(failure);
    if (!project) return std::nullopt;
    // A body that could not be had is not written back, so the next call asks again. One that
    // came, even empty, is remembered and not asked for twice.
    if (!project->body) {
        project->body = ask_kindly<std::string>({"/mods/" + id + "/description"});
        if (project->body) cache_.write("p-" + id, *project);
    }
    return std::move(*project).detail();
}

std::optional<std::string> Curseforge::changelog(const VersionRef& version) {
    // Nothing is cached, and a failure looks the same as having no changelog.
    return ask_kindly<std::string>({"/mods/" + http::percent_encode(version.project_id) + "/files/" +
                                    http::percent_encode(version.version_id) + "/changelog"});
}

}  // namespace packwiz::curseforge
