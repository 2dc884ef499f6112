#include "packwiz/sync/settlement.h"

#include "packwiz/content_kinds.h"
#include "packwiz/format/address.h"
#include "packwiz/sync/mod_ids.h"
#include "packwiz/sync/successors.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>
#include <utility>

namespace packwiz {
namespace {

namespace fs = base::fs;
using State = PlannedFile::State;

class Settlement {
public:
    Settlement(const Installation& to, const std::vector<PlannedFile>& files, const LastInstallation& past,
               Manifest record)
        : to_(to), files_(files), past_(past) {
        moves_.before = past.record;
        moves_.after = std::move(record);
    }

    Transaction settle(const std::vector<FileFate>& all) {
        for (const FileFate& file : all) {
            if (const auto location = move(file)) put_on_record(file, *location);
            list_mod(file);
            record().complete &= !file.is_planned || file.is_there();
        }
        for (const ManagedMod& mod : past_.record.resting)
            if (!is_back(mod)) record().resting.push_back(mod);
        settle_worlds();
        for (const FileFate& file : all)
            if (file.is_there() && file.mod) replace_own(file);
        replace_same_mods();
        return std::move(moves_);
    }

private:
    Manifest& record() { return moves_.after; }

    // Answers where the file lies then, if it is one of the pack's.
    std::optional<std::string> move(const FileFate& file) {
        switch (file.fate) {
            case Fate::arrives: return bring(file);
            case Fate::stays: return *file.lies;
            case Fate::rests: moves_.switched.push_back({file.path, false}); return when_off(file.path);
            case Fate::returns: moves_.switched.push_back({file.path, true}); return file.path;
            case Fate::makes_way:
                if (!taken_.contains(*file.lies))
                    moves_.leaving.push_back({file.path, *file.lies, file.next ? file.next->planned->path : ""});
                return {};
            case Fate::is_missing:
            case Fate::is_players: break;
        }
        return {};
    }

    std::string bring(const FileFate& file) {
        const Planned& planned = *file.next->planned;
        std::string location = past_.location(planned);
        if (past_.rests(file.path)) {
            moves_.leaving.push_back({file.path, location, file.path});
            location = file.path;
        }
        const bool is_of_pack = file.lies == location;
        moves_.arriving.push_back({file.path, location, staged_name(file.path),
                                   planned.content && !is_of_pack && !can_be_had_again(planned, location)});
        return location;
    }

    void put_on_record(const FileFate& file, const std::string& location) {
        FileRecord known = file.is_there() ? as_planned(file) : *file.last;
        known.made_for = file.made_for;
        known.off = location != file.path && !file.made_for;
        if (file.is_damaged) known.hash.clear();  // it is fetched again
        if (file.is_there()) taken_.insert(location);
        record().files.insert_or_assign(file.path, std::move(known));
    }

    FileRecord as_planned(const FileFate& file) const {
        const PlannedFile& now = *file.next;
        const Planned& planned = *now.planned;
        const bool is_as_before = file.state == State::current && file.last;
        return {.hash = !planned.hash.empty() ? planned.hash
                        : is_as_before        ? file.last->hash
                                              : now.digest,
                .hash_format = planned.hash_format,
                .players = now.players || planned.preserve,
                .installed = now.installed};
    }

    void list_mod(const FileFate& file) {
        if (!file.mod) return;
        if (file.is_planned) {
            if (file.is_there() || !file.is_new || !past_.player_has(*file.mod)) record().mods.push_back(*file.mod);
        } else if (file.state == State::failed && file.lies) {
            record().mods.push_back(*file.mod);
        } else if (!file.next && is_content_folder(top_dir(file.path))) {
            const bool is_off = file.lies ? file.lies != file.path && !past_.rests(file.path) : file.last->off;
            if (is_off) record().resting.push_back(*file.mod);
        }
    }

    bool is_back(const ManagedMod& resting) const {
        const Planned* const next = past_.successor(resting);
        return next && moves_.after.files.contains(next->path);
    }

    // The player's file of this name, since it is the same mod, as its provider has it.
    bool can_be_had_again(const Planned& planned, const std::string& location) const {
        return std::ranges::any_of(past_.own.items, [&](const UserItem& item) {
            return item.path == planned.path && same_project(*planned.content, item) &&
                   is_as_it_came(item, past_.content.plain(location));
        });
    }

