#include "Vornick-core/launch/game_log.h"

#include "base/text.h"

#include <algorithm>
#include <chrono>
#include <fstream>

namespace Vornick_core {

namespace {
constexpr const char* printed_name = "game_output.log";  // as the launch writes it
}

json::Fields LogTail::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&LogTail::content>("content"),
        json::required<&LogTail::offset>("offset"),
        json::required<&LogTail::reset>("reset"),
    };
    return {"LogTail", fields};
}

fs::path latest_log(const Paths& paths, const Instance& instance) {
    const fs::path logs = paths.instance_game_dir(instance.id) / "logs";
    fs::path own = logs / "latest.log", printed = logs / printed_name;
    std::error_code error;
    return !fs::exists(printed, error) || is_of_last_game(own, instance) ? own : printed;
}

bool is_of_last_game(const fs::path& file, const Instance& instance) {
    std::error_code error;
    const auto written = fs::last_write_time(file, error);
    // Some file systems know only whole seconds.
    const auto started = std::chrono::floor<std::chrono::seconds>(instance.last_played.value_or(base::Instant{}));
    return !error && std::chrono::file_clock::to_sys(written) >= started;
}

LogTail tail_log(const fs::path& log, std::uint64_t offset, std::uint64_t at_most) {
    std::ifstream file(log, std::ios::binary | std::ios::ate);
    const std::streamoff size = file.tellg();
    if (size < 0) return {.reset = offset != 0};
    LogTail tail{.offset = offset};
    if (offset > static_cast<std::uint64_t>(size)) tail = {.reset = true};

    const std::uint64_t unread = static_cast<std::uint64_t>(size) - tail.offset;
    tail.content.resize(std::min(unread, at_most));
    file.seekg(static_cast<std::streamoff>(tail.offset));
    file.read(tail.content.data(), static_cast<std::streamsize>(tail.content.size()));
    tail.content.resize(static_cast<std::size_t>(file.gcount()));  // less when the log was emptied meanwhile
    tail.content.resize(base::whole_characters(tail.content).size());
    const std::size_t line_end = tail.content.rfind('\n');
    if (unread > at_most && line_end != std::string::npos) tail.content.resize(line_end + 1);
    tail.offset += tail.content.size();
    return tail;
}

LogTail tail_latest_log(const Paths& paths, const Instance& instance, std::uint64_t offset, std::uint64_t at_most) {
    // Offsets in what was printed begin here, beyond any log's end, so that nobody reads on in the other file.
    constexpr std::uint64_t first = 1ull << 40;
    const fs::path log = latest_log(paths, instance);
    if (log.filename() != printed_name) return tail_log(log, offset, at_most);
    const bool reads_on = offset >= first;
    LogTail tail = tail_log(log, reads_on ? offset - first : 0, at_most);
    tail.reset |= offset > 0 && !reads_on;
    tail.offset += first;
    return tail;
}

}  // namespace Vornick_core
