// The log that a game writes by itself, read while it grows.
#pragma once

#include "Vornick-core/paths.h"
#include "base/json.h"

#include <cstdint>
#include <limits>
#include <string>

namespace Vornick_core {

struct LogTail {
    std::string content;       // not necessarily UTF-8
    std::uint64_t offset = 0;  // where to go on reading
    bool reset = false;        // a new log: what was read before is gone

    static json::Fields json_fields();
};

fs::path latest_log(const Paths&, std::string_view instance_id);

// What was written after `offset`, up to the last whole character and `at_most` bytes. A log that cannot be read is
// empty.
LogTail tail_log(const fs::path& log, std::uint64_t offset,
                 std::uint64_t at_most = std::numeric_limits<std::uint64_t>::max());

}  // namespace Vornick_core
