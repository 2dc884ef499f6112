#include "packwiz/sync/settlement.h"

#include "base/cancelled.h"
#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/hash.h"
#include "packwiz/parallel.h"
#include "packwiz/sync/last_installation.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/successors.h"

#include <algorithm>
#include <map>
#include <utility>

namespace packwiz {
namespace {

namespace fs = base::fs;
using State = PlannedFile::State;

const std::string mods_folder = "mods/";

// Worlds that came with the pack, be they still there or not.
std::set<std::string> worlds_of(const Manifest& record) {
    std::set<std::string> worlds(record.worlds.begin(), record.worlds.end());
    for (const auto& [path, file] : record.files)
        if (const auto world = world_of(path)) worlds.insert(*world);
    return worlds;
}

class Look {
public:
    Look(const Installation& to, const std::vector<Planned>& plan, const LastInstallation& past)
        : to_(to), plan_(plan), past_(past), worlds_(worlds_of(past.record)), files_(plan.size()) {}

    std::vector<PlannedFile> look(const std::stop_token& stop) {
        std::vector<std::size_t> doubtful;
        for (std::size_t i = 0; i < plan_.size(); ++i)
            if (look_at(i)) doubtful.push_back(i);
        const auto is_right = parallel_run(doubtful, to_.workers, stop, [&](std::size_t i, const std::stop_token& s) {
            const Planned& planned = plan_[i];
            return static_cast<char>(!s.stop_requested() && has_digest(past_.content.plain(files_[i].location),
                                                                       planned.hash, planned.hash_format, s));
        });
        base::throw_if_cancelled(stop);
        for (std::size_t i = 0; i < doubtful.size(); ++i) {
            if (!is_right[i]) continue;
            PlannedFile& file = files_[doubtful[i]];
            file.state = State::current;
            file.installed = installed_digest(plan_[doubtful[i]], past_.content.plain(file.location));
        }
        return std::move(files_);
    }

private:
    // Whether a file is there that only its bytes can tell of.
    bool look_at(std::size_t i) {
        const Planned& planned = plan_[i];
        PlannedFile& file = files_[i];
        if (planned.missing) {
            file.state = State::failed;
            file.missing = planned.missing;
            return false;
        }
        if (const auto world = world_of(planned.path)) {
            if (worlds_.contains(*world) || fs::exists(fs::symlink_status(past_.content.plain(*world))))
                file.state = State::left;
            return false;
        }
        file.location = past_.location(planned, i);
        // What was switched off before the record began may be the very file that the pack brings.
        const bool is_unknown =
            !past_.record.was_installed() || (past_.files.is_own(planned.path) && !past_.predecessors[i]);
        if (planned.content && is_unknown && !past_.files.lists(planned.path) && !past_.content.has_file(planned.path))
            file.location = when_off(planned.path);
        if (!past_.content.has_file(file.location)) return false;
        const FileRecord* const recorded = past_.recorded(planned.path);
        if (recorded) file.installed = recorded->installed;
        if (is_players(planned, file.location)) {
            file.state = State::current;
            file.players = !has_digest(past_.content.plain(file.location), planned.hash, planned.hash_format);
            return false;
        }
        if (to_.force) return false;
        const bool is_as_recorded =
            recorded && (planned.unchanged || (!planned.hash.empty() && recorded->hash == planned.hash));
        if (!planned.content || (is_as_recorded && !to_.check_mods)) {
            if (is_as_recorded) file.state = State::current;
            if (is_as_recorded && file.installed.empty() && is_strong(planned.hash_format))
                file.installed = planned.hash;  // an older record
            return false;
        }
        return true;
    }

    // A file that exists stays as it is.
    bool is_players(const Planned& planned, const std::string& location) const {
        if (planned.preserve) return true;
        const bool is_content = planned.content && is_content_folder(top_dir(planned.path));
        if (is_content || to_.replace_players) return false;
        const FileRecord* const recorded = past_.recorded(planned.path);
        if (!past_.record.was_installed() && !recorded) return true;  // from before the pack
        return is_players_setting(planned.path) &&
               (!recorded || recorded->players ||
                !has_digest(past_.content.plain(location), recorded->hash, recorded->hash_format));
    }

