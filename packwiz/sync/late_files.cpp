#include "packwiz/sync/late_files.h"

#include "base/record_file.h"

#include <chrono>
#include <utility>

namespace packwiz {

json::Fields LateFile::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LateFile::path>("path"),
        json::required<&LateFile::reason>("reason"),
        json::sparse<&LateFile::since>("since"),
    };
    return {"LateFile", fields};
}

bool has_waited_long(const base::fs::path& record, LateFiles late, bool tells_time) {
    return base::change_record<LateFiles>(record, [&](LateFiles& known) {
        const base::Instant now = base::now();
        bool is_long_ago = tells_time;
        for (auto& [address, file] : late) {
            if (const auto before = known.find(address); before != known.end()) file.since = before->second.since;
            if (!file.since && tells_time) file.since = now;
            is_long_ago &= file.since && now - *file.since >= std::chrono::hours(24);
        }
        known = std::move(late);
        return is_long_ago;
    });
}

}  // namespace packwiz
