/*
 * Tells the JSON code which members of the modpack records go under which names.
 */
#include "desktop/pack_done.h"

namespace desktop {

// For a cancelled operation run_operation sets no error, just cancelled; it adds a code only to an
// error that has one.
json::Fields ModpackDone::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&ModpackDone::instance_id>("instance_id"),
        json::required<&ModpackDone::error>("error"),
        json::sparse<&ModpackDone::error_code>("error_code"),
        json::required<&ModpackDone::cancelled>("cancelled"),
    };
    return {"ModpackDone", fields};
}

// run_operation puts its key into instance_id before the work begins, so a failure that comes
// early still reports one.
json::Fields PackDone::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PackDone::instance_id>("instance_id"),
        json::required<&PackDone::instance>("instance"),
        json::required<&PackDone::error>("error"),
        json::sparse<&PackDone::error_code>("error_code"),
        json::required<&PackDone::cancelled>("cancelled"),
    };
    return {"PackDone", fields};
}

json::Fields PreflightProgress::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&PreflightProgress::stage>("stage"),
        json::required<&PreflightProgress::current>("current"),
        json::required<&PreflightProgress::total>("total"),
    };
    return {"PreflightProgress", fields};
}

}  // namespace desktop
