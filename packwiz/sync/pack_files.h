// Tells a pack's files in a game folder from the player's.
#pragma once

#include "packwiz/sync/content_folder.h"
#include "packwiz/sync/manifest.h"
#include "packwiz/sync/user_content.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace packwiz {

inline constexpr std::string_view off_ending = ".disabled";

// "mods/a.jar", also of "mods/a.jar.disabled".
constexpr std::string_view when_on(std::string_view path) {
    return path.ends_with(off_ending) ? path.substr(0, path.size() - off_ending.size()) : path;
}
inline std::string when_off(const std::string& path) { return path + std::string(off_ending); }  // of "mods/a.jar"

// "saves/My World" of a file in that world.
std::optional<std::string> world_of(std::string_view path);

// Settings that the game itself writes: the player's from the first moment.
bool is_players_setting(std::string_view path);

// Where the record of the last installation lists a path, the file there is the pack's, on or off. The player may have
// one of their own in its place or beside it: what is as the pack left it is the pack's, and what they added themselves
// is theirs. The record must outlive this.
class PackFiles {
public:
    PackFiles(const Manifest&, const UserContent&);

    bool lists(const std::string& path) const { return listed_.contains(path); }
    bool is_own(const std::string& path) const { return own_.contains(path); }
    // Where the pack's file lies now: `path`, or that with ".disabled" at its end. Nothing when it is not there.
    std::optional<std::string> find(const ContentFolder&, const std::string& path) const;

private:
    std::map<std::string, const FileRecord*> listed_;  // null for mods that older records list without their files
    std::set<std::string> own_;
};

// Whether all mods that the last installation brought still lie there.
bool has_all_mods(const ContentFolder&, const Manifest&, const UserContent&);

}  // namespace packwiz
