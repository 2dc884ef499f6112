/*
 * Describes the JSON form of each alternative of PackSource, one field table for each type. The
 * tables leave out `kind`, which is a constant of the type and not a member.
 */
#include "Vornick-core/packs/pack_source.h"

namespace Vornick_core {

json::Fields NoPack::json_fields() { return {"PackSource::None", {}}; }

json::Fields PackwizPack::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PackwizPack::url>("url"),
        json::optional<&PackwizPack::unsup>("unsup"),
    };
    return {"PackSource::Packwiz", fields};
}

json::Fields ModrinthPack::json_fields() {
    // project_id is a std::optional and may be null, while a pack cannot be told without its
    // version_id.
    static constexpr json::Field fields[] = {
        json::nullable<&ModrinthPack::project_id>("project_id"),
        json::required<&ModrinthPack::version_id>("version_id"),
    };
    return {"PackSource::Modrinth", fields};
}

json::Fields CurseforgePack::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&CurseforgePack::project_id>("project_id"),
        json::required<&CurseforgePack::file_id>("file_id"),
    };
    return {"PackSource::Curseforge", fields};
}

}  // namespace Vornick_core
