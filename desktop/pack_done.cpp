#include "desktop/pack_done.h"

namespace desktop {

json::Fields ModpackDone::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModpackDone::instance_id>("instance_id"),
        json::required<&ModpackDone::error>("error"),
        json::required<&ModpackDone::cancelled>("cancelled"),
    };
    return {"ModpackDone", fields};
}

}  // namespace desktop
