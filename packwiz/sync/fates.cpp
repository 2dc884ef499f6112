#include "packwiz/sync/fates.h"

#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace packwiz {
namespace {

using State = PlannedFile::State;

class Fates {
public:
    Fates(const Installation& to, const std::vector<PlannedFile>& files, const LastInstallation& past,
          const std::optional<std::string>& minecraft)
        : to_(to), files_(files), past_(past), minecraft_(minecraft) {}

    std::vector<FileFate> find() const {
        std::vector<FileFate> all;
        std::set<std::string_view> paths;
        for (const PlannedFile& now : files_) {
            paths.insert(now.planned->path);
            if (!world_of(now.planned->path)) all.push_back(planned_file(now));
        }
        for (const auto& [path, last] : past_.record.files)
            if (!paths.contains(path) && !world_of(path)) all.push_back(former_file(path, last));
        for (FileFate& file : all) {
            file.made_for = made_for(file);
            file.fate = fate_of(file);
        }
        return all;
    }

private:
    FileFate planned_file(const PlannedFile& now) const {
        const Planned& planned = *now.planned;
        FileFate file{.path = planned.path, .next = &now, .is_planned = true, .state = now.state};
        if (planned.content) file.mod = &*planned.content;
        file.last = past_.recorded(file.path);
        file.lies = past_.find(file.path);
        file.is_new = !past_.files.lists(file.path) && !past_.predecessor(planned);
        if (is_as_before(file)) file.state = State::current;
        else if (file.state == State::current) file.lies = now.location;
        file.is_damaged =
            file.state == State::failed && file.last && !file.last->hash.empty() && file.last->hash == planned.hash;
        // The record lists what stays there for want of its next version, not that one.
        if (file.lies && file.state == State::failed)
            if (const ManagedMod* const last = last_mod(file.path)) file.mod = last;
        return file;
    }

    const ManagedMod* last_mod(const std::string& path) const {
        const auto mod = std::ranges::find(past_.record.mods, path, &ManagedMod::path);
        return mod == past_.record.mods.end() ? nullptr : &*mod;
    }

    // The pack named no digest, but what has arrived is what came last time: whatever the player made of it stays.
    bool is_as_before(const FileFate& file) const {
        return file.state == State::arrived && file.next->planned->hash.empty() && !to_.force && !to_.check_mods &&
               file.lies && file.last && !file.last->installed.empty() && file.last->installed == file.next->installed;
    }

    FileFate former_file(const std::string& path, const FileRecord& last) const {
        FileFate file{.path = path, .last = &last, .lies = past_.find(path)};
        file.mod = last_mod(path);
        const Planned* const next = file.mod ? past_.successor(*file.mod) : nullptr;
        if (!next) return file;
        file.next = &*std::ranges::find(files_, next, &PlannedFile::planned);
        file.state = file.next->state;
        return file;
    }

    // Of what stays since its next version cannot be had.
    std::optional<std::string> made_for(const FileFate& file) const {
        if (!file.last || file.state == State::arrived) return {};
        const bool is_taken = past_.rests(file.path) && past_.content.has_file(file.path);
        if (is_taken) return file.last->made_for;  // it rests on, beside the player's own file
        if (file.state == State::current || file.is_damaged) return {};
        const bool is_of_last_game = file.lies == file.path && file.path.starts_with("mods/");
        const auto game =
            !file.last->made_for && is_of_last_game ? past_.record.minecraft_version : file.last->made_for;
        return game == minecraft_ ? std::nullopt : game;
    }

    Fate fate_of(const FileFate& file) const {
        if (file.is_planned && file.state == State::arrived) return Fate::arrives;
        if (!file.lies || (file.state == State::failed && !file.last)) return Fate::is_missing;
        const bool is_on = file.lies == file.path;

        // What is as the pack wants it stays, and so does the last version of what cannot be had.
        if (file.is_planned || file.state == State::failed) {
            if (!file.made_for) return past_.rests(file.path) ? Fate::returns : Fate::stays;
            const bool is_new_game = past_.record.minecraft_version != minecraft_;  // else the player switched it on
            return is_on && is_new_game ? Fate::rests : Fate::stays;
        }

        // The game's settings and what the pack preserves are never deleted. But a mod is there once.
        const bool is_mod = file.mod && is_content_folder(top_dir(file.path));
        if (is_players_setting(file.path)) return Fate::is_players;
        if (file.last->players && !(is_mod && file.next)) return Fate::is_players;

        // Nor is what the player changed: a mod is then only switched off, if it is not off already.
        const bool is_changed = !file.last->fits(past_.content.plain(*file.lies)).value_or(false);
        return is_changed && !(is_mod && is_on) ? Fate::is_players : Fate::makes_way;
    }

    const Installation& to_;
    const std::vector<PlannedFile>& files_;
    const LastInstallation& past_;
    const std::optional<std::string>& minecraft_;
};

}  // namespace

std::vector<FileFate> find_fates(const Installation& to, const std::vector<PlannedFile>& files,
                                 const LastInstallation& past, const std::optional<std::string>& minecraft) {
    return Fates(to, files, past, minecraft).find();
}

}  // namespace packwiz