    const Installation& to_;
    const std::vector<Planned>& plan_;
    const LastInstallation& past_;
    const std::set<std::string> worlds_;
    std::vector<PlannedFile> files_;
};

class Settlement {
public:
    Settlement(const Installation& to, const std::vector<Planned>& plan, const std::vector<PlannedFile>& files,
               const LastInstallation& past, Manifest record)
        : to_(to), plan_(plan), files_(files), past_(past) {
        for (const Planned& planned : plan) planned_paths_.insert(planned.path);
        moves_.before = past.record;
        moves_.after = std::move(record);
    }

    Transaction settle() {
        for (std::size_t i = 0; i < plan_.size(); ++i)
            if (!world_of(plan_[i].path)) settle(i);
        settle_worlds();
        for (const auto& [path, file] : past_.record.files)
            if (!planned_paths_.contains(path) && !moves_.after.files.contains(path) && !world_of(path))
                let_go(path, file);
        for (const ManagedMod& mod : past_.record.resting)
            if (!is_back(mod)) record().resting.push_back(mod);
        replace_same_mods();
        return std::move(moves_);
    }

private:
    Manifest& record() { return moves_.after; }
    const Manifest& record() const { return moves_.after; }

    void settle(std::size_t i) {
        const Planned& planned = plan_[i];
        PlannedFile file = files_[i];
        if (is_as_before(planned, file)) {
            file.state = State::current;
            file.location = *past_.find(planned.path);
        }
        const bool is_good = file.state == State::arrived || file.state == State::current;
        const bool is_new = !past_.files.lists(planned.path) && !past_.predecessors[i];
        record().complete &= is_good;
        if (!is_good) {
            if (const FileRecord* last = past_.recorded(planned.path); last && past_.find(planned.path)) {
                const bool is_damaged = last->hash == planned.hash;  // else it would not have been fetched
                if (is_damaged) (record().files[planned.path] = *last).hash.clear();
                else keep(planned.path, *last, planned.path);
            }
            if (planned.content && !(is_new && past_.player_has(*planned.content)))
                record().mods.push_back(*planned.content);
            return;
        }
        if (planned.content) record().mods.push_back(*planned.content);
        std::string location = file.location;
        if (file.state == State::arrived) {
            location = past_.location(planned, i);
            const bool is_of_pack = past_.find(planned.path) == location;
            if (past_.rests(planned.path)) {
                moves_.leaving.push_back({planned.path, location, planned.path});
                location = planned.path;
            }
            moves_.arriving.push_back({planned.path, location, staged_name(planned.path),
                                       planned.content && !is_of_pack && !can_be_had_again(planned, location)});
        } else if (past_.rests(planned.path) && !past_.content.has_file(planned.path)) {
            moves_.switched.push_back({planned.path, true});
            location = planned.path;
        }
        taken_.insert(location);
        const bool still_rests = past_.rests(planned.path) && location != planned.path;  // beside the player's own file
        record().files[planned.path] = {
            .hash = planned.hash.empty() ? known_digest(planned, file) : planned.hash,
            .hash_format = planned.hash_format,
            .players = file.players || planned.preserve,
            .installed = file.installed,
            .off = location != planned.path && !still_rests,
            .made_for = still_rests ? past_.recorded(planned.path)->made_for : std::nullopt};
        if (!planned.content) return;
        const bool is_on = location == planned.path;
        if (is_new) replace_own(*planned.content);
        else if (past_.files.is_own(planned.path) && (is_on || !past_.content.has_file(planned.path)))
            moves_.disowned.push_back(planned.path);
        if (file.state == State::arrived && is_on && location.starts_with(mods_folder))
            arriving_mods_.push_back(&planned);
    }

