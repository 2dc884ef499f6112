#include "Vornick-core/content/user_content.h"

namespace Vornick_core {

json::Fields UserItem::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&UserItem::name>("name"),
        json::required<&UserItem::filename>("filename"),
        json::required<&UserItem::path>("path"),
        json::required<&UserItem::category>("category"),
        json::optional<&UserItem::modrinth_id>("modrinth_id"),
        json::optional<&UserItem::modrinth_version>("modrinth_version"),
        json::optional<&UserItem::source>("source"),
        json::optional<&UserItem::curseforge_id>("curseforge_id"),
        json::optional<&UserItem::curseforge_file>("curseforge_file"),
        json::optional<&UserItem::version>("version"),
    };
    return {"UserItem", fields};
}

json::Fields UserContent::json_fields() {
    static constexpr json::Field fields[] = {json::required<&UserContent::items>("items")};
    return {"UserContent", fields};
}

}  // namespace Vornick_core
