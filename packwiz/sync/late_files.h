// "late_files.json": what the last attempt to install a pack could not have, though it may come back. There is none
// after a successful one, but for files that have been given up.
#pragma once

#include "base/file.h"
#include "base/json.h"

#include <map>
#include <optional>
#include <string>

namespace packwiz {

struct LateFile {
    std::string path, reason;
    std::optional<base::Instant> since;  // it has failed while most of the pack could be had

    static json::Fields json_fields();
};
using LateFiles = std::map<std::string, LateFile>;  // by their addresses

// Puts these on record, and answers whether all of them have failed for a day. `tells_time`: whether this attempt
// counts.
bool has_waited_long(const base::fs::path& record, LateFiles, bool tells_time);

}  // namespace packwiz