    // The last version of what cannot be had. The game does not start with a mod for another one.
    void keep(const std::string& path, FileRecord file, const std::string& successor) {
        const auto &before = past_.record.minecraft_version, &now = record().minecraft_version;
        const bool is_on = past_.find(path) == path, rests = past_.rests(path);
        if (!file.made_for && is_on && before != now && path.starts_with(mods_folder)) file.made_for = before;
        const bool fits = !file.made_for || file.made_for == now;
        if (before != now && (fits ? rests : is_on)) moves_.switched.push_back({path, fits, successor});
        if (fits) file.made_for.reset();
        file.off = !is_on && !rests;
        record().files.insert_or_assign(path, std::move(file));
    }

    // The pack named no digest, but what has arrived is what came last time: whatever the player made of it stays.
    bool is_as_before(const Planned& planned, const PlannedFile& file) const {
        const FileRecord* const last = past_.recorded(planned.path);
        return file.state == State::arrived && planned.hash.empty() && !to_.force && !to_.check_mods && last &&
               !last->installed.empty() && last->installed == file.installed && past_.find(planned.path);
    }

    std::string known_digest(const Planned& planned, const PlannedFile& file) const {
        const FileRecord* const last = past_.recorded(planned.path);
        return file.state == State::current && last ? last->hash : file.digest;
    }

    bool is_back(const ManagedMod& resting) const {
        const std::size_t i = std::ranges::find(past_.returning, &resting) - past_.returning.begin();
        return i < files_.size() && record().files.contains(plan_[i].path);
    }

    // The player's file of this name, since it is the same mod, as its provider has it.
    bool can_be_had_again(const Planned& planned, const std::string& location) const {
        return std::ranges::any_of(past_.own.items, [&](const UserItem& item) {
            return item.path == planned.path && same_project(*planned.content, item) &&
                   is_as_it_came(item, past_.content.plain(location));
        });
    }

    // From now on the mod is the pack's: the player's version of it goes, as it does when the pack is locked again.
    void replace_own(const ManagedMod& mod) {
        for (const UserItem& item : past_.own.items) {
            const bool same_path = item.path == mod.path;
            if (!same_path && !same_project(mod, item)) continue;
            moves_.disowned.push_back(item.path);
            if (same_path || !ContentFolder::accepts(item.path)) continue;
            for (const std::string& location : {item.path, when_off(item.path)})
                if (past_.content.has_file(location) && past_.find(item.path) != location &&
                    !planned_paths_.contains(location))
                    leave(item, location, mod.path);
        }
    }

    // What the player put in place of the item's file stays, switched off.
    void leave(const UserItem& item, const std::string& location, const std::string& successor) {
        const bool is_changed = !is_as_it_came(item, past_.content.plain(location));
        if (!is_changed || location == item.path) moves_.leaving.push_back({"", location, successor, is_changed});
    }

    // Jars tell themselves which mods they are: the player may have put them there by hand, or from another provider.
    void replace_same_mods() {
        std::vector<std::string> players;
        std::set<std::string> leaving;
        for (const Departure& departure : moves_.leaving) leaving.insert(departure.location);
        std::error_code error;
        for (fs::directory_iterator entry(past_.content.plain("mods"), error), end; !error && entry != end;
             entry.increment(error)) {
            const std::string path = mods_folder + entry->path().filename().string();
            if (path.ends_with(".jar") && ContentFolder::accepts(path) && past_.content.has_file(path) &&
                (!past_.files.lists(path) || past_.files.is_own(path)) && !taken_.contains(path) &&
                !leaving.contains(path))
                players.push_back(path);
        }
        if (players.empty() || arriving_mods_.empty()) return;
        std::map<std::string, std::string> brought;  // paths by ids
        for (const Planned* mod : arriving_mods_)
            for (const std::string& id : mod_ids(to_.place.staging() / staged_name(mod->path)))
                brought.emplace(id, mod->path);
        for (const std::string& path : players)
            for (const std::string& id : mod_ids(past_.content.plain(path)))
                if (const auto mod = brought.find(id); mod != brought.end()) {
                    moves_.leaving.push_back({"", path, mod->second, true});
                    break;
                }
    }

