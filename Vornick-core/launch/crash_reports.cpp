#include "Vornick-core/launch/crash_reports.h"

#include "Vornick-core/launch/game_log.h"
#include "Vornick-core/launch/log_upload.h"
#include "base/descriptor.h"

#include <algorithm>
#include <string>
#include <string_view>

#include <fcntl.h>
#include <sys/stat.h>

namespace Vornick_core {
namespace {

// Java puts the number of its process in place of %p, and falls back on the last folder.
std::vector<fs::path> report_names(const fs::path& game_folder, const std::vector<std::string>& jvm_arguments) {
    std::vector<fs::path> out = {game_folder / "hs_err_pid%p.log", "/tmp/hs_err_pid%p.log"};
    constexpr std::string_view chosen = "-XX:ErrorFile=";
    for (const std::string& argument : jvm_arguments)
        if (argument.starts_with(chosen)) out.push_back(game_folder / argument.substr(chosen.size()));
    return out;
}

bool fits(std::string_view name, std::string_view pattern) {
    const std::size_t number = pattern.find("%p");
    if (number == pattern.npos) return name == pattern;
    if (!name.starts_with(pattern.substr(0, number))) return false;
    const std::size_t rest = std::min(name.find_first_not_of("0123456789", number), name.size());
    return name.substr(rest) == pattern.substr(number + 2);
}

// In a file that holds the text `needed`. In place: a full disk, which may be why the game has crashed, has no room for
// a new file, and a game that still runs goes on writing to this one. Through one descriptor: it may get another name.
void hide_tokens(const fs::path& path, std::string_view needed) {
    constexpr off_t most = 4 << 20;  // a token stands near the beginning
    const base::Descriptor file(::open(path.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    struct stat status {};
    if (::fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode)) return;
    std::string text(static_cast<std::size_t>(std::min(status.st_size, most)), '\0');
    text.resize(static_cast<std::size_t>(std::max<ssize_t>(::pread(file.get(), text.data(), text.size(), 0), 0)));
    if (text.find(needed) == text.npos) return;
    for (const std::string_view token : find_tokens(text)) {
        const std::string stars(token.size(), '*');
        if (::pwrite(file.get(), stars.data(), stars.size(), token.data() - text.data()) < 0) return;
    }
}

}  // namespace

void hide_tokens_in_reports(const Paths& paths, const Instance& instance) {
    const auto hide_in = [&](const fs::path& folder, const std::string& needed, const auto& is_meant) {
        std::error_code error;
        for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error))
            if (is_meant(file->path().filename().native()) && is_of_last_game(file->path(), instance))
                hide_tokens(file->path(), needed);
    };
    const std::string data_folder = paths.root();  // what lies elsewhere and does not name it is about other programs
    const fs::path game_folder = paths.instance_game_dir(instance.id), logs = game_folder / "logs";
    std::error_code error;
    hide_in(logs, fs::is_symlink(logs, error) ? data_folder : "",
            [](std::string_view name) { return name.ends_with(".log"); });
    for (const fs::path& pattern : report_names(game_folder, instance.extra_jvm_args))
        hide_in(pattern.parent_path(), data_folder,
                [&](std::string_view name) { return fits(name, pattern.filename().native()); });
}

}  // namespace Vornick_core
