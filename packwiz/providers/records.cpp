/*
 * Ties the members of the provider records to their JSON keys. Each json_fields() holds a table
 * with one row for a member that takes part, made from a pointer to the member, its key and a
 * kind: required, nullable, optional or if_readable. The function returns the table together with
 * the record's name. Member and key meet only in the row, so renaming a member leaves the JSON
 * alone, while a changed key changes what is read and written.
 */
#include "packwiz/providers/records.h"

#include "base/json_rows.h"

namespace packwiz {

// No row ties the two ids together, so whoever fills the record has to keep the rule that one of
// them is there.
json::Fields VersionDep::json_fields() {
    // Static, so that the rows exist for the whole run and the returned Fields may refer to them
    // after the call.
    static constexpr json::Field fields[] = {
        json::nullable<&VersionDep::project_id>("project_id"),
        json::nullable<&VersionDep::version_id>("version_id"),
        json::required<&VersionDep::required>("required"),
    };
    return {"VersionDep", fields};
}

// sha512 and sha1 have the same C++ type but different kinds of row, so neither is a pattern for
// the other.
json::Fields ResolvedVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ResolvedVersion::version_id>("version_id"),
        json::required<&ResolvedVersion::version_number>("version_number"),
        json::required<&ResolvedVersion::filename>("filename"),
        json::required<&ResolvedVersion::url>("url"),
        json::nullable<&ResolvedVersion::sha512>("sha512"),
        json::optional<&ResolvedVersion::sha1>("sha1"),
        json::optional<&ResolvedVersion::game_versions>("game_versions"),
        json::optional<&ResolvedVersion::loaders>("loaders"),
        json::optional<&ResolvedVersion::dependencies>("dependencies"),
        json::optional<&ResolvedVersion::manual_only>("manual_only"),
    };
    return {"ResolvedVersion", fields};
}

// The keys are spelled as in ResolvedVersion, from which a ContentVersion can be built, but both
// lists are required here and optional there. Address, file name and hashes have no member to go
// to and stay out of the JSON.
json::Fields ContentVersion::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ContentVersion::version_id>("version_id"),
        json::required<&ContentVersion::version_number>("version_number"),
        json::required<&ContentVersion::game_versions>("game_versions"),
        json::required<&ContentVersion::loaders>("loaders"),
    };
    return {"ContentVersion", fields};
}

// Every row is optional, and every member starts out empty or false. Keys of several words are
// spelled like "gameVersions" here, against "game_versions" in ResolvedVersion.
json::Fields SearchFilters::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&SearchFilters::categories>("categories"),
        json::optional<&SearchFilters::sort>("sort"),
        json::optional<&SearchFilters::game_versions>("gameVersions"),
        json::optional<&SearchFilters::loaders>("loaders"),
        json::optional<&SearchFilters::environment>("environment"),
        json::optional<&SearchFilters::open_source>("openSource"),
        json::optional<&SearchFilters::license>("license"),
        json::optional<&SearchFilters::updated_after>("updatedAfter"),
        json::optional<&SearchFilters::created_after>("createdAfter"),
        json::optional<&SearchFilters::allow_any_version>("allowAnyVersion"),
        json::optional<&SearchFilters::allow_any_loader>("allowAnyLoader"),
    };
    return {"SearchFilters", fields};
}

// Only project_id and title are required. A fresh hit has "modrinth" as its source, not an empty
// text.
json::Fields SearchHit::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&SearchHit::project_id>("project_id"),
        json::if_readable<&SearchHit::slug>("slug"),
        json::required<&SearchHit::title>("title"),
        json::if_readable<&SearchHit::description>("description"),
        json::if_readable<&SearchHit::icon_url>("icon_url"),
        json::if_readable<&SearchHit::downloads>("downloads"),
        json::if_readable<&SearchHit::author>("author"),
        json::if_readable<&SearchHit::project_type>("project_type"),
        json::if_readable<&SearchHit::versions>("versions"),
        json::if_readable<&SearchHit::source>("source"),
        json::if_readable<&SearchHit::categories>("categories"),
        json::if_readable<&SearchHit::date_modified>("date_modified"),
        json::if_readable<&SearchHit::follows>("follows"),
        json::if_readable<&SearchHit::banner_url>("banner_url"),
    };
    return {"SearchHit", fields};
}

// FilterOptions uses this record for its licenses as well as its categories, so a changed row
// changes both lists.
json::Fields FilterCategory::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FilterCategory::id>("id"),
        json::required<&FilterCategory::name>("name"),
        json::optional<&FilterCategory::icon>("icon"),
    };
    return {"FilterCategory", fields};
}

json::Fields FilterOptions::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&FilterOptions::categories>("categories"),
        json::required<&FilterOptions::game_versions>("gameVersions"),
        json::required<&FilterOptions::loaders>("loaders"),
        json::required<&FilterOptions::licenses>("licenses"),
        json::required<&FilterOptions::sorts>("sorts"),
        json::required<&FilterOptions::supports_environment>("supportsEnvironment"),
        json::required<&FilterOptions::supports_advanced_facets>("supportsAdvancedFacets"),
    };
    return {"FilterOptions", fields};
}

json::Fields Picture::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Picture::url>("url"),
        json::optional<&Picture::title>("title"),
    };
    return {"Picture", fields};
}

// project_type has no row: a Project of type "shader" that is written and then read into a fresh
// record has "mod" again. operator== does compare that member, so the two are unequal.
json::Fields Project::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&Project::id>("id"),
        json::required<&Project::title>("title"),
        json::required<&Project::description>("description"),
        json::required<&Project::body>("body"),
        json::optional<&Project::icon_url>("icon_url"),
        json::optional<&Project::url>("url"),
        json::required<&Project::downloads>("downloads"),
        json::optional<&Project::author>("author"),
        json::optional<&Project::gallery>("gallery"),
    };
    return {"Project", fields};
}

}  // namespace packwiz