    void settle_worlds() {
        std::set<std::string> worlds = worlds_of(past_.record);
        std::map<std::string, std::vector<std::size_t>> planned;
        for (std::size_t i = 0; i < plan_.size(); ++i)
            if (const auto world = world_of(plan_[i].path)) planned[*world].push_back(i);
        for (const auto& [world, files] : planned) {
            const auto is = [&](State state) { return [&, state](std::size_t i) { return files_[i].state == state; }; };
            if (std::ranges::all_of(files, is(State::arrived))) {
                ArrivingWorld arriving{world, {}};
                for (const std::size_t i : files)
                    arriving.files.push_back({plan_[i].path, plan_[i].path, staged_name(plan_[i].path)});
                moves_.worlds.push_back(std::move(arriving));
            } else if (!std::ranges::all_of(files, is(State::left))) {
                record().complete = false;
                continue;
            }
            worlds.insert(world);
        }
        record().worlds.assign(worlds.begin(), worlds.end());
    }

    // A file that the pack no longer has.
    void let_go(const std::string& path, const FileRecord& file) {
        const auto lies = past_.find(path);
        const auto mod = std::ranges::find(past_.record.mods, path, &ManagedMod::path);
        const bool is_listed = mod != past_.record.mods.end();  // so are settings that lie elsewhere
        const bool is_mod = is_listed && is_content_folder(top_dir(path));
        const auto next = is_listed ? std::ranges::find(past_.predecessors, &*mod) : past_.predecessors.end();
        const bool is_off = lies ? *lies != path && !past_.rests(path) : file.off;
        if (is_mod && next == past_.predecessors.end() && is_off) record().resting.push_back(*mod);
        if (!lies) return;
        std::string successor;
        if (next != past_.predecessors.end()) {
            const std::size_t i = next - past_.predecessors.begin();
            if (files_[i].state == State::failed) {
                keep(path, file, plan_[i].path);
                record().mods.push_back(*mod);
                return;
            }
            successor = plan_[i].path;
        }
        if (taken_.contains(*lies) || is_players_setting(path)) return;
        if (file.players && (successor.empty() || !is_mod)) return;  // a mod is there once
        const bool is_players = !file.fits(past_.content.plain(*lies)).value_or(false);
        if (is_players && (!is_mod || *lies != path)) return;
        moves_.leaving.push_back({path, *lies, successor, is_players});
    }

    const Installation& to_;
    const std::vector<Planned>& plan_;
    const std::vector<PlannedFile>& files_;
    const LastInstallation& past_;
    std::set<std::string> planned_paths_;
    std::set<std::string> taken_;                // locations of the pack's files from now on
    std::vector<const Planned*> arriving_mods_;  // that will be on
    Transaction moves_;
};

}  // namespace

std::string installed_digest(const Planned& planned, const base::fs::path& file) {
    const bool is_known = !planned.hash.empty() && is_strong(planned.hash_format);
    return is_known ? planned.hash : strong_digest(file);
}

std::string staged_name(const std::string& path) { return base::hex_digest(base::DigestKind::sha1, path); }

std::vector<PlannedFile> what_is_there(const Installation& to, const std::vector<Planned>& plan, const Manifest& old,
                                       const ContentFolder& content, const std::stop_token& stop) {
    const UserContent own = UserContent::load(to.place.user_content());
    const LastInstallation past(plan, old, own, content);
    return Look(to, plan, past).look(stop);
}

Transaction settle(const Installation& to, const std::vector<Planned>& plan, const std::vector<PlannedFile>& files,
                   const Manifest& old, Manifest record, const ContentFolder& content) {
    const UserContent own = UserContent::load(to.place.user_content());
    const LastInstallation past(plan, old, own, content, to.place.staging());
    return Settlement(to, plan, files, past, std::move(record)).settle();
}

}  // namespace packwiz
