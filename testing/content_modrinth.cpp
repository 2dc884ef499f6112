// Modrinth's side of the content services.
#include "testing/content_store.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <set>

namespace testing {
namespace {

// Describes one file as a Modrinth version. Each stored file becomes a version of its own, so the
// files list has exactly one entry and that one is primary.
Json version_document(const StoredProject& project, const StoredFile& stored) {
    const ContentFile& file = stored.file;
    Json dependencies = Json::array();
    for (const std::string& id : file.dependencies) {
        // A dependency is a project id with an optional version behind '@': "AB@12" gives project
        // AB and version 12. Without the sign, substr(0, npos) keeps the whole id and version_id
        // is null.
        const std::size_t at = id.find('@');
        dependencies.push_back({{"version_id", at == id.npos ? Json() : Json(id.substr(at + 1))},
                                {"project_id", id.substr(0, at)},
                                {"file_name", nullptr},
                                {"dependency_type", "required"}});
    }
    return {{"id", stored.published.version_id},
            {"project_id", project.project.id},
            {"author_id", "EEFFGGHH"},
            {"featured", false},
            {"name", project.project.title + " " + file.version},
            {"version_number", file.version},
            {"changelog", file.changelog},
            {"changelog_url", nullptr},
            {"date_published", stored.date},
            {"downloads", 100},
            {"version_type", "release"},
            {"status", "listed"},
            {"requested_status", nullptr},
            {"game_versions", file.game_versions},
            {"loaders", file.loaders},
            {"files", Json::array({{{"hashes", {{"sha1", stored.published.sha1}, {"sha512", stored.published.sha512}}},
                                    {"url", stored.published.url},
                                    {"filename", file.name},
                                    {"primary", true},
                                    {"size", stored.published.size},
                                    {"file_type", nullptr}}})},
            {"dependencies", std::move(dependencies)}};
}

// Gathers one list, picked by the member pointer, from all files without repeats, in order of
// first appearance. Files for {1.20.1} and {1.20.1, 26.2} give 1.20.1, 26.2.
template <class Member>
Json all_of(const StoredProject& project, Member member) {
    Json out = Json::array();
    for (const StoredFile& stored : project.files)
        for (const std::string& value : stored.file.*member)
            if (std::find(out.begin(), out.end(), value) == out.end()) out.push_back(value);
    return out;
}

// Derived from the project's id, so "7" gives "Org7" and two projects never share an organization
// id, even under the same organization name. project_document hands it out and answer_organization
// looks for it, so both must go on using this function.
std::string organization_id(const StoredProject& stored) { return "Org" + stored.project.id; }

// A datapack is shown as a "mod" here and in hit_document, and can be told apart by its loaders.
// The id list in versions follows the order of the stored files.
Json project_document(const StoredProject& stored, const std::string& icon, const std::string& banner) {
    const ContentProject& project = stored.project;
    Json versions = Json::array();
    for (const StoredFile& file : stored.files) versions.push_back(file.published.version_id);
    return {{"id", project.id},
            {"slug", stored.slug},
            {"project_type", project.type == "datapack" ? "mod" : project.type},
            {"team", "TTTTTTTT"},
            {"organization", project.organization.empty() ? Json() : Json(organization_id(stored))},
            {"title", project.title},
            {"description", project.description},
            {"body", "# " + project.title + "\n\n" + project.description},
            {"icon_url", icon},
            {"downloads", project.downloads},
            {"followers", 5},
            {"categories", project.categories},
            {"loaders", all_of(stored, &ContentFile::loaders)},
            {"game_versions", all_of(stored, &ContentFile::game_versions)},
            {"versions", std::move(versions)},
            {"license", {{"id", "MIT"}, {"name", "MIT License"}, {"url", nullptr}}},
            {"published", stored.date},
            {"updated", stored.date},
            {"client_side", "required"},
            {"server_side", "optional"},
            {"source_url", nullptr},
            {"issues_url", nullptr},
            {"gallery", Json::array({{{"url", banner},
                                      {"raw_url", banner},
                                      {"featured", true},
                                      {"title", "Evening"},
                                      {"description", nullptr},
                                      {"created", stored.date},
                                      {"ordering", 0}}})}};
}

// The search form of a project. Its categories mix loaders and real categories, for example
// fabric, quilt, optimization, while display_categories holds the real ones alone. Here
// latest_version is the first stored file, or empty text when there is none.
Json hit_document(const StoredProject& stored, const std::string& icon, const std::string& banner) {
    const ContentProject& project = stored.project;
    Json categories = all_of(stored, &ContentFile::loaders);
    for (const std::string& category : project.categories) categories.push_back(category);
    return {{"project_id", project.id},
            {"project_type", project.type == "datapack" ? "mod" : project.type},
            {"slug", stored.slug},
            {"author", project.author},
            {"title", project.title},
            {"description", project.description},
            {"categories", std::move(categories)},
            {"display_categories", project.categories},
            {"versions", all_of(stored, &ContentFile::game_versions)},
            {"downloads", project.downloads},
            {"follows", 5},
            {"icon_url", icon},
            {"date_created", stored.date},
            {"date_modified", stored.date},
            {"latest_version", stored.files.empty() ? "" : stored.files.front().published.version_id},
            {"license", "MIT"},
            {"client_side", "required"},
            {"server_side", "optional"},
            {"gallery", Json::array({banner})},
            {"featured_gallery", banner},
            {"color", 1234567}};
}

// Carries a malformed condition out of the nested lambdas in search, which turns it into a 400.
struct BadFacet {};

// Tests one condition against one project. "versions:1.20.1" has its sign at position 8 and splits
// into "versions" and "1.20.1"; a condition with no sign, or with nothing before it, throws
// BadFacet.
bool holds(const StoredProject& project, const std::string& condition) {
    const std::size_t sign = condition.find_first_of(":=!<>");
    if (sign == condition.npos || sign == 0) throw BadFacet();
    const std::string name = condition.substr(0, sign);
    // Skips the whole run of signs, so "downloads>=100" yields 100 and not "=100".
    const std::string value = condition.substr(condition.find_first_not_of(":=!<>", sign));
    if (name == "project_type") return project.project.type == value;
    if (name == "versions") return project.fits_game_version(value);
    // Loaders and categories come under one name, matching the mixed list that hit_document sends.
    if (name == "categories")
        return project.fits_loader(value) || std::ranges::count(project.project.categories, value);
    // A name not handled above filters nothing, so "downloads>=100" lets each project through.
    return true;
}

Reply refusal(int status, const char* error, const std::string& description) {
    return {.body = Json{{"error", error}, {"description", description}}.dump(), .status = status};
}

// Checks the parameters, filters by facets and title, sorts and then cuts out one page. document
// renders the hits of that page only, while total_hits counts all that were found.
Reply search(const std::vector<StoredProject>& projects, std::map<std::string, std::string> query,
             const auto& document) {
    const std::string text = base::lower(query["query"]), index = query["index"];
    // The leading zero makes a missing number 0. A search without limit therefore gets no hits but
    // still learns total_hits.
    const std::size_t limit = std::stoul("0" + query["limit"]);
    std::size_t offset = std::stoul("0" + query["offset"]);
    // index has no default: leaving it out is refused just like an unknown word. A limit of 100
    // passes, 101 does not.
    if (limit > 100 || !std::ranges::count(std::array{"relevance", "downloads", "follows", "newest", "updated"}, index))
        return refusal(400, "invalid_input", "Error while parsing the query");
    std::vector<const StoredProject*> found;
    try {
        const Json facets = Json::parse(query["facets"].empty() ? "[]" : query["facets"]);
        for (const StoredProject& project : projects) {
            // Facets are a list of groups: all groups must hold, and in each group one condition
            // is enough. [["categories:fabric","categories:quilt"],["project_type:mod"]] means
            // fabric or quilt, and a mod. No groups at all let each project through.
            const bool fits = std::ranges::all_of(facets, [&](const Json& any) {
                return std::ranges::any_of(any, [&](const Json& one) { return holds(project, one); });
            });
            if (fits && project.title_in_lower_case().find(text) != std::string::npos) found.push_back(&project);
        }
    } catch (const BadFacet&) { return refusal(400, "invalid_input", "Error while applying filters"); }
    // "newest" and "updated" take the store's order backwards and do not look at dates. The other
    // three sort by downloads, with ties left in store order.
    if (index == "newest" || index == "updated") std::ranges::reverse(found);
    else std::ranges::stable_sort(found, std::greater(), [](const auto* p) { return p->project.downloads; });
    // Offset 30 with limit 20 becomes 20, and the reply names the offset really used, so a client
    // must not count on its own. The test keeps a limit of 0 out of the division.
    if (limit > 0) offset -= offset % limit;  // whole pages only
    Json hits = Json::array();
    for (std::size_t i = offset; i < std::min(found.size(), offset + limit); ++i) hits.push_back(document(*found[i]));
    const Json reply = {{"hits", hits}, {"offset", offset}, {"limit", limit}, {"total_hits", found.size()}};
    return {.body = reply.dump()};
}

// Kinds other than "category" and "loader" get the list of game versions. A category name can
// appear once per project type, as "adventure" does for mods and modpacks.
Json tags(const std::string& kind) {
    if (kind == "category")
        return Json::parse(R"([
            {"icon":"<svg/>","name":"adventure","project_type":"mod","header":"categories"},
            {"icon":"<svg/>","name":"decoration","project_type":"mod","header":"categories"},
            {"icon":"<svg/>","name":"optimization","project_type":"mod","header":"categories"},
            {"icon":"<svg/>","name":"realistic","project_type":"resourcepack","header":"categories"},
            {"icon":"<svg/>","name":"fantasy","project_type":"shader","header":"categories"},
            {"icon":"<svg/>","name":"adventure","project_type":"modpack","header":"categories"}])");
    if (kind == "loader")
        return Json::parse(R"([
            {"icon":"<svg/>","name":"fabric","supported_project_types":["mod","project","modpack"]},
            {"icon":"<svg/>","name":"forge","supported_project_types":["mod","project","modpack"]},
            {"icon":"<svg/>","name":"neoforge","supported_project_types":["mod","project","modpack"]},
            {"icon":"<svg/>","name":"quilt","supported_project_types":["mod","project","modpack"]},
            {"icon":"<svg/>","name":"iris","supported_project_types":["shader"]},
            {"icon":"<svg/>","name":"datapack","supported_project_types":["datapack","project"]}])");
    return Json::parse(R"([
        {"version":"26.2","version_type":"release","date":"2026-06-12T13:25:51Z","major":true},
        {"version":"24w33a","version_type":"snapshot","date":"2024-08-12T13:25:51Z","major":false},
        {"version":"1.20.1","version_type":"release","date":"2023-06-12T13:25:51Z","major":false},
        {"version":"1.16.5","version_type":"release","date":"2021-01-15T13:25:51Z","major":false}])");
}

}  // namespace

