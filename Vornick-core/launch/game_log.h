// What a game has to say, read while it grows.
#pragma once

#include "Vornick-core/instance.h"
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

// The log that the instance's last game has kept; what it printed, if it has not begun one. Old versions never do, nor
// does a game that Java refuses to start.
fs::path latest_log(const Paths&, const Instance&);

bool is_of_last_game(const fs::path&, const Instance&);  // going by when it was written

// What was written after `offset`, up to the last whole character. Of more than `at_most` bytes the first lines, whole
// so that tokens in them are. A log that cannot be read is empty.
LogTail tail_log(const fs::path& log, std::uint64_t offset,
                 std::uint64_t at_most = std::numeric_limits<std::uint64_t>::max());

// The same for an instance's latest log, which is reset as well when the game begins one of its own.
LogTail tail_latest_log(const Paths&, const Instance&, std::uint64_t offset, std::uint64_t at_most);

}  // namespace Vornick_core
