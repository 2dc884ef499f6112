/*
 * Translates a search into Modrinth's facets, a JSON list of groups: the conditions within a group
 * are alternatives, and a hit has to meet every group.
 */
#include "packwiz/providers/modrinth/modrinth.h"

namespace packwiz::modrinth {
namespace {

// Makes one group of alternatives: "versions" with 1.20 and 1.20.1 gives versions:1.20 or
// versions:1.20.1.
std::vector<std::string> conditions(const std::string& name, const std::vector<std::string>& values) {
    std::vector<std::string> out;
    for (const std::string& value : values) out.push_back(name + ":" + value);
    return out;
}

}  // namespace

std::string build_search_facets(const Search& search) {
    const SearchFilters& filters = search.filters;
    std::vector<std::vector<std::string>> all = {{"project_type:" + search.project_type}};
    // Versions chosen in the filters replace the search's own; allow_any_version only drops that
    // fallback. Loaders work the same way.
    if (!filters.game_versions.empty()) all.push_back(conditions("versions", filters.game_versions));
    else if (!filters.allow_any_version && !search.game_version.empty())
        all.push_back({"versions:" + search.game_version});
    if (!filters.loaders.empty()) all.push_back(conditions("categories", filters.loaders));
    else if (!filters.allow_any_loader && search.loader) all.push_back({"categories:" + *search.loader});
    // One group per category, so a hit needs all of them, whereas one of the loaders above is
    // enough.
    for (const std::string& category : filters.categories) all.push_back({"categories:" + category});
    // Any other environment, or none, adds no condition.
    if (filters.environment == "client" || filters.environment == "server")
        all.push_back({*filters.environment + "_side:required"});
    if (filters.open_source) all.push_back({"open_source:true"});
    if (filters.license) all.push_back({"license:" + *filters.license});
    if (filters.created_after) all.push_back({"created_timestamp>=" + std::to_string(*filters.created_after)});
    if (filters.updated_after) all.push_back({"modified_timestamp>=" + std::to_string(*filters.updated_after)});
    return json::to_text(all);
}

}  // namespace packwiz::modrinth