// There is no table of organizations: the last path segment is compared with the id derived from
// each project, and the name comes from the project that matches.
Reply ContentServices::Store::answer_organization(const Request& request) {
    for (const StoredProject& stored : projects.at("modrinth"))
        if (organization_id(stored) == path_of(request).back())
            return {.body = Json{{"id", organization_id(stored)}, {"name", stored.project.organization}}.dump()};
    return refusal(404, "not_found", "the requested route does not exist");
}

// Requests that are too long or lack the expected User-Agent are refused before the limiter and
// use up none of its allowance. Search and tag answers return early; the other successful branches
// fill out and share the reply at the end with its rate headers.
Reply ContentServices::Store::answer_modrinth(const Request& request) {
    const std::vector<std::string> path = path_of(request);
    const auto query = query_of(request);
    // Ids travel in the address as a list, so a client with many of them has to split its request
    // to stay within this length.
    if (request.target.size() > 8000) return {.status = 414};
    if (request.header("User-Agent").find("Vornick") == std::string::npos) return refusal(403, "forbidden", "Who?");
    if (limited && !modrinth.take()) {
        const auto wait = modrinth.each();
        Reply reply = refusal(429, "ratelimit_error",
                              "You are being rate-limited. Please wait " + std::to_string(wait.count()) +
                                  " milliseconds. 0/300 remaining.");
        // The division drops the remainder and the added 1 makes up for it: a count of 2500 gives
        // 3 and 0 gives 1, so the wait announced is not too short.
        reply.headers = {{"X-Ratelimit-Limit", "300"},
                         {"X-Ratelimit-Remaining", "0"},
                         {"X-Ratelimit-Reset", std::to_string(modrinth.until_all_free().count() / 1000 + 1)}};
        return reply;
    }

    const std::vector<StoredProject>& all = projects.at("modrinth");
    const auto hit = [&](const StoredProject& p) { return hit_document(p, picture(p, false), picture(p, true)); };
    const auto document = [&](const StoredProject& p) {
        return project_document(p, picture(p, false), picture(p, true));
    };
    // Reads a parameter that is itself a JSON list of strings, such as ids=["a","b"]. at() throws
    // when the key is missing, so optional filters are checked with contains first.
    const auto listed = [&](const char* key) { return Json::parse(query.at(key)).get<std::vector<std::string>>(); };
    Json out = Json::array();
    if (path.at(0) == "search") return search(all, query, hit);
    if (path[0] == "tag") return {.body = tags(path.at(1)).dump()};
    if (path[0] == "projects") {
        for (const std::string& id : listed("ids"))
            if (const auto* found = find_project("modrinth", id)) out.push_back(document(*found));
    } else if (path[0] == "versions") {
        // Unknown ids are left out here, while the single "version" route below answers 404.
        for (const std::string& id : listed("ids"))
            if (const auto [project, file] = find_file("modrinth", id); file)
                out.push_back(version_document(*project, *file));
    } else if (path[0] == "version") {
        const auto [project, file] = find_file("modrinth", path.at(1));
        if (!file) return refusal(404, "not_found", "the requested route does not exist");
        out = version_document(*project, *file);
    } else if (path[0] == "version_files") {
        const Json wanted = Json::parse(request.body);
        const auto hashes = wanted["hashes"].get<std::set<std::string>>();
        // True when one of the asked values is in the file's list. The body needs game_versions
        // and loaders only for an update request, because newest is tested before this is called.
        const auto fits = [&](const char* key, const std::vector<std::string>& has) {
            return std::ranges::any_of(
                wanted.at(key), [&](const Json& one) { return std::ranges::count(has, one.get<std::string>()) > 0; });
        };
        const bool newest = path.size() > 1 && path[1] == "update";
        out = Json::object();
        for (const StoredProject& project : all) {
            // The first file that fits counts as the latest, so the order of the stored files
            // decides and not the date. Without newest nothing matches and the result goes unused.
            const auto latest = std::ranges::find_if(project.files, [&](const StoredFile& file) {
                return newest && fits("game_versions", file.file.game_versions) && fits("loaders", file.file.loaders);
            });
            for (const StoredFile& file : project.files) {
                const std::string& hash = wanted["algorithm"] == "sha1" ? file.published.sha1 : file.published.sha512;
                if (!hashes.contains(hash)) continue;
                // The key stays the hash that was asked for, even when the document describes
                // another file; that is how a client matches an update to the file it has. If no
                // file fits the asked version and loader, the hash is left out.
                if (!newest) out[hash] = version_document(project, file);
                else if (latest != project.files.end()) out[hash] = version_document(project, *latest);
            }
        }
    } else if (path[0] == "project") {
        const StoredProject* project = find_project("modrinth", path.at(1));
        if (!project) return refusal(404, "not_found", "the requested route does not exist");
        if (path.size() == 2) out = document(*project);
        else if (path[2] == "members") {
            // The helper comes first, so a client has to look for the role "Owner" and not take
            // the first member. A project under an organization lists no owner; the name has to
            // come from answer_organization.
            out = Json::array({{{"role", "Member"}, {"user", {{"id", "1"}, {"username", "helper"}}}}});
            if (project->project.organization.empty())
                out.push_back({{"role", "Owner"}, {"user", {{"id", "2"}, {"username", project->project.author}}}});
        } else
            for (const StoredFile& file : project->files) {
                // A filter absent from the query lets the file pass; one that is present needs a
                // single value in common, and an empty list therefore matches nothing.
                const auto asked = [&](const char* key, const std::vector<std::string>& has) {
                    if (!query.contains(key)) return true;
                    return std::ranges::any_of(listed(key),
                                               [&](const auto& one) { return std::ranges::count(has, one); });
                };
                if (asked("game_versions", file.file.game_versions) && asked("loaders", file.file.loaders))
                    out.push_back(version_document(*project, file));
            }
    } else return refusal(404, "not_found", "the requested route does not exist");
    return {.body = out.dump(),
            .headers = {{"X-Ratelimit-Limit", "300"},
                        {"X-Ratelimit-Remaining", std::to_string(modrinth.left())},
                        {"X-Ratelimit-Reset", std::to_string(modrinth.until_all_free().count() / 1000 + 1)}}};
}

}  // namespace testing
