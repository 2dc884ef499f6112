/*
 * Answers a Provider's questions from Modrinth's web service: methods build an ApiRequest, send it
 * through the one shared line() and turn the parsed reply into the common records. Versions,
 * projects, author names and filter options go through cache_; searches, version lists, changelogs
 * and file lookups go past it. newest_versions() builds on resolve_versions(), because it needs
 * the digests of the installed files before it can ask, and project() builds on look_up() and
 * author(). A failed request either leaves as NetworkError, through ask(), or becomes an empty
 * result, through ask_kindly() or a catch on the spot.
 */
#include "packwiz/providers/modrinth/modrinth.h"

#include "base/services.h"
#include "base/text.h"
#include "packwiz/providers/game_versions.h"

#include <algorithm>
#include <array>
#include <cctype>

namespace packwiz::modrinth {
namespace {

using namespace std::chrono_literals;

constexpr std::size_t most_ids = 200;  // in one request: its address stays far below 8,000 characters

// Digests travel in the body of a POST, so the length of the address does not limit them as it
// does most_ids.
constexpr std::size_t most_digests = 500;

// One Line for all Modrinth objects of the process, made at the first call. The language makes
// that first call safe when several threads arrive at once.
Line& line() {
    static Line line(0ms);
    return line;
}

// One id of another form and the service refuses the whole list.
bool is_id(const std::string& text) {
    // The parameter is unsigned because std::isalnum is undefined for negative values, and the
    // test for 0x80 keeps out letters that only some locale knows. "unknown0" passes, "../x" does
    // not.
    const auto fits = [](unsigned char c) { return c < 0x80 && std::isalnum(c); };
    return !text.empty() && text.size() <= 10 && std::ranges::all_of(text, fits);
}

// Encoding keeps an odd id inside its own path segment: "a/b?" gives /project/a%2Fb%3F.
std::string project_path(const std::string& id) { return "/project/" + http::percent_encode(id); }
// A JSON array of one text, quoted and escaped: fabric becomes ["fabric"]. It serves both as a
// query value and as a piece of a JSON body.
std::string in_list(const std::string& text) { return json::to_text(std::vector{text}); }

}  // namespace

// cache_ has to read the folder from access_, since the parameter is already moved from. That
// works because access_ is declared first in the class and so is initialised first.
Modrinth::Modrinth(Access access) : access_(std::move(access)), cache_(access_.cache, ".v2.json") {}

// `what` names the request in the error's text, as in "network error: search -> 503 Service
// Unavailable".
template <class T>
T Modrinth::ask(const std::string& what, const ApiRequest& request) const {
    return packwiz::ask<T>(line(), access_, what, base::service("modrinth"), request);
}

// Swallows NetworkError and nothing else. `what` stays empty because the error's text is dropped
// with it.
template <class T>
std::optional<T> Modrinth::ask_kindly(const ApiRequest& request) const {
    try {
        return ask<T>("", request);
    } catch (const NetworkError&) { return std::nullopt; }
}

std::vector<SearchHit> Modrinth::search(const Search& search) {
    constexpr std::array sorts = {"downloads", "follows", "newest", "updated"};
    // The name must match exactly: "newest" is sent as it is, while "Newest" or no choice at all
    // becomes "relevance".
    const std::string sort = search.filters.sort.value_or("");
    auto reply =
        ask<SearchResponse>("search", {.path = "/search",
                                       .query = {{"query", search.query},
                                                 {"limit", "20"},
                                                 {"offset", std::to_string(search.offset)},
                                                 {"index", std::ranges::count(sorts, sort) ? sort : "relevance"},
                                                 {"facets", build_search_facets(search)}}});
    std::vector<SearchHit> out;
    for (ApiHit& found : reply.hits) {
        // The featured picture wins, then the first of the gallery; with neither the hit has no
        // banner. The second line tests the hit's own field, which the first has just filled.
        found.hit.banner_url = std::move(found.featured_gallery);
        if (!found.hit.banner_url && !found.gallery.empty()) found.hit.banner_url = std::move(found.gallery.front());
        out.push_back(std::move(found.hit));
    }
    return out;
}

FilterOptions Modrinth::filter_options(const std::string& project_type, const std::function<void()>& when_old) {
    return remembered_options(cache_, project_type, when_old, [&] {
        // The three lists are asked for separately, so one that fails leaves only its own part of
        // the options empty.
        const auto categories = ask_kindly<json::Rows<ApiCategoryTag>>({"/tag/category"});
        const auto loaders = ask_kindly<json::Rows<ApiLoaderTag>>({"/tag/loader"});
        const auto versions = ask_kindly<json::Rows<ApiGameVersionTag>>({"/tag/game_version"});

        FilterOptions out{.sorts = {"relevance", "downloads", "follows", "newest", "updated"},
                          .supports_environment = true,
                          .supports_advanced_facets = true};
        if (categories)
            for (const ApiCategoryTag& tag : *categories)
                if (tag.project_type == project_type)
                    out.categories.push_back(
                        {tag.name, tag.name, tag.icon.empty() ? std::nullopt : std::optional(tag.icon)});
        if (loaders)
            for (const ApiLoaderTag& tag : *loaders)
                if (std::ranges::count(tag.supported_project_types, project_type)) out.loaders.push_back(tag.name);
        // Snapshots and other kinds are left out. The order of the reply does not matter, as the
        // list is sorted afterwards.
        if (versions)
            for (const ApiGameVersionTag& tag : *versions)
                if (tag.version_type == "release") out.game_versions.push_back(tag.version);
        sort_mc_versions_desc(out.game_versions);
        // These are fixed and not fetched, so they are offered even when all three requests fail.
        for (const char* license : {"MIT", "Apache-2.0", "GPL-3.0-or-later", "LGPL-3.0-or-later", "MPL-2.0",
                                    "BSD-3-Clause", "Unlicense", "CC0-1.0"})
            out.licenses.push_back({license, license, std::nullopt});
        // The flag is true only if all three replies came, which tells a complete set of options
        // from a partial one.
        return FetchedOptions{std::move(out), categories && loaders && versions};
    });
}

std::vector<ResolvedVersion> Modrinth::list_versions(const std::string& project_id) {
    return resolve(ask<json::Rows<ApiVersion>>("versions", {project_path(project_id) + "/version"}));
}

std::vector<ResolvedVersion> Modrinth::list_versions(const std::string& project_id, const std::string& game_version,
                                                     const std::optional<std::string>& loader) {
    // The service takes each filter as a JSON array, even for one value: game_versions=["1.20.1"].
    // Without a loader that filter is left out altogether.
    ApiRequest request{project_path(project_id) + "/version", {{"game_versions", in_list(game_version)}}};
    if (loader) request.query.emplace_back("loaders", in_list(*loader));
    return resolve(ask<json::Rows<ApiVersion>>("versions", request));
}

// The service finds a project's newest version by a file of any other.
std::map<std::string, std::optional<ResolvedVersion>> Modrinth::newest_versions(
    std::span<const VersionRef> installed, const std::string& game_version, const std::optional<std::string>& loader) {
    if (!loader) return {};  // it wants one
    // Leads from a digest in the reply back to the installed entry. Where two entries have the
    // same file the later one takes the place, and the earlier project is missing from the result.
    std::map<std::string, std::size_t> by_digest;
    const auto versions = resolve_versions(installed);
    // A version that cannot be resolved or has no SHA-512 is not asked about, so its project is
    // missing too, which differs from an entry that holds nothing.
    for (std::size_t i = 0; i < installed.size(); ++i)
        if (versions[i] && versions[i]->sha512) by_digest[*versions[i]->sha512] = i;

    std::vector<std::string> digests;
    for (const auto& [digest, i] : by_digest) digests.push_back(digest);
    // Begins with a comma because it follows the hashes in the body:
    // {"algorithm":"sha512","hashes":["0a"],"loaders":["fabric"],"game_versions":["1.20.1"]}.
    const std::string filter = R"(,"loaders":)" + in_list(*loader) + R"(,"game_versions":)" + in_list(game_version);
    std::map<std::string, std::optional<ResolvedVersion>> out;
    // 1,200 digests go as 500, 500 and 200; std::min keeps the last part from running past the
    // end.
    for (std::size_t begin = 0; begin < digests.size(); begin += most_digests) {
        const std::vector part(
            digests.begin() + static_cast<std::ptrdiff_t>(begin),
            digests.begin() + static_cast<std::ptrdiff_t>(std::min(begin + most_digests, digests.size())));
        auto found = ask<json::NamedRows<ApiVersion>>(
            "versions", {.path = "/version_files/update",
                         .json = R"({"algorithm":"sha512","hashes":)" + json::to_text(part) + filter + "}",
                         .important = true});
        // The request names digests, so one that the reply lacks shows only here. versions[i]
        // surely holds a value, as by_digest has no other entries. An installed file for 1.7.10
        // that is not found for 1.20.1 yields an entry with nothing: no version fits.
        for (const std::string& digest : part) {
            const std::size_t i = by_digest.at(digest);
            const auto newest = found.find(digest);
            if (newest != found.end()) {
                // Another project may have the same file.
                if (newest->second.project_id == installed[i].project_id)
                    out[installed[i].project_id] = std::move(newest->second).resolve();
            }
            // One that fits and is not found itself has left the service.
            else if (!std::ranges::count(versions[i]->game_versions, game_version) ||
                     !std::ranges::count(versions[i]->loaders, *loader)) {
                out[installed[i].project_id] = std::nullopt;
            }
        }
    }
    return out;
}

std::vector<std::optional<ResolvedVersion>> Modrinth::resolve_versions(std::span<const VersionRef> versions) {
    // Only the version's id makes the key. The prefix keeps versions apart from projects, which
    // lie in the same cache under their bare ids.
    std::vector<std::string> keys;
    for (const VersionRef& version : versions) keys.push_back("ver-" + version.version_id);
    return cache_.read_or_fetch<ResolvedVersion>(keys, most_ids, [&](std::span<const std::size_t> positions) {
        std::vector<std::string> ids;
        // Positions are indexes into `versions`. An id of the wrong form is not sent but keeps its
        // position, and so gets an empty answer.
        for (const std::size_t i : positions)
            if (is_id(versions[i].version_id)) ids.push_back(versions[i].version_id);
        std::map<std::string, ResolvedVersion> found;
        if (!ids.empty())
            for (ResolvedVersion& version : resolve(ask<json::Rows<ApiVersion>>(
                     "versions", {.path = "/versions", .query = {{"ids", json::to_text(ids)}}, .important = true})))
                found[version.version_id] = std::move(version);
        // Looks answers up by id, so neither the order of the reply nor its gaps can shift them.
        return in_order(found, positions, [&](std::size_t i) { return versions[i].version_id; });
    });
}

// An id may be a project's slug.
std::vector<std::optional<ModrinthProject>> Modrinth::look_up(std::span<const std::string> ids,
                                                              std::exception_ptr& failure) {
    return cache_.read_or_fetch<ModrinthProject>({ids.begin(), ids.end()}, most_ids, [&](auto positions) {
        std::vector<std::string> wanted;
        for (const std::size_t i : positions) wanted.push_back(ids[i]);
        std::map<std::string, ModrinthProject> found;
        // A failure is noted and not thrown, so projects that are remembered or come with another
        // request are still returned.
        try {
            for (auto& project :
                 ask<json::Rows<ModrinthProject>>("projects", {"/projects", {{"ids", json::to_text(wanted)}}})) {
                // Filed under the slug in lower case and under the exact id. The copy has to come
                // first, because the next line moves the project away.
                found[base::lower(project.slug)] = project;
                found[project.id] = std::move(project);
            }
        } catch (const NetworkError&) { failure = std::current_exception(); }
        // The exact id goes first; only then is the text taken for a slug, so "LAMPS" finds
        // "lamps".
        return in_order(found, positions,
                        [&](std::size_t i) { return found.contains(ids[i]) ? ids[i] : base::lower(ids[i]); });
    });
}

std::vector<std::optional<Project>> Modrinth::projects(std::span<const std::string> ids) {
    std::vector<std::optional<Project>> out;
    // Failures are dropped on purpose here: their projects are empty, as Provider promises.
    std::exception_ptr ignored;
    for (auto& project : look_up(ids, ignored))
        out.push_back(project ? std::optional(std::move(*project).detail("")) : std::nullopt);
    return out;
}

std::optional<Project> Modrinth::project(const std::string& id) {
    std::exception_ptr failure;
    auto project = std::move(look_up({&id, 1}, failure).front());
    // Tells "could not be asked", which throws, from "does not exist", which returns nothing.
    if (failure) std::rethrow_exception(failure);
    if (!project) return std::nullopt;
    // Has to run before the next line, which moves the project away.
    std::string by = author(*project);
    return std::move(*project).detail(std::move(by));
}

std::string Modrinth::author(const ModrinthProject& project) {
    // Projects of one organization share a key, so its name is fetched once for all of them.
    const std::string key = "author-" + project.organization.value_or(project.id);
    if (auto known = cache_.read<std::string>(key)) return *std::move(known);
    if (project.organization) {
        try {
            // This path carries its own API version, hence the other service address,
            // "modrinth-root". On failure the empty name is not written to the cache, so a later
            // call asks again.
            const std::string path = "/v3/organization/" + http::percent_encode(*project.organization);
            const auto name =
                packwiz::ask<Organization>(line(), access_, "organization", base::service("modrinth-root"), {path})
                    .name;
            cache_.write(key, name);
            return name;
        } catch (const NetworkError&) { return {}; }
    }
    const auto members = ask_kindly<json::Rows<TeamMember>>({project_path(project.id) + "/members"});
    if (!members || members->empty()) return {};
    // The role is compared without regard to case. A team without an owner is represented by its
    // first member, which exists because an empty list has returned above.
    const auto owner =
        std::ranges::find_if(*members, [](const TeamMember& m) { return base::ascii_lower(m.role) == "owner"; });
    const std::string name = (owner == members->end() ? members->front() : *owner).user.username;
    cache_.write(key, name);
    return name;
}

std::optional<std::string> Modrinth::changelog(const VersionRef& version) {
    // A failed request and a version without a changelog look the same to the caller.
    auto found = ask_kindly<ApiVersion>({"/version/" + http::percent_encode(version.version_id)});
    return found ? std::move(found->changelog) : std::nullopt;
}

std::map<std::string, VersionRef> Modrinth::find_files(const std::vector<std::string>& sha512) {
    const ApiRequest request{.path = "/version_files",
                             .json = R"({"algorithm":"sha512","hashes":)" + json::to_text(sha512) + "}",
                             .important = true};
    std::map<std::string, VersionRef> out;
    // The reply is keyed by digest, so files that the service does not know simply do not appear.
    for (auto& [hash, version] : ask<json::NamedRows<HashVersion>>("version_files", request))
        out[hash] = {std::move(version.project_id), std::move(version.id)};
    return out;
}

}  // namespace packwiz::modrinth
