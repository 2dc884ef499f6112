#include "packwiz/sync/late_files.h"

namespace packwiz {

json::Fields LateFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LateFile::path>("path"),
        json::required<&LateFile::reason>("reason"),
        json::sparse<&LateFile::since>("since"),
    };
    return {"LateFile", fields};
}

}  // namespace packwiz
