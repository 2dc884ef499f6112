#include "Vornick-core/launch/crash_reports.h"

#include "Vornick-core/launch/game_log.h"
#include "Vornick-core/launch/log_upload.h"

#include <fstream>
#include <string>
#include <string_view>

namespace Vornick_core {
namespace {

// With anything in place of %p: Java puts the number of its process there. It falls back on the last folder.
std::vector<fs::path> report_names(const fs::path& game_folder, const std::vector<std::string>& jvm_arguments) {
    std::vector<fs::path> out = {game_folder / "logs" / "%p.log", game_folder / "hs_err_pid%p.log",
                                 "/tmp/hs_err_pid%p.log"};
    constexpr std::string_view chosen = "-XX:ErrorFile=";
    for (const std::string& argument : jvm_arguments)
        if (argument.starts_with(chosen)) out.push_back(game_folder / argument.substr(chosen.size()));
    return out;
}

bool fits(std::string_view name, std::string_view pattern) {
    const std::size_t number = pattern.find("%p");
    if (number == pattern.npos) return name == pattern;
    return name.starts_with(pattern.substr(0, number)) && name.ends_with(pattern.substr(number + 2));
}

// In place: a full disk, which may be why the game has crashed, has no room for a new file.
void hide_tokens(const fs::path& report, const std::string& data_folder) {
    constexpr std::uint64_t most = 4 << 20;  // a token stands near the beginning
    const std::string text = tail_log(report, 0, most).content;
    const bool is_ours = report.native().starts_with(data_folder) || text.find(data_folder) != text.npos;
    const auto tokens = find_tokens(text);
    if (!is_ours || tokens.empty()) return;
    std::error_code ignored;
    const auto written = fs::last_write_time(report, ignored);  // by which the game's latest log is told
    std::fstream file(report, std::ios::in | std::ios::out | std::ios::binary);
    for (const std::string_view token : tokens) {
        file.seekp(token.data() - text.data());
        file << std::string(token.size(), '*');
    }
    file.close();
    fs::last_write_time(report, written, ignored);
}

}  // namespace

void hide_tokens_in_reports(const Paths& paths, const Instance& instance) {
    for (const fs::path& pattern : report_names(paths.instance_game_dir(instance.id), instance.extra_jvm_args)) {
        std::error_code error;
        for (fs::directory_iterator file(pattern.parent_path(), error), end; !error && file != end;
             file.increment(error)) {
            std::error_code unknown;
            if (fits(file->path().filename().native(), pattern.filename().native()) &&
                file->symlink_status(unknown).type() == fs::file_type::regular)
                hide_tokens(file->path(), paths.root());
        }
    }
}

}  // namespace Vornick_core
