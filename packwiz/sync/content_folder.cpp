/*
 * Changes files in a game folder while holding a turn named after that folder. Paths from records
 * pass accepts() in plain(), on which the other methods that take such a path build. Switching off
 * or on is a rename that adds or drops ".disabled", so the contents are not touched.
 */
#include "packwiz/sync/content_folder.h"

#include "base/names.h"
#include "base/new_file.h"

#include <cerrno>
#include <cstdio>

#include <unistd.h>

namespace packwiz {
namespace {

namespace fs = base::fs;

// Whatever has the name, also a link that leads nowhere.
bool is_there(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(file, ignored));
}

void rename_file(const fs::path& from, const fs::path& to) {
    if (std::rename(from.c_str(), to.c_str()) != 0) throw base::FileError(to, {errno, std::generic_category()});
}

}  // namespace

// The turn's name reads game_folder_, so that member has to be declared, and thus initialised,
// first.
ContentFolder::ContentFolder(fs::path game_folder, const std::stop_token& stop)
    : game_folder_(std::move(game_folder)), turn_("content of " + game_folder_.string(), stop) {}

// One file has one spelling, so that records can be compared.
bool ContentFolder::accepts(std::string_view path) {
    if (!base::is_safe_path(path)) return false;
    // Looks at one name after another for empty ones and ".". With "mods//a.jar", cutting off
    // "mods/" leaves a slash at 0; with "mods/" it leaves nothing.
    for (;;) {
        const std::size_t slash = path.find('/');
        if (slash == 0 || path.empty() || path.substr(0, slash) == ".") return false;
        if (slash == std::string_view::npos) return true;
        path.remove_prefix(slash + 1);
    }
}

fs::path ContentFolder::plain(std::string_view path) const {
    if (!accepts(path)) throw base::UnsafePath(path);
    return game_folder_ / path;
}

fs::path ContentFolder::switched_off(std::string_view path) const { return plain(path) += ".disabled"; }

bool ContentFolder::has_file(std::string_view path) const {
    std::error_code ignored;
    return fs::is_regular_file(plain(path), ignored);
}

void ContentFolder::step_aside(std::string_view path, const std::set<std::string>& needed) const {
    const fs::path file = plain(path);
    fs::path name = file, aside = switched_off(path);
    // The given file has the ending already. The aside name then equals the plain name, which
    // would switch the file on, so the loop goes straight to a number.
    if (file.extension() == ".disabled") aside = name = fs::path(file).replace_extension();
    const std::string stem = name.stem(), ending = name.extension().string() + ".disabled";
    const auto is_needed = [&] { return needed.contains(aside.lexically_relative(game_folder_).string()); };
    // The rename comes last in the condition, so it is tried only with a name that is allowed.
    // "a-1.2.jar" tries "a-1.2.jar.disabled", then "a-1.2 (2).jar.disabled" and so on.
    for (int number = 2; aside == name || is_needed() || !base::rename_if_free(file, aside); ++number)
        aside.replace_filename(stem + " (" + std::to_string(number) + ")" + ending);
}

bool ContentFolder::remove(const fs::path& file) {
    // True also when nothing was there or the name is a folder's: in both cases no file is left.
    return ::unlink(file.c_str()) == 0 || errno == ENOENT || errno == ENOTDIR || errno == EISDIR;
}

bool ContentFolder::switch_off(std::string_view path) const {
    const fs::path file = plain(path), off = switched_off(path);
    // Both checks look at links themselves, so even a dangling link under the switched-off name
    // prevents the rename, which would replace it.
    if (!is_there(file) || is_there(off)) return false;
    rename_file(file, off);
    return true;
}

bool ContentFolder::switch_on(std::string_view path) const {
    const fs::path off = switched_off(path);
    if (!is_there(off)) return false;
    rename_file(off, plain(path));
    return true;
}

// The name differs from that of ContentFolder's turn, so content can be changed in short turns
// while an installation goes on.
base::Turn installation_turn(const fs::path& game_folder, const std::stop_token& stop) {
    return base::Turn("installation into " + game_folder.string(), stop);
}

}  // namespace packwiz
