/*
 * Gives the two quick play types their JSON form: one required string each, under the type name
 * that the JSON layer is handed.
 */
#include "Vornick-core/launch/quick_play.h"

namespace Vornick_core {

json::Fields QuickPlayServer::json_fields() {
    static constexpr json::Field fields[] = {json::required<&QuickPlayServer::ip>("ip")};
    return {"QuickPlay::Server", fields};
}

json::Fields QuickPlayWorld::json_fields() {
    static constexpr json::Field fields[] = {json::required<&QuickPlayWorld::folder>("folder")};
    return {"QuickPlay::World", fields};
}

}  // namespace Vornick_core
