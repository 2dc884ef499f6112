#include "Vornick-core/game_log.h"

#include "base/text.h"

#include <algorithm>
#include <fstream>

namespace Vornick_core {

json::Fields LogTail::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LogTail::content>("content"),
        json::required<&LogTail::offset>("offset"),
        json::required<&LogTail::reset>("reset"),
    };
    return {"LogTail", fields};
}

fs::path latest_log(const Paths& paths, std::string_view instance_id) {
    return paths.instance_game_dir(instance_id) / "logs" / "latest.log";
}

LogTail tail_log(const fs::path& log, std::uint64_t offset, std::uint64_t at_most) {
    std::ifstream file(log, std::ios::binary | std::ios::ate);
    const std::streamoff size = file.tellg();
    if (size < 0) return {.reset = offset != 0};
    LogTail tail{.offset = offset};
    if (offset > static_cast<std::uint64_t>(size)) tail = {.reset = true};

    tail.content.resize(std::min(static_cast<std::uint64_t>(size) - tail.offset, at_most));
    file.seekg(static_cast<std::streamoff>(tail.offset));
    file.read(tail.content.data(), static_cast<std::streamsize>(tail.content.size()));
    tail.content.resize(static_cast<std::size_t>(file.gcount()));  // less when the log was emptied meanwhile
    tail.content.resize(base::whole_characters(tail.content).size());
    tail.offset += tail.content.size();
    return tail;
}

}  // namespace Vornick_core