    // From now on the mod is the pack's: the player's version of it goes, as it does when the pack is locked again.
    void replace_own(const FileFate& file) {
        for (const UserItem& item : past_.own.items) {
            if (item.path == file.path) {
                if (file.is_new || taken_.contains(file.path) || !past_.content.has_file(file.path))
                    moves_.disowned.push_back(item.path);
                continue;
            }
            if (!file.is_new || !same_project(*file.mod, item)) continue;
            moves_.disowned.push_back(item.path);
            if (!ContentFolder::accepts(item.path)) continue;
            for (const std::string& location : {item.path, when_off(item.path)})
                if (past_.content.has_file(location) && past_.find(item.path) != location && !is_packs(location))
                    leave(item, location, file.path);
        }
    }

    // Also where the player has a version of their own in the place of another of the pack's files.
    bool is_packs(const std::string& location) const {
        const auto is_there = [&](const PlannedFile& file) { return file.planned->path == location; };
        return taken_.contains(location) || std::ranges::any_of(files_, is_there);
    }

    // What the player put in place of the item's file stays, switched off.
    void leave(const UserItem& item, const std::string& location, const std::string& successor) {
        const bool is_changed = !is_as_it_came(item, past_.content.plain(location));
        if (!is_changed || location == item.path) moves_.leaving.push_back({"", location, successor, is_changed});
    }

    // Jars tell themselves which mods they are: the player may have put them there by hand, or from another provider.
    void replace_same_mods() {
        const std::vector<std::string> players = players_jars();
        if (players.empty()) return;
        std::map<std::string, std::string> brought;  // paths by ids
        for (const Arrival& mod : moves_.arriving)
            if (mod.location == mod.path && mod.path.starts_with("mods/"))
                for (const std::string& id : mod_ids(to_.place.staging() / mod.staged)) brought.emplace(id, mod.path);
        if (brought.empty()) return;
        for (const std::string& path : players) {
            const std::set<std::string> ids = mod_ids(past_.content.plain(path));
            const auto same = std::ranges::find_if(ids, [&](const std::string& id) { return brought.contains(id); });
            if (same != ids.end()) moves_.leaving.push_back({"", path, brought.at(*same), true});
        }
    }

    // Those in "mods" that are on and stay there.
    std::vector<std::string> players_jars() const {
        std::set<std::string> others = taken_;
        for (const Departure& departure : moves_.leaving) others.insert(departure.location);
        std::vector<std::string> jars;
        std::error_code error;
        for (fs::directory_iterator entry(past_.content.plain("mods"), error), end; !error && entry != end;
             entry.increment(error)) {
            const std::string path = "mods/" + entry->path().filename().string();
            const bool is_players = !past_.files.lists(path) || past_.files.is_own(path);
            if (path.ends_with(".jar") && is_players && !others.contains(path) && ContentFolder::accepts(path) &&
                past_.content.has_file(path))
                jars.push_back(path);
        }
        return jars;
    }

    void settle_worlds() {
        std::set<std::string> worlds = past_.worlds();
        std::map<std::string, std::vector<const PlannedFile*>> planned;
        for (const PlannedFile& file : files_)
            if (const auto world = world_of(file.planned->path)) planned[*world].push_back(&file);
        for (const auto& [world, files] : planned) {
            const auto is = [](State state) { return [=](const PlannedFile* file) { return file->state == state; }; };
            if (std::ranges::all_of(files, is(State::arrived))) {
                ArrivingWorld arriving{world, {}};
                for (const PlannedFile* file : files) {
                    const std::string& path = file->planned->path;
                    arriving.files.push_back({path, path, staged_name(path)});
                }
                moves_.worlds.push_back(std::move(arriving));
            } else if (!std::ranges::all_of(files, is(State::left))) {
                record().complete = false;
                continue;
            }
            worlds.insert(world);
        }
        record().worlds.assign(worlds.begin(), worlds.end());
    }

    const Installation& to_;
    const std::vector<PlannedFile>& files_;
    const LastInstallation& past_;
    std::set<std::string> taken_;  // locations of the pack's files from now on
    Transaction moves_;
};

}  // namespace

Transaction settle(const Installation& to, const std::vector<PlannedFile>& files, const LastInstallation& past,
                   const std::vector<FileFate>& fates, Manifest record) {
    return Settlement(to, files, past, std::move(record)).settle(fates);
}

}  // namespace packwiz
