/*
 * Maps the keys of a metafile's TOML document to the members of its records. Nested records bring
 * their own tables, so read_metafile() needs to name only MetaFile. A required key that is absent
 * makes reading fail; an optional one leaves the member's initial value, such as "both" for
 * `side`.
 */
#include "packwiz/format/metafile.h"

#include "packwiz/format/read.h"

namespace packwiz::model {

json::Fields Download::json_fields() {
    // The order counts as well as the keys, because a table may be written as a list: `["",
    // "sha512"]` sets `url` and `hash_format`.
    static constexpr json::Field fields[] = {
        json::optional<&Download::url>("url"),
        json::optional<&Download::hash_format>("hash-format"),
        json::optional<&Download::hash>("hash"),
        json::optional<&Download::mode>("mode"),
    };
    return {"Download", fields, json::Surplus::ignored};
}

json::Fields ModrinthUpdate::json_fields() {
    // An update entry without "mod-id" makes the whole metafile fail, although "update" itself may
    // be left out.
    static constexpr json::Field fields[] = {
        json::required<&ModrinthUpdate::mod_id>("mod-id"),
        json::optional<&ModrinthUpdate::version>("version"),
    };
    return {"ModrinthUpdate", fields, json::Surplus::ignored};
}

json::Fields CurseforgeUpdate::json_fields() {
    static constexpr json::Field fields[] = {
        json::optional<&CurseforgeUpdate::project_id>("project-id"),
        json::optional<&CurseforgeUpdate::file_id>("file-id"),
    };
    return {"CurseforgeUpdate", fields, json::Surplus::ignored};
}

json::Fields Update::json_fields() {
    // Other sources are ignored, so an Update can be present with both members empty.
    static constexpr json::Field fields[] = {
        json::optional<&Update::modrinth>("modrinth"),
        json::optional<&Update::curseforge>("curseforge"),
    };
    return {"Update", fields, json::Surplus::ignored};
}

json::Fields ModOption::json_fields() {
    // "default" is a keyword in C++, so the member has another name than its key.
    static constexpr json::Field fields[] = {
        json::optional<&ModOption::optional>("optional"),
        json::sparse<&ModOption::chosen>("default"),
        json::optional<&ModOption::description>("description"),
    };
    return {"ModOption", fields, json::Surplus::ignored};
}

json::Fields MetaFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&MetaFile::name>("name"),     json::required<&MetaFile::filename>("filename"),
        json::optional<&MetaFile::side>("side"),     json::required<&MetaFile::download>("download"),
        json::optional<&MetaFile::update>("update"), json::optional<&MetaFile::option>("option"),
    };
    return {"MetaFile", fields};
}

// The limit that applies here is `longest_document`, not the smaller `longest_metafile`.
MetaFile read_metafile(std::string_view text, const std::string& name) { return read_document<MetaFile>(text, name); }

}  // namespace packwiz::model
