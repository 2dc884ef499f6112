/*
 * Puts a small shell script under the home folder that starts the launcher from a terminal, and
 * reports on it or removes it. Each of the three public functions first has look() judge what is
 * at place(). A file counts as the launcher's own by its opening lines; one without them is
 * neither replaced nor deleted.
 */
#include "desktop/shim.h"

#include "base/file.h"
#include "base/folders.h"
#include "base/json.h"

#include <cstdlib>
#include <stdexcept>

namespace desktop {

namespace fs = std::filesystem;

namespace {

// If this text changes, scripts installed before count as something else, and can be neither
// replaced nor removed here.
constexpr std::string_view beginning =
    "#!/bin/sh\n# Written by the Vornick Launcher, which may replace or remove it.\n";

fs::path place() {
    const auto home = base::home();
    if (!home) throw std::runtime_error("there is no home folder to put the command into");
    return *home / ".local/bin/Vornick";
}

enum class Found { nothing, ours, something_else };

Found look(const fs::path& path) {
    // Doesn't follow links, so a link, even a dangling one, is something else and not nothing.
    const fs::file_status status = fs::symlink_status(path);
    if (!fs::exists(status)) return Found::nothing;
    return fs::is_regular_file(status) && base::read_file(path).starts_with(beginning) ? Found::ours
                                                                                       : Found::something_else;
}

std::string quoted(const std::string& text) {
    std::string result = "'";
    // A single quote can't stand within single quotes, so it closes them, adds an escaped one and
    // opens them again: it's becomes 'it'\''s'.
    for (const char c : text) result += c == '\'' ? std::string("'\\''") : std::string(1, c);
    return result + "'";
}

// Most systems put the folder there when the user logs in, if it exists by then.
bool is_searched(const fs::path& folder) {
    const char* path = std::getenv("PATH");
    // The added colons let just whole entries match: /a/bin isn't found in /a/bin2.
    return path && (":" + std::string(path) + ":").find(":" + folder.string() + ":") != std::string::npos;
}

}  // namespace

json::Fields CliStatus::json_fields() {
    static constexpr json::Field fields[] = {
        json::required<&CliStatus::installed>("installed"),
        json::required<&CliStatus::path>("path"),
    };
    return {"CliStatus", fields};
}

CliStatus shim_status() {
    const fs::path script = place();
    if (look(script) != Found::ours) return {};
    return {true, script.string()};
}

std::string install_shim(const fs::path& launcher) {
    const fs::path script = place();
    // The launcher's own script is written anew, which brings its path up to date.
    if (look(script) == Found::something_else)
        throw std::runtime_error(script.string() + " is not the launcher's own, and stays as it is");
    base::create_folders(script.parent_path());
    // With exec the launcher takes the shell's place, so its exit status is the command's.
    base::replace_file(script, std::string(beginning) + "exec " + quoted(launcher.string()) + " \"$@\"\n", 0777);
    return script.string() + " - " + (is_searched(script.parent_path()) ? "open a new terminal" : "log in anew") +
           ", then run `Vornick <command>`";
}

std::string remove_shim() {
    const fs::path script = place();
    if (look(script) != Found::ours) throw std::runtime_error("the Vornick command isn't installed");
    fs::remove(script);
    return script.string();
}

}  // namespace desktop
